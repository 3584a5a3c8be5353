#include "engineering/trusted_peers/trusted_peers.h"

#include <cutils/properties.h>
#include <cutils/sockets.h>
#include <errno.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "platform/testing/handset.h"

TEST(TrustedServer, MustRunAsAListedUser) {
  platform::Handset handset;
  const std::string me = std::to_string(getuid()), other = std::to_string(getuid() + 1);
  EXPECT_EQ(connect_trusted_server("radiod"), -1);
  EXPECT_EQ(errno, ECONNREFUSED);

  const int server = socket_local_server("radiod", ANDROID_SOCKET_NAMESPACE_ABSTRACT, SOCK_STREAM);
  ASSERT_GE(server, 0);
  property_set("ro.eng.server_uids", (other + " " + me).c_str());
  const int client = connect_trusted_server("radiod");
  EXPECT_GE(client, 0);
  close(client);
  property_set("ro.eng.server_uids", other.c_str());
  EXPECT_EQ(connect_trusted_server("radiod"), -1);
  EXPECT_EQ(errno, EPERM);
  close(server);
}

TEST(TrustedServer, IsLeftAloneForLongerWhileItBringsNothing) {
  ReconnectPause pause;
  const std::pair<bool, int> kCases[] = {{false, 100}, {false, 200}, {true, 0},    {true, 0},     {false, 100},
                                         {false, 200}, {false, 400}, {false, 800}, {false, 1000}, {false, 1000}};
  for (const auto& [has_brought_something, milliseconds] : kCases) {
    EXPECT_EQ(pause.next(has_brought_something).count(), milliseconds);
  }
}

// One that hangs accepts nobody, and its callers have other things to do.
TEST(TrustedServer, IsNotWaitedFor) {
  platform::Handset handset;
  property_set("ro.eng.server_uids", std::to_string(getuid()).c_str());
  const int server = socket_local_server("radiod", ANDROID_SOCKET_NAMESPACE_ABSTRACT, SOCK_STREAM);
  alarm(20);  // ends a test that hangs
  int client;
  while ((client = connect_trusted_server("radiod")) >= 0) {
    EXPECT_EQ(fcntl(client, F_GETFL) & O_NONBLOCK, 0);
    close(client);
  }
  EXPECT_EQ(errno, EAGAIN);
  alarm(0);
  close(server);
}
