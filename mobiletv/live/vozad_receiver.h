#pragma once

#include <jni.h>

#include "mobiletv/live/live_receiver.h"

// A tuner of the Java application, an object of its class VozadReceiver:
//
//   static VozadReceiver build()     null: there is none
//   int lock_channel(int frequency, int bandwidth)
//   byte[] lock()                    what has come in, or null        int unlock()   it has been used
//   int statistics(int kind)
//   int add_pid_filter(int slot, int pid)                             int reset_pid_filter()
//   int close()
//
// The player's loop never returns to Java, so every reference is deleted here. An exception counts as null or -1.
class VozadReceiver : public LiveReceiver {
 public:
  VozadReceiver();
  ~VozadReceiver() override;
  int lock_channel(int frequency, int bandwidth, int sub_channel) override;
  int consume_data(FFAVDemuxer* demuxer) override;
  int statistics(int kind) override;
  int reset_pid_filter() override;
  int add_pid_filter(int pid) override;

 protected:
  int init() override;

 private:
  static constexpr int kSlots = 16;
  static constexpr int kFree = -1;

  jobject java_receiver_ = nullptr;  // a global reference
  int pids_[kSlots];                 // one can be removed only together with all others
};
