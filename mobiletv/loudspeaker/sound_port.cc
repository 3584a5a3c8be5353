#include "mobiletv/base/jni_cache.h"
#include "mobiletv/loudspeaker/sound_buffer.h"

namespace {

// The handset's sound device, an object of the application class AudioPortAndroid. Its buffers are Java arrays:
//
//   byte[] out_lock()      the next free buffer, or null       int out_unlock()   takes it back; 0: there may be more
//   byte[] in_lock()       the next recorded one, or null      int in_unlock()
//   int close()
//
// The player's loop never returns to Java, so every reference is deleted here. An exception counts as null or -1.
class AndroidSoundPort : public SoundPort {
 public:
  ~AndroidSoundPort() override {
    if (!java_port_) return;
    jni_call_int(java_port_, "close", "()I");
    android_env->DeleteGlobalRef(java_port_);
  }

  int init(int channels, int sample_rate, int period_bytes, int sample_bytes) {
    const jmethodID build =
        jni_find_cache(android_cls, "buildAudioPort", "(IIII)Ltalvane/quillon/AudioPortAndroid;", JNI_STATIC_METHOD)
            ->method;
    java_port_ = jni_keep(android_env->CallStaticObjectMethod(android_cls, build, jint{channels}, jint{sample_rate},
                                                              jint{period_bytes}, jint{sample_bytes}));
    return java_port_ ? 0 : -1;
  }

  int lock_out() override { return lock("out_lock"); }
  int unlock_out() override { return unlock("out_unlock"); }
  int lock_in() override { return lock("in_lock"); }
  int unlock_in() override { return unlock("in_unlock"); }

 private:
  int lock(const char* method) {
    const jmethodID id = jni_find_cache(java_port_, method, "()[B", JNI_METHOD)->method;
    locked_array_ = static_cast<jbyteArray>(android_env->CallObjectMethod(java_port_, id));
    if (jni_failed() || !locked_array_) return -1;
    const jsize length = android_env->GetArrayLength(locked_array_);
    if (length > 0) buffer = reinterpret_cast<uint8_t*>(android_env->GetByteArrayElements(locked_array_, nullptr));
    if (buffer) return length;
    jni_failed();  // out of memory
    android_env->DeleteLocalRef(locked_array_);
    return -1;
  }

  int unlock(const char* method) {
    android_env->ReleaseByteArrayElements(locked_array_, reinterpret_cast<jbyte*>(buffer), 0);
    android_env->DeleteLocalRef(locked_array_);
    buffer = nullptr;
    return jni_call_int(java_port_, method, "()I");
  }

  jobject java_port_ = nullptr;        // a global reference
  jbyteArray locked_array_ = nullptr;  // a local one, between lock and unlock
};

class SilentSoundPort : public SoundPort {
 public:
  int init(int, int, int, int) { return 0; }
};

constexpr ObjBuilder<SoundPort, int, int, int, int> builders[] = {
    row<AndroidSoundPort, &AndroidSoundPort::init>("AndroidSoundPort"),
    row<SilentSoundPort, &SilentSoundPort::init>("SoundPort")};

}  // namespace

ObjectPtr<SoundPort> sound_port_new(int channels, int sample_rate, int period_bytes, int sample_bytes) {
  return object_new(builders, 2, channels, sample_rate, period_bytes, sample_bytes);
}
