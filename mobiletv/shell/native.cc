// The natives of the application's class talvane.quillon.Native: how it controls the player, from any of its threads.
// They throw nothing. A method fails with -1 when there is no player, when it gets null, when the memory runs out, or
// when it is called by what the player itself has called.

#include <jni.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

#include "mobiletv/base/av_flags.h"
#include "mobiletv/base/clock.h"
#include "mobiletv/base/jni_cache.h"
#include "mobiletv/player/file_time.h"
#include "mobiletv/shell/gui.h"
#include "mobiletv/shell/jni_values.h"
#include "mobiletv/shell/main_frame.h"
#include "mobiletv/video/viewport.h"

namespace {

constexpr int kFirstPictureTime = 5000;  // how long tuning waits for it

std::atomic<int64_t> record_start = 0;

// The result of the work with the player, which the caller has for itself meanwhile.
template <typename Work>
auto with_player(JNIEnv* env, Work work) {
  decltype(work(*gui.frame->player)) result = -1;
  const JavaCall call(env);
  if (!gui.frame || !gui.frame->player || gui.player_at_work) return result;
  const PlayerAtWork at_work;
  Player& player = *gui.frame->player;
  if (!pool_guarded([&] { result = work(player); })) player.close_source();
  return result;
}

// The same for a method that gets a text.
template <typename Work>
jint with_player(JNIEnv* env, jstring text, Work work) {
  if (!text) return -1;
  return with_player(env, [&](Player& player) -> jint { return work(player, str_from_java(env, text)); });
}

void set_int(JNIEnv* env, jobject object, const char* field, int value) {
  env->SetIntField(object, jni_find_cache(object, field, "I", JNI_FIELD)->field, value);
}

// Lists are asked for one entry after the other: 0 when it was stored, else how many there are.
template <typename List, typename Store>
jint get_entry(const List& list, jint index, jobject info, Store store) {
  if (index < 0 || index >= list.count()) return list.count();
  if (!info) return -1;
  store(list[index]);
  return 0;
}

void wait_for_picture(JNIEnv* env) {
  const int64_t end = current_time() + kFirstPictureTime;
  for (jint ready = 0; ready == 0 && current_time() < end; usleep(1000)) {
    ready = with_player(env, [](Player& player) -> jint { return player.current_video() != nullptr; });
  }
}

}  // namespace

#define NATIVE(type, name) extern "C" JNIEXPORT type JNICALL Java_talvane_quillon_Native_##name

// ---- Live television

NATIVE(jint, open_1device)(JNIEnv* env, jobject) {
  return with_player(env, [](Player& player) -> jint { return player.open_device(); });
}

NATIVE(jint, close_1device)(JNIEnv* env, jobject) {
  return with_player(env, [](Player& player) -> jint { return player.close_device(); });
}

NATIVE(jint, wait_1ready)(JNIEnv*, jobject) { return gui.wait_ready(); }

NATIVE(jint, scan_1dvb)(JNIEnv* env, jobject, jint mode, jint frequency, jint bandwidth) {
  if (app_quiting) return 0;
  return with_player(env, [=](Player& player) -> jint { return player.scan_dvb(mode, frequency, bandwidth); });
}

// Returns when the channel can be seen, or won't be for now. On the loop thread itself nothing can come meanwhile.
NATIVE(jint, tune_1dvb)
(JNIEnv* env, jobject, jint mode, jint frequency, jint bandwidth, jint sub_channel, jint channel_id) {
  const jint result = with_player(env, [=](Player& player) -> jint {
    return player.tune_dvb(mode, frequency, bandwidth, sub_channel, channel_id);
  });
  if (result == 0 && !gui.on_loop_thread()) wait_for_picture(env);
  return result;
}

NATIVE(jint, signal_1quality)(JNIEnv* env, jobject) {
  return with_player(env, [](Player& player) -> jint { return player.signal_quality(); });
}

NATIVE(jint, channel_1info)(JNIEnv* env, jobject, jint index, jshortArray name, jobject info) {
  return with_player(env, [=](Player& player) -> jint {
    return get_entry(player.scanned_channels(), index, info, [=](const DVBChannelInfo& channel) {
      jarray_from_str(env, name, channel.name);
      set_int(env, info, "channel_id", channel.channel_id);
      set_int(env, info, "ca_system_id", channel.ca_system_id);
    });
  });
}

NATIVE(jint, epg_1info)
(JNIEnv* env, jobject, jint channel_id, jint index, jobject info, jshortArray title, jshortArray text) {
  return with_player(env, [=](Player& player) -> jint {
    const Vector<EPGEvent>* const guide = player.guide(channel_id);
    if (!guide) return 0;
    return get_entry(*guide, index, info, [=](const EPGEvent& event) {
      jarray_from_str(env, title, event.name);
      jarray_from_str(env, text, event.text);
      set_int(env, info, "time", event.start);
      set_int(env, info, "duration", event.duration);
    });
  });
}

// ---- Films and network streams

NATIVE(jint, open_1file)(JNIEnv* env, jobject, jstring path) {
  return with_player(env, path, [](Player& player, Stringr name) { return player.open_file(name); });
}

NATIVE(jint, close_1file)(JNIEnv* env, jobject) {
  {
    const JavaCall call(env);
    if (gui.player_at_work) return -1;  // the loop would wait for this thread, which would wait for the loop
  }
  NativeJobClose job;
  return gui.run_job(job);
}

// Any state that isn't 0 pauses; one below 0 asks.
NATIVE(jint, play_1pause)(JNIEnv* env, jobject, jint state) {
  return with_player(env, [=](Player& player) -> jint { return state < 0 ? player.paused() : player.pause(state); });
}

// In milliseconds. -1 asks for the position, -2 for the length.
NATIVE(jlong, seek)(JNIEnv* env, jobject, jlong position) {
  return with_player(env, [=](Player& player) -> jlong {
    if (position == -1) return player.position();
    if (position == -2) return player.duration();
    return player.seek(position);
  });
}

// Doesn't wait for the player, and works without it.
NATIVE(jlong, get_1file_1time)(JNIEnv* env, jobject, jstring path) {
  jlong time = -1;
  if (path) pool_guarded([&] { time = get_file_time(str_from_java(env, path)); });
  return time;
}

// ---- What is playing, for others

// An empty path ends the recording, "/" asks whether there is one.
NATIVE(jint, record)(JNIEnv* env, jobject, jstring path) {
  return with_player(env, path, [](Player& player, Stringr name) -> jint {
    if (name.empty()) return player.stop_recording();
    if (name == u"/"_s) return player.recording();
    record_start = current_time();
    return player.start_recording(name);
  });
}

// In milliseconds. Doesn't wait for the player.
NATIVE(jint, record_1time)(JNIEnv*, jobject) { return current_time() - record_start; }

NATIVE(jint, snapshot)(JNIEnv* env, jobject, jstring path) {
  return with_player(env, path, [](Player& player, Stringr name) { return player.snapshot(name); });
}

// Stores what there is room for. Returns the whole length.
NATIVE(jint, get_1h264_1decoding_1param)(JNIEnv* env, jobject, jbyteArray out) {
  return with_player(env, [=](Player& player) -> jint {
    const Vector<uint8_t> parameters = player.get_h264_decoding_param();
    const jsize count = out ? std::min(env->GetArrayLength(out), jsize{parameters.count()}) : 0;
    if (count > 0) env->SetByteArrayRegion(out, 0, count, reinterpret_cast<const jbyte*>(parameters.begin()));
    return parameters.count();
  });
}

// ---- Settings, which stay whatever is played

// 1 fills the screen, 2 shows pictures at most in their own size, both with their proportions; else they are stretched.
NATIVE(jint, set_1display_1mode)(JNIEnv* env, jobject, jint mode) {
  const JavaCall call(env);
  const uint32_t options = mode == 1   ? AV_FLAG_KEEP_ASPECT | AV_FLAG_ENLARGE
                           : mode == 2 ? AV_FLAG_KEEP_ASPECT
                                       : AV_FLAG_ENLARGE;
  av_flags = (av_flags & ~(AV_FLAG_KEEP_ASPECT | AV_FLAG_ENLARGE)) | options;
  return 0;
}

NATIVE(jint, set_1audio_1mode)(JNIEnv* env, jobject, jint mode) {
  const JavaCall call(env);
  av_audio_out = mode;
  return 0;
}

NATIVE(void, set_1subtitle_1enable)(JNIEnv* env, jobject, jint enable) {
  const JavaCall call(env);
  av_flags = enable ? av_flags | AV_FLAG_SUBTITLES : av_flags & ~AV_FLAG_SUBTITLES;
}

// The player itself has no texts to translate.
NATIVE(void, set_1language)(JNIEnv*, jobject, jstring) {}

NATIVE(void, redraw)(JNIEnv* env, jobject, jint, jint) {
  const JavaCall call(env);
  if (gui.frame) gui.frame->redraw();
}
