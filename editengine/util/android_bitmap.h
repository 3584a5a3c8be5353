#pragma once

#include <jni.h>

#include "util/buffer.h"

namespace lumora_editing_mobile_jni_util {

// The pixels of an android.graphics.Bitmap, seen in place. They are locked, and the bitmap is kept alive, as long as
// this lives: within one call from Java, on its thread. Takes ARGB_8888 (four channels) and ALPHA_8 (one) without gaps
// between the rows; any other bitmap is reported to the log and gives a view whose `host` is null.
class PixelBytesAndroidBitmap {
 public:
  PixelBytesAndroidBitmap(JNIEnv* env, jobject bitmap);
  ~PixelBytesAndroidBitmap();
  PixelBytesAndroidBitmap(const PixelBytesAndroidBitmap&) = delete;
  PixelBytesAndroidBitmap& operator=(const PixelBytesAndroidBitmap&) = delete;

  const buffer_t* buffer() const { return &view_; }

 private:
  JNIEnv* const env_;
  jobject bitmap_ = nullptr;  // a global reference, null when the bitmap was refused
  buffer_t view_;
};

// A new android.graphics.Bitmap with the size and the first four channels of an 8-bit image, as red, green, blue and
// alpha; opaque when the image has three. Returns a local reference, or null with a line in the log and no Java
// exception left.
jobject NewJavaBitmapFromBuffer(JNIEnv* env, const buffer_t* image);

}  // namespace lumora_editing_mobile_jni_util
