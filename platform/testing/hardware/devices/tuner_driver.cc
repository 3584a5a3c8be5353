#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <stdint.h>
#include <unistd.h>

#include <string>

#include "platform/device.h"
#include "platform/testing/hardware/devices/broadcast.h"
#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// The television tuner's control device, /dev/mtv350, and the device that its stream comes from, /dev/tsif0. What is on
// the air: broadcast.h. /script/tuner: "quality PERCENT". A test that wants the stream makes pipes of the devices; each
// start of the stream then fills its pipe once. Without a stream device the control device gives the stream.
namespace platform {
namespace {

constexpr int kNoSignal = -55555;

int locked_frequency;

// No more than a pipe holds: the program may be reading, too, so that there would always be room.
void Fill(int pipe) {
  constexpr size_t kPipeSize = 65536;
  const std::string stream = LoadBroadcast(locked_frequency);
  pollfd room = {pipe, POLLOUT, 0};
  for (size_t at = 0; at < kPipeSize && poll(&room, 1, 0) == 1 && room.revents == POLLOUT; at += kPacketSize) {
    if (write(pipe, &stream[at % stream.size()], kPacketSize) < 0) return;
  }
}

// The program may be reading, too, so that waiting for what was there could take for ever.
void Empty(int pipe) {
  const int contents = open(("/proc/self/fd/" + std::to_string(pipe)).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  char bytes[4096];
  while (read(contents, bytes, sizeof bytes) > 0) {
  }
  close(contents);
}

bool HasStreamDevice() { return access(DevicePath("/dev/tsif0").c_str(), F_OK) == 0; }

int Control(int fd, unsigned long request, void* argument) {
  switch (request) {
    case 0x5200:
    case 0x4004520A:  // with the country's band
      RecordCall("mtv350 on");
      return 0;
    case 0x5201:
    case 0x520B:
      RecordCall("mtv350 off");
      return 0;
    case 0x4004520C: {
      const auto* channel = static_cast<const uint32_t*>(argument);  // its number and its frequency
      RecordCall("mtv350 scan %u %u", channel[0], channel[1]);
      locked_frequency = IsOnAir(channel[1]) ? channel[1] : 0;
      return locked_frequency ? 0 : kNoSignal;
    }
    case 0x80185210:
      static_cast<int32_t*>(argument)[1] = std::stoi(ScriptValue("tuner", "quality", "0"));
      return 0;
    case 0x5211:
      if (!HasStreamDevice()) Fill(fd);
      return 0;
    case 0x5212:
      if (!HasStreamDevice()) Empty(fd);
      return 0;
    default:
      return -EINVAL;
  }
}

int Stream(int fd, unsigned long request, void*) {
  switch (request) {
    case 0xAABB:
      Fill(fd);
      return 0;
    case 0xAACC:
      Empty(fd);
      return 0;
    default:
      return -EINVAL;
  }
}

const Driver control("/dev/mtv350", Control);
const Driver stream("/dev/tsif0", Stream);

}  // namespace
}  // namespace platform
