#include "foundation/ebs/Values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/HeapSort.h"
#include "foundation/ebs/Library.h"
#include "foundation/ebs/Number.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ebs/Version.h"

namespace {

TEST(Phase, FollowsTheMathematicsOverTheWholeTurn) {
  for (int32 units = 0; units < 65536; ++units) {
    const double angle = units * std::numbers::pi / 32768;
    const ebs_Phase phase(units);
    ASSERT_NEAR(phase.sin(), std::sin(angle), 1e-4) << units;
    ASSERT_NEAR(phase.cos(), std::cos(angle), 1e-4) << units;
    const ebs_Phase found(float(3 * std::cos(angle)), float(3 * std::sin(angle)));
    ASSERT_LE(std::abs(int16(found.units() - units)), 1) << units;
  }
  EXPECT_EQ(ebs_Phase(0, 0).units(), 0);
  EXPECT_EQ(ebs_Phase(-1, 0).units(), 32768);
}

template <class Value>
void expectForms(const Value& valueA, const std::string& textA, int64 bytesA) {
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    esm_OutMemStream out(ioType);
    out << valueA;
    if (ioType == esm_IO_TEXT) {
      EXPECT_EQ(std::string(out.data(), out.data() + out.size()), textA);
    } else {
      EXPECT_EQ(out.size(), bytesA);
    }
    esm_InMemStream in(out.data(), out.size(), ioType);
    Value value;
    in >> value;
    EXPECT_TRUE(value == valueA) << textA;
    EXPECT_TRUE(in.atEnd()) << textA;
  }
}

TEST(Values, HaveTheirOwnForms) {
  expectForms(ebs_Complex{1, 2}, "( 1 + i2 )", 8);
  expectForms(ebs_Phase(-16384), "-0.5PI ", 2);
  expectForms(ebs_Phase(12345), "0.37674PI ", 2);
  expectForms(ebs_AbsPhase{2, ebs_Phase(16384)}, "2 exp( 0.5PI i ) ", 6);
  expectForms(ebs_BitField(0x1F), "0X1F", 4);
  expectForms(ebs_RGBByte{1, 2, 255}, "[r = 1, g = 2, b = 255]", 3);
  expectForms(ebs_UVByte{1, 2}, "[u = 1, v = 2]", 2);
  expectForms(ebs_Version(5), "0.05 ", 4);
}

TEST(BitField, IgnoresBitsThatDoNotExist) {
  ebs_BitField field;
  field.setBit(31, true);
  field.setBit(32, true);
  field.setBit(255, true);
  EXPECT_EQ(field, 0x80000000);
  field.setMask(0xC0000000, false);
  EXPECT_EQ(field, 0u);
}

TEST(Number, EndsAtTheLimitsOfItsType) {
  EXPECT_EQ(ebs_toInt32(-2.9), -2);
  EXPECT_EQ(ebs_toInt32(2147483647.9), 2147483647);
  EXPECT_EQ(ebs_toInt32(1e20), 2147483647);
  EXPECT_EQ(ebs_toInt32(-1e20), -2147483648);
  EXPECT_EQ(ebs_toInt32(std::numeric_limits<double>::quiet_NaN()), 0);
  EXPECT_EQ(ebs_toInt64(9.3e18), std::numeric_limits<int64>::max());
  EXPECT_EQ(ebs_toInt64(-9.3e18), std::numeric_limits<int64>::min());
}

TEST(BoxedValues, CompareAndConvert) {
  ebs_Int64Obj int64Obj;
  ebs_Object& object = int64Obj;
  object = ebs_FloatObj(-2.5);
  EXPECT_EQ(int64Obj.valueE, -2);
  object = ebs_IntObj(-3);
  EXPECT_TRUE(object == ebs_Int64Obj(-3));
  EXPECT_FALSE(object == ebs_IntObj(-3));
  EXPECT_THROW(object = ebs_DoubleObj(1), ert_Error);
  const ebs_FloatObj noNumber(std::numeric_limits<float>::quiet_NaN());
  EXPECT_FALSE(noNumber == noNumber);
}

// Every class that library Basic creates, new.
TEST(LibraryBasic, ItsObjectsSurviveTheirStreams) {
  ebs_initLib();
  ebs_testLibrary("ebs");
}

TEST(HeapSort, SortsARangeAndRecordsThePermutation) {
  ert_TmplArr<int32> source(1000);
  for (int32 i = 0; i < source.size(); ++i) source[i] = i * 7919 % 500;
  for (const bool ascend : {true, false}) {
    ert_TmplArr<int32> sorted = source, index(1000);
    for (int32 i = 0; i < index.size(); ++i) index[i] = i;
    if (ascend) {
      ebs_heapSortAscend(sorted, index, 10, 989);
    } else {
      ebs_heapSortDescend(sorted, index, 10, 989);
    }
    for (int32 i = 0; i < source.size(); ++i) {
      ASSERT_EQ(sorted[i], source[index[i]]);
      const bool inRange = i > 10 && i < 990;
      ASSERT_TRUE(!inRange || sorted[i - 1] == sorted[i] || (sorted[i - 1] < sorted[i]) == ascend);
    }
    EXPECT_EQ(index[9], 9);
    EXPECT_EQ(index[990], 990);
  }
  ert_TmplArr<int32> empty;
  ebs_heapSortAscend(empty, 0, -1);
  EXPECT_THROW(ebs_heapSortAscend(source, 0, 1000), ert_RangeError);
  EXPECT_THROW(ebs_heapSortDescend(source, empty, 0, 1), ert_RangeError);
}

}  // namespace
