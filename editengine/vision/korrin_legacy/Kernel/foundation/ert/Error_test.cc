#include "foundation/ert/Error.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

TEST(Error, KeepsTheWholeTextBehindItsClassName) {
  const std::string reason(5000, 'x');
  EXPECT_EQ(ert_Error("%s", reason.c_str()).message(), "ert_Error " + reason);
  try {
    throw ert_RangeError("index %i", 7);
  } catch (const ert_Error& error) {
    EXPECT_STREQ(error.message(), "ert_RangeError index 7");
    EXPECT_STREQ(error.className(), "ert_RangeError");
  }
}

TEST(Error, EachThreadHasItsOwnLastMessage) {
  {
    const ert_Error error("%s", std::string(5000, 'x').c_str());
    EXPECT_EQ(std::string(ert_lastMessage()), "ert_Error " + std::string(1013, 'x'));
    std::thread([] {
      EXPECT_STREQ(ert_lastMessage(), "");
      ert_Error("other");
    }).join();
    EXPECT_NE(*ert_lastMessage(), 0);
  }
  EXPECT_STREQ(ert_lastMessage(), "");
}

TEST(Error, WarningsReachTheCallbackCutToTheirLimit) {
  static std::string warning;
  ert_setWarningCallback([](const char* warningA) { warning = warningA; });
  ert_warning("%s", std::string(5000, 'x').c_str());
  ert_setWarningCallback(nullptr);
  ert_warning("dropped");
  EXPECT_EQ(warning, std::string(1023, 'x'));
}
