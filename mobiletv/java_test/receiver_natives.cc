#include <jni.h>

#include "mobiletv/base/jni_cache.h"
#include "mobiletv/demux/demuxer.h"
#include "mobiletv/live/live_receiver.h"

namespace {

struct Collector : FFAVDemuxer {
  int handle_live_data(const uint8_t* data, int size, int) override {
    av_append_pkt(collected, data, size);
    return 0;
  }

  PacketPtr collected = packet_new(0);
};

}  // namespace

extern "C" JNIEXPORT jbyteArray JNICALL Java_VozadReceiverTest_receive(JNIEnv* env, jclass, jint frequency, jint size) {
  android_env = env;
  const ObjectPtr<LiveReceiver> receiver = build_live_receiver(DVB_MODE_ISDB_T);
  if (!receiver || receiver->lock_channel(frequency, 0, 0) != 0) return nullptr;
  receiver->reset_pid_filter();
  for (int pid = 0; pid < 17; ++pid) {
    if ((receiver->add_pid_filter(pid) == 0) != (pid < 16)) return nullptr;
    receiver->remove_pid_filter(pid);
  }
  const ObjectPtr<Collector> collector(new Collector);
  while (collector->collected->size < size) receiver->consume_data(collector.get());
  const jbyteArray received = env->NewByteArray(size);
  env->SetByteArrayRegion(received, 0, size, reinterpret_cast<const jbyte*>(collector->collected->data()));
  return received;
}
