#include "foundation/ebs/Command.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace {

TEST(Command, SplitsALineIntoWords) {
  const struct {
    const char* line;
    std::vector<std::string> words;
  } kCases[] = {
      {" a = b <= 3.5 # note", {"a", "=", "b", "<=", "3.5"}},
      {"f(x;y)", {"f", "(", "x", ";", "y", ")"}},
      {"say \"a # b\"\tagain_1", {"say", "\"a # b\"", "again_1"}},
      {"\"open", {"\"open"}},
      {"# note", {""}},
      {"", {""}},
  };
  for (const auto& [line, words] : kCases) {
    ebs_Command command(line);
    EXPECT_EQ(command.word(0), words[0].c_str());
    EXPECT_EQ(command.word(static_cast<int32>(words.size())), words.back().c_str());
    EXPECT_EQ(command.word(100), "");
    std::vector<std::string> popped;
    for (bool more = true; more;) popped.push_back(command.popWord(&more).string());
    EXPECT_EQ(popped, words);
  }
}

}  // namespace
