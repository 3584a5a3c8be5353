#include <jni.h>

#include <algorithm>
#include <vector>

#include "mobiletv/base/jni_cache.h"
#include "mobiletv/loudspeaker/sound_buffer.h"

namespace {

void enter(JNIEnv* env, jclass test) {
  android_env = env;
  if (!android_cls) android_cls = static_cast<jclass>(env->NewGlobalRef(test));
}

}  // namespace

extern "C" {

JNIEXPORT void JNICALL Java_SoundPortTest_play(JNIEnv* env, jclass test, jbyteArray sound, jint channels, jint rate,
                                               jint delay) {
  enter(env, test);
  std::vector<jbyte> bytes(env->GetArrayLength(sound));
  env->GetByteArrayRegion(sound, 0, bytes.size(), bytes.data());
  const ObjectPtr<SoundBuffer> buffer = SoundBuffer::create(channels, rate);
  buffer->set_fill(delay);
  for (size_t queued = 0; queued < bytes.size() || buffer->ring.fill() > 0; buffer->poll()) {
    while (queued < bytes.size() && !buffer->is_full()) {
      queued += buffer->ring.put_bytes(bytes.data() + queued, std::min<int>(4608, bytes.size() - queued));
    }
  }
}

JNIEXPORT void JNICALL Java_SoundPortTest_poll(JNIEnv* env, jclass test, jint times) {
  enter(env, test);
  const ObjectPtr<SoundBuffer> buffer = SoundBuffer::create(1, 8000);
  for (int i = 0; i < times; ++i) buffer->poll();
}

}  // extern "C"
