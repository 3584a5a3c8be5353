#include <cutils/sockets.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "platform/testing/handset.h"

namespace {

using platform::ReadBytes;

TEST(Radioctl, SetsThePowerManagementOfWifi) {
  platform::Handset handset;
  const struct {
    std::vector<std::string> arguments;
    std::string output;
  } kCases[] = {
      {{"sleepmode"}, "wlan0 get 85 =-1, 4 bytes\nget_wifi_power_mode ret = 0, power_mode = 7 \ncurrent PM: 7\n"},
      {{"sleepmode", "3", "0"}, "set sleep_mode = 3\nwlan0 set 86 =5, 4 bytes\nset_wifi_power_mode ret = 0 \n"},
      {{"sleepmode", "0"},
       "set sleep_mode = 0\n"
       "wlan0 set 86 =0, 4 bytes\nset_wifi_power_mode ret = 0 \n"
       "wlan0 set 263 mpc=0, 255 bytes\nset_wifi_mpc_on: get wl reply: mpc, ret = 0 \n"
       "wlan0 set 263 roam_off=1, 255 bytes\nset_wifi_roam_off: get wl reply: roam_off, ret = 0 \n"
       "wlan0 set 86 =4, 4 bytes\nset_wifi_power_mode ret = 0 \n"},
  };
  for (const auto& example : kCases) {
    const pid_t program = handset.Start(PROGRAM, example.arguments, DRIVERS);
    EXPECT_EQ(handset.Wait(program), 0);
    EXPECT_EQ(handset.Output(program), example.output);
  }
}

TEST(Radioctl, SendsACommandAndPrintsTheReply) {
  platform::Handset handset;
  for (const std::string name : {"radiod", "radiod_eng"}) {
    const std::string word = name == "radiod" ? "wcn" : "eng", rest(250, 'x'), reply(128, 'r');
    const pid_t program = handset.Start(PROGRAM, {word, rest});
    const std::string waiting = "connect_radiod: Unable bind server " + name + ", waiting...\n";
    EXPECT_TRUE(handset.WaitFor(program, [&] { return handset.Output(program).starts_with(waiting); }));
    const int server = socket_local_server(name.c_str(), ANDROID_SOCKET_NAMESPACE_ABSTRACT, SOCK_STREAM);
    const int connection = accept(server, nullptr, nullptr);
    EXPECT_EQ(ReadBytes(connection, 254), word + " " + rest);
    EXPECT_EQ(write(connection, reply.data(), reply.size()), 128);
    EXPECT_EQ(handset.Wait(program), 0);
    EXPECT_TRUE(handset.Output(program).ends_with("cmd: " + word + " " + rest + "\nmain: waiting for server radiod\n" +
                                                  "main: get 128 bytes " + reply + "\n"));
    EXPECT_EQ(ReadBytes(connection, 1), "");
    close(connection);
    close(server);
  }
  const pid_t program = handset.Start(PROGRAM, {"wcn", std::string(251, 'x')});
  EXPECT_EQ(handset.Wait(program), 255);
}

TEST(Radioctl, SaysOnceWhyItWaitsForAStranger) {
  platform::Handset handset;
  handset.Write("/dev/__peer_user__", "10000");
  const int server = socket_local_server("radiod", ANDROID_SOCKET_NAMESPACE_ABSTRACT, SOCK_STREAM);
  const pid_t program = handset.Start(PROGRAM, {"wcn"});
  const std::string waiting = "connect_radiod: Unable bind server radiod, waiting...\n";
  const std::string output = "connect_radiod: server radiod is not trusted\n" + waiting + waiting;
  EXPECT_TRUE(handset.WaitFor(program, [&] { return handset.Output(program).starts_with(output); }));
  close(server);
}

}  // namespace
