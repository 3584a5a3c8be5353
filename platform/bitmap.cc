#include <android/bitmap.h>

#include <mutex>

// The pixels and their description belong to the Java object (platform/java/android/graphics/Bitmap.java).

namespace {

jfieldID Field(JNIEnv* env, jobject bitmap, const char* name, const char* type) {
  const jclass bitmap_class = env->GetObjectClass(bitmap);
  const jfieldID field = env->GetFieldID(bitmap_class, name, type);
  env->DeleteLocalRef(bitmap_class);
  return field;
}

int Number(JNIEnv* env, jobject bitmap, const char* name) {
  return env->GetIntField(bitmap, Field(env, bitmap, name, "I"));
}

void CountLocks(JNIEnv* env, jobject bitmap, int difference) {
  static std::mutex mutex;
  std::lock_guard<std::mutex> lock(mutex);
  const jfieldID locks = Field(env, bitmap, "locks", "I");
  env->SetIntField(bitmap, locks, env->GetIntField(bitmap, locks) + difference);
}

}  // namespace

int AndroidBitmap_getInfo(JNIEnv* env, jobject bitmap, AndroidBitmapInfo* info) {
  if (!bitmap) return ANDROID_BITMAP_RESULT_BAD_PARAMETER;
  info->width = Number(env, bitmap, "width");
  info->height = Number(env, bitmap, "height");
  info->stride = Number(env, bitmap, "rowBytes");
  info->format = Number(env, bitmap, "format");
  info->flags = 0;
  return ANDROID_BITMAP_RESULT_SUCCESS;
}

int AndroidBitmap_lockPixels(JNIEnv* env, jobject bitmap, void** pixels) {
  if (!bitmap) return ANDROID_BITMAP_RESULT_BAD_PARAMETER;
  const jobject buffer = env->GetObjectField(bitmap, Field(env, bitmap, "pixels", "Ljava/nio/ByteBuffer;"));
  if (!buffer) return ANDROID_BITMAP_RESULT_ALLOCATION_FAILED;
  *pixels = env->GetDirectBufferAddress(buffer);
  env->DeleteLocalRef(buffer);
  CountLocks(env, bitmap, 1);
  return ANDROID_BITMAP_RESULT_SUCCESS;
}

int AndroidBitmap_unlockPixels(JNIEnv* env, jobject bitmap) {
  if (!bitmap) return ANDROID_BITMAP_RESULT_BAD_PARAMETER;
  CountLocks(env, bitmap, -1);
  return ANDROID_BITMAP_RESULT_SUCCESS;
}
