#include "engineering/cplogd/ag_dsp_log_handler.h"

#include <errno.h>
#include <unistd.h>

#include <algorithm>

#include "engineering/cplogd/daemon_log.h"
#include "engineering/cplogd/log_controller.h"
#include "engineering/little_endian.h"
#include "platform/device.h"

namespace cplogd {
namespace {

constexpr size_t kHeaderSize = 20;
constexpr size_t kMaxData = 32748;
constexpr unsigned long kDumpSaved = 0x40045806;  // the request that lets the DSP go on after its dump was read

}  // namespace

AgDspLogHandler::AgDspLogHandler(LogController& controller)
    : LogPipeHandler(controller, CT_AGDSP, kMaxData),
      pcm_notifier_(controller.multiplexer(), "/dev/audio_dsp_pcm", [this](FileNotifier&) { save_audio_log(); }),
      dump_notifier_(controller.multiplexer(), "/dev/audio_dsp_mem", [this](FileNotifier&) { save_dump(); }),
      frame_(kHeaderSize + kMaxData) {}

void AgDspLogHandler::start() {
  start_logging();
  if (pcm_notifier_.start() < 0) err_log("start PCM notifier error");
  if (dump_notifier_.start() < 0) err_log("start dump notifier error");
}

void AgDspLogHandler::stop() {
  stop_logging();
  pcm_notifier_.stop();
  dump_notifier_.stop();
}

bool AgDspLogHandler::write_frame(DspLogType type, const uint8_t* data, size_t size) {
  const uint32_t sum = static_cast<uint32_t>(size) + 16 + 0x5A5A;
  std::fill_n(&frame_[0], 4, 0x7E);
  put_le16(&frame_[4], size + 16);
  put_le16(&frame_[6], 0);
  put_le16(&frame_[8], 0x5A5A);
  put_le16(&frame_[10], ~((sum >> 16) + (sum & 0xFFFF)));
  put_le32(&frame_[12], frame_number_++);
  put_le16(&frame_[16], size + 8);
  frame_[18] = 0x9D;
  frame_[19] = 0x40 | type;
  std::copy_n(data, size, &frame_[kHeaderSize]);
  return storage().write(frame_.data(), kHeaderSize + size) == static_cast<ssize_t>(kHeaderSize + size);
}

void AgDspLogHandler::save_log(const uint8_t* data, size_t size) { write_frame(DLT_LOG, data, size); }

void AgDspLogHandler::save_audio_log() {
  uint8_t data[kMaxData];
  const ssize_t count = read(pcm_notifier_.fd(), data, sizeof data);
  if (count > 0) {
    write_frame(DLT_PCM, data, count);
  } else if (count == 0 || (errno != EAGAIN && errno != EINTR)) {
    err_log("read PCM device error");
    pcm_notifier_.stop();
  }
}

void AgDspLogHandler::save_dump() {
  info_log("AG-DSP %s assert", name().c_str());
  uint8_t data[kMaxData];
  ssize_t count;
  bool empty = true;
  while ((count = TEMP_FAILURE_RETRY(read(dump_notifier_.fd(), data, sizeof data))) > 0) {
    empty = false;
    if (!write_frame(DLT_DUMP, data, count)) {
      err_log("%s save AG-DSP dump error", name().c_str());
      break;
    }
  }
  if (count < 0) err_log("read AG-DSP dump device error");
  platform::DeviceRequest(dump_notifier_.fd(), kDumpSaved, 0ul);
  storage().flush();
  if (empty) dump_notifier_.stop();  // hung up: it would be readable for ever
}

}  // namespace cplogd
