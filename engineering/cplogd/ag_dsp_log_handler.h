#pragma once

#include <vector>

#include "engineering/cplogd/device_handlers.h"
#include "engineering/cplogd/log_pipe_handler.h"

namespace cplogd {

// The audio DSP. Its log, its PCM streams and its memory after an assert all go into its log file, each read as one
// frame (little-endian, n bytes of data):
//    0  7E 7E 7E 7E
//    4  n + 16 (16 bits), 0 (16 bits)
//    8  5A 5A
//   10  one's-complement checksum of n + 16 and 5A 5A (16 bits)
//   12  number of the frame (32 bits)
//   16  n + 8 (16 bits)
//   18  9D
//   19  0x40 | DspLogType
//   20  data
class AgDspLogHandler : public LogPipeHandler {
 public:
  enum DspLogType { DLT_LOG = 0, DLT_DUMP = 2, DLT_PCM = 3 };

  explicit AgDspLogHandler(LogController& controller);

  void start() override;
  void stop() override;

 protected:
  int start_dump(const tm&) override { return RR_FAILED; }  // it reports its asserts by itself
  void save_log(const uint8_t* data, size_t size) override;

 private:
  bool write_frame(DspLogType type, const uint8_t* data, size_t size);
  void save_audio_log();
  void save_dump();

  FileNotifier pcm_notifier_;
  FileNotifier dump_notifier_;
  uint32_t frame_number_ = 0;
  std::vector<uint8_t> frame_;
};

}  // namespace cplogd
