#include "mobiletv/live/device_receiver.h"

#include <unistd.h>

#include "mobiletv/base/debug_log.h"

int DeviceReceiver::start_reader(int block_size) {
  ring_.reset(pool_new<ReceiverRing>(nullptr));
  block_.reset(pool_array<uint8_t>(nullptr, block_size));
  block_size_ = block_size;
  return thread_.start(read_stream, this) == 0 ? 0 : -1;
}

void DeviceReceiver::stop_reader() {
  stopping_ = true;
  thread_.join();
}

void* DeviceReceiver::read_stream(void* argument) {
  auto* const receiver = static_cast<DeviceReceiver*>(argument);
  while (!receiver->stopping_) {
    if (!receiver->read_block()) usleep(10000);
  }
  return nullptr;
}

bool DeviceReceiver::read_block() {
  if (!may_have_data()) return false;
  const uint32_t channel = ring_->channel();
  const int size = read_device(block_.get(), block_size_);
  if (size > 0) ring_->write(block_.get(), size, channel);
  return size > 0;
}

int DeviceReceiver::report(const char* operation, int result) {
  if (result >= 0) return result;
  char16_t digits[8];
  debug_log << operation << ", hr = ";
  debug_log.put_str(digits, String::print_hex(digits, result, 8));
  debug_log << "\r\n";
  return result;
}
