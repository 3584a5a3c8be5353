#include "foundation/ebs/Arrays.h"

#include <limits>

#include "foundation/ebs/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ert/ErrorTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// A comparison that would not look at the elements does not compile.
template <class Arr>
concept Comparable = requires(const Arr& arrA) {
  arrA == arrA;
};
static_assert(Comparable<ebs_IntArr> && Comparable<ebs_Int64Arr> && Comparable<ebs_Object>);
static_assert(!Comparable<ebs_FloatArr> && !Comparable<ebs_ByteArr> && !Comparable<ebs_BoolArr>);

TEST(Arrays, ReadWhatPeopleWrite) {
  ebs_initLib();
  constexpr struct {
    const char* read;
    const char* written;
  } kTexts[] = {
      {"ebs_IntArr size =   3 ( 1, -2, 0x10 )", "ebs_IntArr size = 3 ( 1, -2, 16 )"},
      {"ebs_IntArr size = 0 ( )", "ebs_IntArr size = 0 (  )"},
      {"ebs_FloatArr ( 4, 5 # a comment\n 6.5 )", "ebs_FloatArr size = 3 ( 4, 5, 6.5 )"},
      {"ebs_ByteArr size = 2 ( 255, 256 )", "ebs_ByteArr size = 2 ( 255, 0 )"},
      {"ebs_BoolArr ( true false 1 )", "ebs_BoolArr size = 3 ( true, false, true )"},
      {"ebs_ShortArr size = 1 ( -5 )", "ebs_ShortArr size = 1 ( -5 )"},
      {"ebs_Int64Arr size = 1 ( 5000000000 )", "ebs_Int64Arr size = 1 ( 5000000000 )"},
      {"ebs_DoubleArr size = 1 ( 2.5e2 )", "ebs_DoubleArr size = 1 ( 250 )"},
      {"ebs_ComplexArr size = 1 ( (1 + i2) )", "ebs_ComplexArr size = 1 ( ( 1 + i2 ) )"},
      {"ebs_AbsPhaseArr size = 1 ( 2 exp( 0.5i ) )", "ebs_AbsPhaseArr size = 1 ( 2 exp( 0.5PI i )  )"},
      {"ebs_FloatArrArr size = 2 ( ebs_FloatArr ( 1 ), ebs_FloatArr ( ) )",
       "ebs_FloatArrArr size = 2 (\nebs_FloatArr size = 1 ( 1 ), \nebs_FloatArr size = 0 (  ) )"},
  };
  for (const auto& [read, written] : kTexts) {
    const ebs_ObjectPtr array = ebs_objectFrom(read);
    EXPECT_EQ(ebs_streamOf(*array, esm_IO_TEXT), written);
    ebs_testStreams(*array);
  }
  // The class identity, the size, the elements.
  EXPECT_EQ(ebs_streamOf(ebs_IntArr{1, -2}, esm_IO_BINARY), std::string("\0\3\x0a\0\0\0"
                                                                        "\2\0\0\0"
                                                                        "\1\0\0\0"
                                                                        "\xfe\xff\xff\xff",
                                                                        18));
  // Neither a huge number of elements nor a missing end is believed.
  for (const char* text :
       {"ebs_IntArr size = 2000000000 ( 1 )", "ebs_IntArr size = -1 ( )", "ebs_IntArr ( 1, x )", "ebs_IntArr ( 1, 2"}) {
    EXPECT_THROW(ebs_objectFrom(text), ert_Error) << text;
  }
}

TEST(Arrays, ConvertWhatTheyCan) {
  ebs_IntArr ints;
  ebs_Object& object = ints;
  object = ebs_FloatArr{-1.7f, 2.9f, 1e20f, std::numeric_limits<float>::quiet_NaN()};
  EXPECT_THAT(ints, ElementsAre(-1, 2, 2147483647, 0));
  object = ebs_Int64Arr{0x100000005};
  EXPECT_THAT(ints, ElementsAre(5));
  object = ebs_ComplexArr{{3, -4}};
  EXPECT_THAT(ints, ElementsAre(5));
  EXPECT_THAT(ert_messageOf([&] { object = ebs_ShortArr{1}; }),
              HasSubstr("ebs_Object& ebs_IntArr::operator=( const ebs_Object& objectA ) : cannot convert class "
                        "'ebs_ShortArr&' into 'ebs_IntArr&'"));
  EXPECT_THAT(ints, ElementsAre(5));

  ebs_DoubleArr doubles;
  static_cast<ebs_Object&>(doubles) = ebs_ByteArr{200};
  EXPECT_THAT(doubles, ElementsAre(200));
  EXPECT_TRUE(ebs_IntArr{1} == ebs_IntArr{1});
  EXPECT_FALSE(ebs_IntArr{1} == ebs_IntArr{2});
}

TEST(IntArr, FindsSelectsAndCuts) {
  constexpr struct {
    std::array<int32, 4> sorted;
    int32 value, position;
  } kSearches[] = {{{1, 3, 5, 7}, 5, 2}, {{1, 3, 5, 7}, 4, 2}, {{1, 3, 5, 7}, 9, 4}, {{1, 3, 5, 7}, 0, 0},
                   {{7, 5, 3, 1}, 4, 2}, {{7, 5, 3, 1}, 7, 0}, {{7, 5, 3, 1}, 0, 4}, {{1, 3, 3, 7}, 3, 2}};
  for (const auto& [sorted, value, position] : kSearches) {
    ebs_IntArr arr(4);
    std::copy(sorted.begin(), sorted.end(), arr.begin());
    EXPECT_EQ(arr.sortedIndex(value), position) << value;
  }
  ebs_IntArr arr;
  arr.setRange(3, 1);
  EXPECT_THAT(arr, ElementsAre(3, 2, 1));
  arr.setIndexSequence(ebs_DESCEND);
  EXPECT_THAT(arr, ElementsAre(2, 1, 0));
  EXPECT_THAT(arr.select(arr, {0, 0, 2}), ElementsAre(2, 2, 0));
  arr.append(arr);
  EXPECT_THAT(arr, ElementsAre(2, 2, 0, 2, 2, 0));
  EXPECT_THAT(arr.indexArrSmaller(1), ElementsAre(2, 5));
  EXPECT_THAT(arr.subArr(arr, 4, 10), ElementsAre(2, 0));
  EXPECT_THAT(arr.subArr(arr, 5, 1), ElementsAre());
  EXPECT_THROW(arr.subArr(arr, -1, 1), ert_Error);
  EXPECT_THAT(ebs_intersection({4, 1, 4, 9}, {9, 4}), ElementsAre(4, 4, 9));
  EXPECT_EQ((ebs_IntArr{3, 7, 7}).maxIndex(), 1);
  EXPECT_EQ((ebs_IntArr{2147483647, 1}).sum(), -2147483648);
}

TEST(FloatArr, SortsAndCountsAsOthersDo) {
  ebs_FloatArr arr(1000);
  uint32 random = 1;
  for (float& value : arr) value = (random = ebs_randomInt(random)) % 100000 / 8.0f;
  // From a sorted list in Python.
  constexpr std::pair<float, float> kPercentiles[] = {
      {0, 13.75}, {0.05, 559.125}, {0.5, 5926}, {0.95, 11807.375}, {1, 12489.375}};
  for (const auto& [fraction, value] : kPercentiles) EXPECT_EQ(arr.percentile(fraction), value);
  EXPECT_THROW(arr.percentile(1.01f), ert_RangeError);

  for (const ebs_Order order : {ebs_ASCEND, ebs_DESCEND}) {
    ert_TmplArr<float> sorted;
    ebs_IntArr places = ebs_sortIndex(arr, order, &sorted);
    EXPECT_EQ(sorted[0], order == ebs_ASCEND ? arr.min() : arr.max());
    for (int32 i = 0; i < arr.size(); ++i) {
      ASSERT_EQ(sorted[i], arr[places[i]]);
      if (i > 0) {
        ASSERT_TRUE(order == ebs_ASCEND ? sorted[i - 1] <= sorted[i] : sorted[i - 1] >= sorted[i]);
      }
    }
    places.sortAscend();
    for (int32 i = 0; i < arr.size(); ++i) ASSERT_EQ(places[i], i);
  }
}

TEST(FloatArr, IsEmptyWithAWarning) {
  static std::string warning;
  ert_setWarningCallback([](const char* warningA) { warning = warningA; });
  EXPECT_EQ(ebs_FloatArr().mean(), 0);
  ert_setWarningCallback(nullptr);
  EXPECT_EQ(warning, "float ebs_FloatArr::mean() const: array is empty");
  EXPECT_THROW(ebs_FloatArr().percentile(0.5), ert_Error);
}

}  // namespace
