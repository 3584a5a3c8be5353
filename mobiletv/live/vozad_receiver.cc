#include "mobiletv/live/vozad_receiver.h"

#include <algorithm>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/base/jni_cache.h"
#include "mobiletv/demux/demuxer.h"

namespace {

// The bytes of a Java array, which it lets go of in the end.
class JavaBytes {
 public:
  explicit JavaBytes(jbyteArray array)
      : array_(array),
        size_(android_env->GetArrayLength(array)),
        bytes_(android_env->GetByteArrayElements(array, nullptr)) {
    if (!bytes_) jni_failed();  // out of memory
  }
  ~JavaBytes() {
    if (bytes_) android_env->ReleaseByteArrayElements(array_, bytes_, JNI_ABORT);
    android_env->DeleteLocalRef(array_);
  }
  JavaBytes(const JavaBytes&) = delete;
  JavaBytes& operator=(const JavaBytes&) = delete;

  const uint8_t* data() const { return reinterpret_cast<const uint8_t*>(bytes_); }
  int size() const { return bytes_ ? size_ : 0; }

 private:
  jbyteArray array_;
  jsize size_;
  jbyte* bytes_;
};

}  // namespace

VozadReceiver::VozadReceiver() { std::fill_n(pids_, kSlots, kFree); }

int VozadReceiver::init() {
  if (!android_env) return -1;
  const jclass type = android_env->FindClass("talvane/quillon/VozadReceiver");
  if (jni_failed() || !type) return -1;
  const jmethodID build = jni_find_cache(type, "build", "()Ltalvane/quillon/VozadReceiver;", JNI_STATIC_METHOD)->method;
  java_receiver_ = jni_keep(android_env->CallStaticObjectMethod(type, build));
  android_env->DeleteLocalRef(type);
  return java_receiver_ ? 0 : -1;
}

VozadReceiver::~VozadReceiver() {
  if (!java_receiver_ || !android_env) return;  // no way into Java: the process ends
  jni_call_int(java_receiver_, "close", "()I");
  android_env->DeleteGlobalRef(java_receiver_);
}

int VozadReceiver::lock_channel(int wanted_frequency, int wanted_bandwidth, int wanted_sub_channel) {
  if (wanted_sub_channel != 0) return -1;
  return jni_call_int(java_receiver_, "lock_channel", "(II)I", jint{wanted_frequency}, jint{wanted_bandwidth});
}

int VozadReceiver::consume_data(FFAVDemuxer* demuxer) {
  struct Unlock {
    ~Unlock() { jni_call_int(receiver->java_receiver_, "unlock", "()I"); }
    VozadReceiver* receiver;
  };
  const jmethodID lock = jni_find_cache(java_receiver_, "lock", "()[B", JNI_METHOD)->method;
  for (;;) {
    const auto array = static_cast<jbyteArray>(android_env->CallObjectMethod(java_receiver_, lock));
    if (jni_failed() || !array) return 0;
    const Unlock unlock = {this};
    const JavaBytes bytes(array);
    if (demuxer) demuxer->handle_live_data(bytes.data(), bytes.size(), 0);
  }
}

int VozadReceiver::statistics(int kind) { return jni_call_int(java_receiver_, "statistics", "(I)I", jint{kind}); }

int VozadReceiver::reset_pid_filter() {
  std::fill_n(pids_, kSlots, kFree);
  return jni_call_int(java_receiver_, "reset_pid_filter", "()I");
}

int VozadReceiver::add_pid_filter(int pid) {
  const int slot = std::find(pids_, pids_ + kSlots, kFree) - pids_;
  if (slot == kSlots) {
    debug_log << "pid table is full\r\n";
    return -1;
  }
  pids_[slot] = pid;
  return jni_call_int(java_receiver_, "add_pid_filter", "(II)I", jint{slot}, jint{pid});
}
