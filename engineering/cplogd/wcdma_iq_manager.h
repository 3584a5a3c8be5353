#pragma once

#include <sys/types.h>

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <thread>

#include "engineering/cplogd/log_file.h"
#include "engineering/cplogd/multiplexer.h"
#include "engineering/cplogd/storage_manager.h"

namespace cplogd {

// Saves the buffers of WCDMA I/Q samples that the modem hands over, each into a file of its own. One for each log
// handler; off until start. Its destructor stops it.
//
// A buffer of 128 MiB is copied on a thread of its own, so that the loop goes on. The two talk in single bytes over a
// socket pair. From the command to save until the answer the file belongs to the thread; the loop takes it back by
// stopping the thread, which ends within 10 MiB.
class WcdmaIqManager : public FdHandler {
 public:
  WcdmaIqManager(Multiplexer& multiplexer, std::string cp_name);
  ~WcdmaIqManager() override;
  void process(int events) override;

  int start(CpStorage& storage);  // 0 or -1
  int stop();                     // 0, also when it is off

  // Around the clearing of all logs: 0, or -1 when it is off.
  int pause();
  int resume();
  void forget_files() { files_.clear(); }

 private:
  enum class State { kOff, kWaiting, kSaving, kPaused };

  // The loop's end of the socket pair.
  class IqThreadLink : public FdHandler {
   public:
    IqThreadLink(WcdmaIqManager& manager, int fd) : FdHandler(manager.multiplexer(), fd), manager_(manager) {
      add_events(POLLIN);
    }
    void process(int events) override;

   private:
    WcdmaIqManager& manager_;
  };

  int prepare_iq_mem_map();
  void release_iq_mem_map();
  void wait_for_buffer();  // gives the buffer back to the modem
  void process_stor_response(uint8_t reply);
  void stop_saving();
  void end_file();
  void medium_removed();

  // The save thread.
  void run_thread(int fd);
  int process_save(int fd);

  const std::string cp_name_;
  State state_ = State::kOff;
  uint8_t* buffer_ = nullptr;
  CpStorage* storage_ = nullptr;
  StorageManager::CallbackHandle medium_removed_ = 0;
  std::shared_ptr<LogFile> file_;
  time_t file_time_ = 0;                      // in the name of the newest file
  std::deque<std::weak_ptr<LogFile>> files_;  // oldest first; the storage may delete them
  std::unique_ptr<IqThreadLink> link_;
  std::thread thread_;
};

}  // namespace cplogd
