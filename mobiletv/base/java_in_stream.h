#pragma once

#include <jni.h>

#include "mobiletv/base/byte_in_stream.h"

// Reads through an object of the application class InputStreamWrapper. Takes over the global reference.
class JavaInStream : public ByteInStream {
 public:
  explicit JavaInStream(jobject wrapper) : wrapper_(wrapper) {}
  ~JavaInStream() override;

 protected:
  int read_packet() override;
  int64_t read_seek(int64_t position) override;

 private:
  jobject wrapper_;
  uint8_t buffer_[32768];
};
