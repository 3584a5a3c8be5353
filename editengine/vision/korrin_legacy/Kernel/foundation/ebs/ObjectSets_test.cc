#include "foundation/ebs/ObjectSets.h"

#include <algorithm>
#include <map>

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ert/ErrorTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

int64 keyFrom(uint32 randomA, int64) { return int64(randomA) * 4 - 0x100000000; }
ebs_String keyFrom(uint32 randomA, const ebs_String&) {
  return ebs_String::fromFormat("%c%x", randomA % 256 | 1, randomA);
}

// 5000 random keys in random order behave as in a map.
template <class Set, class Key>
void testAgainstMap() {
  std::map<Key, int32> truth;
  Set set;
  uint32 random = 1;
  while (truth.size() < 5000) {
    random = ebs_randomInt(random);
    const Key key = keyFrom(random, Key());
    if (ebs_String::fromFormat("%c", random % 256 | 1) == "\"") continue;
    truth[key] = random;
    set.template create<ebs_IntObj>(key).valueE = random;
  }
  // The first block has been merged four times; the rest is sorted for itself.
  const auto& keys = set.keys();
  EXPECT_EQ(std::is_sorted_until(keys.begin(), keys.end()) - keys.begin(), 4096);
  EXPECT_TRUE(std::is_sorted(keys.begin() + 4096, keys.end()));

  const auto expectTruth = [&truth](const ebs_Object& objectA) {
    const Set& tested = dynamic_cast<const Set&>(objectA);
    ASSERT_EQ(tested.size(), static_cast<int32>(truth.size()));
    int32 position = 0;
    for (const auto& [key, value] : truth) {
      ASSERT_EQ(tested.index(key), position++);
      ASSERT_EQ(tested.objectRef(key).template object<ebs_IntObj>().valueE, value);
    }
  };
  const std::string text = ebs_streamOf(set, esm_IO_TEXT);
  EXPECT_THAT(text, HasSubstr("fill merge size = 1024\nblock size =    4096\nsize =          5000\n"));
  expectTruth(*ebs_objectFrom(text));
  expectTruth(*ebs_objectFrom(ebs_streamOf(set, esm_IO_BINARY)));
  expectTruth(*set.clone());
  EXPECT_TRUE(*set.clone() == set);

  for (auto entry = truth.begin(); entry != truth.end();) {
    const bool remove = entry->second % 2;
    if (remove) set.remove(entry->first);
    entry = remove ? truth.erase(entry) : std::next(entry);
  }
  set.mergeBlocks();
  expectTruth(set);
}

TEST(KeyedSets, BehaveAsAMap) {
  ebs_initLib();
  testAgainstMap<ebs_ObjectISet, int64>();
  testAgainstMap<ebs_ObjectSSet, ebs_String>();
}

TEST(KeyedSets, ReadWhatPeopleWrite) {
  const ebs_ObjectPtr object = ebs_objectFrom(
      "ebs_ObjectSSet 1.00 interpret {\n"
      "\"number\" = -1.5  # a comment\n"
      "\"text\" = \"2.5\" \"flag\" = true \"copy\" = 'number' \"none\" = NULL\n"
      "\"list\" = { ebs_IntObj 1, ebs_IntObj 2 } \"object\" = \\ebs_IntObj 5 }");
  auto& set = dynamic_cast<ebs_ObjectSSet&>(*object);
  EXPECT_EQ(set.size(), 7);
  set.create<ebs_DoubleObj>("number").valueE = 3;
  EXPECT_EQ(set.toDouble("copy"), -1.5);
  EXPECT_EQ(set.toFloat("text"), 2.5);
  EXPECT_EQ(set.toString("text"), "2.5");
  EXPECT_TRUE(set.toBool("flag"));
  EXPECT_TRUE(set.toBool("object"));
  EXPECT_FALSE(set.contains("none"));
  EXPECT_EQ(set.objectRef("list").object<ebs_ObjectList>().size(), 2);
  EXPECT_THAT(
      ert_messageOf([&] { set.toBool("number"); }),
      HasSubstr("bool ebs_ObjectSSet::toBool( const ebs_String& stringA ) const:\ncannot convert 'ebs_DoubleObj' "
                "to bool"));
  EXPECT_THAT(ert_messageOf([&] { set.objectRef("missing"); }), HasSubstr("'missing' is not contained"));
  EXPECT_THROW(set.set("a\"b"), ert_Error);
  EXPECT_THROW(*object = ebs_ObjectList(), ert_Error);
  ebs_testStreams(set);

  constexpr struct {
    const char* text;
    const char* reason;
  } kFaults[] = {
      {"interpret \"a\" = 1", "Interpretable content must be enclosed in brackets '{ ... }'"},
      {"interpret { \"a\" = 'b' }", "Identifier 'b' was not defined."},
      {"interpret { \"a\" = 'b", "expected '''"},
      {"\"a\" = NULL", "expected '\"'"},
      {"block size = 1 size = 3 \"b\" = NULL \"d\" = NULL \"c\" = NULL", "order error"},
      {"block size = 3 size = 1 \"b\" = NULL", "internal error"},
      {"block size = -1 size = 1 \"b\" = NULL", "internal error"},
  };
  for (const auto& [text, reason] : kFaults) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(std::string("ebs_ObjectSSet 1.00 ") + text); }), HasSubstr(reason));
  }
}

TEST(ObjectSet, KeepsObjectsUnderIds) {
  ebs_ObjectSet set;
  for (const int32 id : {5, -3, 2}) set.create<ebs_IntObj>(id).valueE = id;
  EXPECT_THAT(set.ids(), ElementsAre(-3, 2, 5));
  EXPECT_THROW(set.add(5), ert_Error);
  EXPECT_EQ(ebs_streamOf(set, esm_IO_TEXT),
            "ebs_ObjectSet id = -3\nebs_ObjectRef to ebs_IntObj -3 \nid = 2\nebs_ObjectRef to ebs_IntObj 2 \nid = 5\n"
            "ebs_ObjectRef to ebs_IntObj 5 \nend_of_list\n");
  ebs_testStreams(set);

  ebs_ObjectSet shared, copy = set;
  shared.share(set);
  set.put(2, ebs_IntObj(7));
  EXPECT_EQ(shared.objectRef(2).object<ebs_IntObj>().valueE, 7);
  EXPECT_EQ(copy.objectRef(2).object<ebs_IntObj>().valueE, 2);
  set.remove(2);
  EXPECT_THAT(ert_messageOf([&] { set.objectRef(2); }), HasSubstr("id '2' is not contained"));

  ebs_ObjectISet wide;
  wide.create<ebs_DoubleObj>(1).valueE = -2.7;
  wide = static_cast<const ebs_Object&>(set);
  EXPECT_EQ(wide.size(), 3);
  EXPECT_EQ(wide.toInt32(1), -2);
  EXPECT_EQ(wide.indexedToInt32(wide.index(-3)), -3);
}

}  // namespace
