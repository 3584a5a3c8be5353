#include "util/android_bitmap.h"
#include "util/pixel_bytes.h"

using lumora_editing_mobile_jni_util::NewJavaBitmapFromBuffer;
using lumora_editing_mobile_jni_util::PixelBytesAndroidBitmap;

namespace {

PixelBytesAndroidBitmap* FromHandle(jlong handle) {
  return reinterpret_cast<PixelBytesAndroidBitmap*>(static_cast<intptr_t>(handle));
}

}  // namespace

extern "C" {

JNIEXPORT jlong JNICALL Java_BitmapTest_wrap(JNIEnv* env, jclass, jobject bitmap) {
  auto view = std::make_unique<PixelBytesAndroidBitmap>(env, bitmap);
  return view->buffer()->host ? reinterpret_cast<intptr_t>(view.release()) : 0;
}

JNIEXPORT void JNICALL Java_BitmapTest_unwrap(JNIEnv*, jclass, jlong view) { delete FromHandle(view); }

JNIEXPORT jobject JNICALL Java_BitmapTest_copy(JNIEnv* env, jclass, jlong view) {
  PixelBytes image;
  return image.InitFromBuffer(*FromHandle(view)->buffer()) ? NewJavaBitmapFromBuffer(env, image.buffer()) : nullptr;
}

JNIEXPORT jobject JNICALL Java_BitmapTest_makeBitmap(JNIEnv* env, jclass, jint width, jint channels, jint sample_bytes,
                                                     jint min) {
  PixelBytes image;
  image.InitFromDimensions(3, 2, channels, sample_bytes, 32);
  for (int c = 0; c < channels && sample_bytes == 1; ++c) {
    for (int y = 0; y < 2; ++y) {
      for (int x = 0; x < 3; ++x) *ElementAt<uint8_t>(*image.buffer(), x, y, c) = 16 * c + 4 * y + x;
    }
  }
  image.buffer()->extent[0] = width;
  image.buffer()->min[0] = min;
  return NewJavaBitmapFromBuffer(env, image.buffer());
}

}  // extern "C"
