#pragma once

#include <stdint.h>

#include <atomic>

#include "mobiletv/base/thread.h"
#include "mobiletv/live/live_receiver.h"

// A tuner whose stream a thread of its own reads from the device.
//
// A derived class calls start_reader once its device is ready, and stop_reader first of all in its destructor: the
// thread uses the device.
class DeviceReceiver : public LiveReceiver {
 protected:
  int start_reader(int block_size);
  void stop_reader();

  // On the reader thread. A look whether there may be data can take a tenth of a second. A read takes at most `size`
  // bytes and doesn't wait; it gives 0 or less when there is nothing now.
  virtual bool may_have_data() = 0;
  virtual int read_device(uint8_t* block, int size) = 0;

  // Logs the operation with the device's answer if that is negative, and returns the answer.
  static int report(const char* operation, int result);

 private:
  static void* read_stream(void* receiver);
  bool read_block();

  Thread thread_;
  std::atomic<bool> stopping_ = false;
  PoolPtr<uint8_t> block_;
  int block_size_ = 0;
};
