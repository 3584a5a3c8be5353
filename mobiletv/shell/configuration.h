#pragma once

#include <stdint.h>

#include "mobiletv/base/strings.h"
#include "mobiletv/base/vector.h"

struct SavedChannel {
  int tuning[4];  // mode, frequency, bandwidth, sub-channel
  int channel_id;
  int pmt_pid;
  String name;
};

// What the player keeps from one run to the next. The file holds, without a header, numbers in little endian and counts
// as packed_number.h has them:
//
//   24 bytes   settings of the window
//   text       the folder that was used last
//   count      of recent files; then so many texts, the latest one first
//   count      of channels; then for each: mode, frequency, bandwidth, sub-channel, channel id and PMT PID, 4 bytes
//              each, and its name as a text
//
// A text ends with a 0 byte. Each of its UTF-16 units is written as a character of one to three bytes (CESU-8).
struct Configuration {
  static constexpr int kRecentFiles = 8;

  uint8_t settings[24] = {};
  String last_path;
  StringList recent_files;
  Vector<SavedChannel> channels;

  // 0, or -1 when the file cannot be opened or is too large; then nothing has changed. Other programs can write the
  // file: missing parts count as empty, and lists that cannot be right stay as they are.
  int load(Stringr path);

  // Replaces the file atomically: whenever the process ends, the old one or the new one is there. 0, or -1 when the old
  // one stays.
  int save(Stringr path) const;
};
