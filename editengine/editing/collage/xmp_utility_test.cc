#include "editing/collage/xmp_utility.h"

#include <exempi-2.0/exempi/xmp.h>
#include <gmock/gmock.h>

#include "platform/log_lines.h"

namespace lumora_editing_collage {
namespace {

using testing::HasSubstr;

TEST(XmpUtilityTest, RefusesAnotherPrefix) {
  std::string packet = "unchanged";
  // The toolkit forgets nothing as long as someone else uses it too.
  ASSERT_TRUE(xmp_init());
  ASSERT_TRUE(xmp_register_namespace("http://a.example/", "Taken", nullptr));
  platform::TakeLogLines();
  EXPECT_FALSE(SerializeXmpProperties("http://b.example/", "Taken", {{"a", "1"}}, &packet));
  EXPECT_EQ(packet, "unchanged");
  const std::vector<platform::LogLine> lines = platform::TakeLogLines();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_THAT(lines[0].text, HasSubstr("RegisterNamespace failed."));
  EXPECT_THAT(lines[1].text, HasSubstr("Desired prefix: Taken"));
  EXPECT_THAT(lines[2].text, HasSubstr("Actual prefix: Taken_1_"));

  EXPECT_TRUE(SerializeXmpProperties("http://a.example/", "Taken", {{"b", "2"}, {"a", "1 < 2"}}, &packet));
  EXPECT_THAT(packet, testing::ContainsRegex("Taken:a.*1 &lt; 2(.|\n)*Taken:b"));
  xmp_terminate();
}

}  // namespace
}  // namespace lumora_editing_collage
