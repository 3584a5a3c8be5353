#pragma once

#include "mobiletv/live/device_receiver.h"

// A one-segment tuner, driven through its kernel driver. Frequencies are in kHz.
class TunerKit1segReceiver : public DeviceReceiver {
 public:
  ~TunerKit1segReceiver() override;
  int lock_channel(int frequency, int bandwidth, int sub_channel) override;
  int statistics(int kind) override;

 protected:
  int init() override;
  bool may_have_data() override;
  int read_device(uint8_t* block, int size) override;

 private:
  int stream() const { return transport_ >= 0 ? transport_ : control_; }

  int control_ = -1;
  int transport_ = -1;  // -1: the control device gives the stream
};
