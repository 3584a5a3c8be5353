#include "platform/testing/handset.h"

#include <cutils/properties.h>
#include <cutils/sockets.h>
#include <errno.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include "platform/device.h"
#include "platform/simulation.h"

namespace platform {
namespace {

TEST(Handset, HasFilesTerminalsPropertiesSocketsAndDriversOfItsOwn) {
  Handset handset;
  handset.Write("/proc/mounts", "none / none\n");
  EXPECT_EQ(handset.Read("/proc/mounts"), "none / none\n");

  char value[PROPERTY_VALUE_MAX];
  EXPECT_EQ(property_get("ro.a", value, "unset"), 5);
  EXPECT_EQ(property_set("ro.a", "b"), 0);
  EXPECT_EQ(property_get("ro.a", value, "unset"), 1);
  EXPECT_STREQ(value, "b");
  property_set("init.svc.media", "running");
  EXPECT_EQ(property_set("ctl.stop", "media"), 0);
  property_get("init.svc.media", value, "");
  EXPECT_STREQ(value, "stopped");

  const int modem = handset.MakeTerminal("/dev/stty_lte0");
  const int fd = open(DevicePath("/dev/stty_lte0").c_str(), O_RDWR | O_NOCTTY);
  ASSERT_GE(fd, 0);
  ASSERT_EQ(write(fd, "AT\r\n\x01", 5), 5);
  EXPECT_EQ(ReadBytes(modem, 5), "AT\r\n\x01");

  EXPECT_EQ(DeviceRequest(fd, 7, 1ul), -1);
  EXPECT_EQ(errno, ENOTTY);
  SetDriverRequestHandler([](const std::string& path, int, unsigned long request, void* argument) {
    return path == "/dev/stty_lte0" && request == 7 ? static_cast<int>(reinterpret_cast<intptr_t>(argument)) : -EIO;
  });
  EXPECT_EQ(DeviceRequest(fd, 7, 42ul), 42);
  EXPECT_EQ(DeviceRequest(fd, 8, 42ul), -1);
  EXPECT_EQ(errno, EIO);
  SetDriverRequestHandler({});
  close(fd);
  close(modem);

  for (int name_space : {ANDROID_SOCKET_NAMESPACE_ABSTRACT, ANDROID_SOCKET_NAMESPACE_RESERVED}) {
    EXPECT_EQ(socket_local_client("daemon", name_space, SOCK_STREAM), -1);
    const int server = socket_local_server("daemon", name_space, SOCK_STREAM);
    const int client = socket_local_client("daemon", name_space, SOCK_STREAM);
    EXPECT_GE(client, 0);
    close(client);
    close(server);
  }
}

TEST(Handset, DoesNotWaitForAProgramThatHasEnded) {
  Handset handset;
  const pid_t program = handset.Start("/missing");
  EXPECT_THROW(handset.WaitFor(program, [] { return false; }), std::runtime_error);
}

}  // namespace
}  // namespace platform
