/*
 * Connects Java bitmaps with `buffer_t`. The class checks a bitmap's format, locks its pixels and
 * describes them in place, then unlocks them in its destructor. The other direction creates a
 * bitmap through JNI, views it with that same class and copies the image in. Failures on the way
 * end as a null result, with the Java exception cleared.
 */
#include "util/android_bitmap.h"

#include <android/bitmap.h>

#include "base/log_message.h"

namespace lumora_editing_mobile_jni_util {
namespace {

jobject CreateBitmap(JNIEnv* env, int width, int height) {
  const jclass config_class = env->FindClass("android/graphics/Bitmap$Config");
  const jclass bitmap_class = config_class ? env->FindClass("android/graphics/Bitmap") : nullptr;
  // A failed FindClass leaves an exception pending, with which no further lookup may be made.
  if (!bitmap_class) return nullptr;
  const jfieldID argb = env->GetStaticFieldID(config_class, "ARGB_8888", "Landroid/graphics/Bitmap$Config;");
  const jmethodID create = env->GetStaticMethodID(bitmap_class, "createBitmap",
                                                  "(IILandroid/graphics/Bitmap$Config;)Landroid/graphics/Bitmap;");
  return env->CallStaticObjectMethod(bitmap_class, create, width, height,
                                     env->GetStaticObjectField(config_class, argb));
}

bool FillBitmap(JNIEnv* env, jobject bitmap, const buffer_t& image) {
  const PixelBytesAndroidBitmap pixels(env, bitmap);
  // A copy of the descriptor, since `buffer` gives a const one; it still points at the bitmap's
  // memory. For a refused bitmap `host` is null and the copy fails. The pixels are unlocked on
  // return.
  buffer_t view = *pixels.buffer();
  return CopyToRgba(image, &view);
}

}  // namespace

PixelBytesAndroidBitmap::PixelBytesAndroidBitmap(JNIEnv* env, jobject bitmap) : env_(env) {
  AndroidBitmapInfo info;
  if (AndroidBitmap_getInfo(env, bitmap, &info) != 0) {
    LOG(ERROR) << "AndroidBitmap_getInfo failed.";
    return;
  }
  if (info.format != ANDROID_BITMAP_FORMAT_RGBA_8888 && info.format != ANDROID_BITMAP_FORMAT_A_8) {
    LOG(ERROR) << "Unsupported image format.";
    return;
  }
  const int channels = info.format == ANDROID_BITMAP_FORMAT_RGBA_8888 ? 4 : 1;
  // An ALPHA_8 bitmap 5 pixels wide with a stride of 8 bytes is refused. The product is taken in
  // 64 bits, so a large width can't wrap around.
  if (info.stride != uint64_t{info.width} * channels) {
    LOG(ERROR) << "Unsupported image layout.";
    return;
  }
  bitmap_ = env->NewGlobalRef(bitmap);
  void* pixels = nullptr;
  if (AndroidBitmap_lockPixels(env, bitmap_, &pixels) != 0) {
    LOG(ERROR) << "AndroidBitmap_lockPixels failed.";
    env->DeleteGlobalRef(bitmap_);
    // Tells the destructor that there is nothing to unlock or release.
    bitmap_ = nullptr;
    return;
  }
  const int width = info.width, height = info.height;
  // Channels are innermost: an RGBA bitmap 5 pixels wide gets the strides 4 for x, 20 for y and 1
  // for channels.
  view_ = MakeBuffer(static_cast<uint8_t*>(pixels), {width, height, channels}, {2, 0, 1});
}

PixelBytesAndroidBitmap::~PixelBytesAndroidBitmap() {
  if (!bitmap_) return;
  AndroidBitmap_unlockPixels(env_, bitmap_);
  env_->DeleteGlobalRef(bitmap_);
}

jobject NewJavaBitmapFromBuffer(JNIEnv* env, const buffer_t* image) {
  jobject bitmap = nullptr;
  // The frame collects the local references made on the way, such as classes and the
  // configuration, and frees them together.
  if (env->PushLocalFrame(8) == 0) {
    bitmap = CreateBitmap(env, image->extent[0], image->extent[1]);
    // The exception is checked first, because the bitmap calls must not run while one is pending.
    if (env->ExceptionCheck() || !FillBitmap(env, bitmap, *image)) bitmap = nullptr;
    // Carries the bitmap out of the frame as a new local reference; the old one dies with the
    // frame.
    bitmap = env->PopLocalFrame(bitmap);
  }
  env->ExceptionClear();
  if (!bitmap) LOG(ERROR) << "Cannot make a Java bitmap of the image.";
  return bitmap;
}

}  // namespace lumora_editing_mobile_jni_util
