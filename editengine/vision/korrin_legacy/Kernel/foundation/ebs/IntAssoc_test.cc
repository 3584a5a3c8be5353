#include "foundation/ebs/IntAssoc.h"

#include "foundation/ebs/Library.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ert/ErrorTest.h"

namespace {

using testing::HasSubstr;

TEST(IntAssoc, FindsEitherByTheOther) {
  ebs_initLib();
  ebs_IntAssoc assoc;
  assoc.add("b", 1);
  assoc.add("a", 7);
  assoc.add("c d", 4);
  int32 key = 0;
  ebs_String string;
  EXPECT_TRUE(assoc.findKey("a", key));
  EXPECT_EQ(key, 7);
  EXPECT_TRUE(assoc.findString(4, string));
  EXPECT_EQ(string, "c d");
  EXPECT_FALSE(assoc.findKey("d", key));
  EXPECT_FALSE(assoc.findString(5, string));

  constexpr struct {
    const char* string;
    int32 key;
    const char* reason;
  } kRefused[] = {
      {"", 2, "string is empty"}, {"a", 2, "stringA already"}, {"d", 7, "keyA already"}, {"d\n", 2, "line feed"}};
  for (const auto& [refused, refusedKey, reason] : kRefused) {
    EXPECT_THAT(ert_messageOf([&] { assoc.add(refused, refusedKey); }), HasSubstr(reason));
  }

  const std::string text = "ebs_IntAssoc \n7 = \"a\"\n1 = \"b\"\n4 = \"c d\"\nend_of_list\n";
  EXPECT_EQ(ebs_streamOf(assoc, esm_IO_TEXT), text);
  ebs_testStreams(assoc);
  for (const char* other :
       {"ebs_IntAssoc 7 = a\n4 = c d\n1 = b\nend_of_list", "ebs_IntAssoc numberOfAssocs = 3 7 = a\n4 = c d\n1 = b"}) {
    EXPECT_EQ(ebs_streamOf(*ebs_objectFrom(other), esm_IO_TEXT), text);
  }
}

}  // namespace
