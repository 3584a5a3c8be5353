#include "mobiletv/shell/configuration.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

#include "platform/testing/handset.h"

namespace {

constexpr char kFile[] = "/sdcard/foo.dat";

class ConfigurationTest : public testing::Test {
 protected:
  ConfigurationTest() { handset.Write(kFile, ""); }

  // Loads this file over a configuration that has a channel already.
  Configuration load(const std::string& contents) {
    handset.Write(kFile, contents);
    Configuration configuration;
    configuration.channels.append({{}, 5, 0, u"old"_s});
    EXPECT_EQ(0, configuration.load(u"/sdcard/foo.dat"_s));
    return configuration;
  }

  platform::Handset handset;
};

TEST_F(ConfigurationTest, KeepsItsFormat) {
  const std::string settings = "abcdefghijklmnopqrstuvwx";
  std::string contents = settings + "/\xC3\xA9\xED\xA0\xBD\xED\xB8\x80" + '\0' + "\2one" + '\0' + "two" + '\0';
  contents += std::string("\x80\0\0\xC8", 4);
  for (int i = 0; i < 200; ++i)
    contents += std::string("\6\0\0\0\1\2\3\4\0\0\0\0\0\0\0\0\7\0\0\0\xFF\x1F\0\0N", 25) + '\0';
  const Configuration configuration = load(contents);
  EXPECT_TRUE(configuration.last_path == u"/\u00E9\U0001F600"_s);
  ASSERT_EQ(2, configuration.recent_files.count());
  EXPECT_TRUE(configuration.recent_files[1] == u"two"_s);
  ASSERT_EQ(200, configuration.channels.count());
  EXPECT_EQ(0x4030201, configuration.channels[199].tuning[1]);
  EXPECT_EQ(0x1FFF, configuration.channels[199].pmt_pid);

  handset.Write(kFile, "");
  EXPECT_EQ(0, configuration.save(u"/sdcard/foo.dat"_s));
  EXPECT_EQ(contents, handset.Read(kFile));
  EXPECT_EQ(-1, configuration.save(u"/nowhere/foo.dat"_s));
}

TEST_F(ConfigurationTest, SurvivesOtherFiles) {
  const std::string start(25, '\0');
  EXPECT_EQ(0, load(start).channels.count());
  EXPECT_EQ(1, load(start + std::string("\0\5", 2) + std::string(124, 'x')).channels.count())
      << "too many for the file";
  EXPECT_EQ(8, load(start + "\x0A" + std::string(11, '\0')).recent_files.count());

  // Larger than what is left of the player's memory.
  Vector<PoolPtr<void>> others;
  pool_guarded([&] {
    while (true) others.append(PoolPtr<void>(pool_alloc(nullptr, pool_capacity(20))));
  });
  handset.Write(kFile, std::string(24, 'x') + std::string(600000, 'x'));
  Configuration configuration;
  EXPECT_EQ(-1, configuration.load(u"/sdcard/foo.dat"_s));
  EXPECT_EQ(0, configuration.settings[0]);
  EXPECT_EQ(-1, configuration.load(u"/sdcard/missing.dat"_s));
}

TEST_F(ConfigurationTest, IsOldOrNewWheneverTheProcessEnds) {
  // Two files of different lengths, larger than the buffer through which they are written.
  std::string contents[2];
  Configuration versions[2];
  for (int i = 0; i < 2; ++i) {
    for (int channel = 0; channel < 1500 + 1000 * i; ++channel) versions[i].channels.append({{}, i, 0, u"name"_s});
    ASSERT_EQ(0, versions[i].save(u"/sdcard/foo.dat"_s));
    contents[i] = handset.Read(kFile);
  }
  ASSERT_NE(contents[0], contents[1]);
  for (int i = 0; i < 30; ++i) {
    int saved[2];
    ASSERT_EQ(0, pipe(saved));
    const pid_t child = fork();
    for (int save = 0; child == 0; ++save) {
      versions[save & 1].save(u"/sdcard/foo.dat"_s);
      if (save == 0 && write(saved[1], "", 1) != 1) _exit(1);
    }
    char byte;
    EXPECT_EQ(1, read(saved[0], &byte, 1));
    usleep(i * 311);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    for (int end : saved) close(end);
    const std::string left = handset.Read(kFile);
    ASSERT_TRUE(left == contents[0] || left == contents[1]) << left.size();
  }
}

}  // namespace
