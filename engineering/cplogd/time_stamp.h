#pragma once

namespace cplogd {

class LogFile;

// Marks the time in a modem's log file, for the tools that decode it: four little-endian words, 0x12345678 and the
// three of the modem's time server, the first of them (seconds) moved to local time.
class TimeStamp {
 public:
  // False when the server could not tell. Waits for it for up to a second, as it may just be starting, but not again
  // before it has answered once: new log files can follow each other quickly.
  bool save(LogFile& file);

 private:
  bool server_silent_ = false;
};

}  // namespace cplogd
