// The natives of the application's classes talvane.quillon.EGLActivity, which lends the player a thread and a screen
// and passes on what the user does, and talvane.quillon.Util.

#include <jni.h>
#include <unistd.h>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/base/jni_cache.h"
#include "mobiletv/output/window.h"
#include "mobiletv/shell/build_time.h"
#include "mobiletv/shell/gui.h"
#include "mobiletv/shell/java_renderer.h"
#include "mobiletv/shell/jni_values.h"
#include "mobiletv/shell/main_frame.h"

namespace {

// The event for an action of Java's; 0 for one that means nothing to the player.
int event_code(int action) {
  switch (action) {
    case 0:
      return EVENT_PRESS;
    case 1:
      return EVENT_RELEASE;
    case 2:
      return EVENT_MOVE;
    case 5:
      return EVENT_POINTER_10;
    case 6:
      return EVENT_SURFACE_CHANGED;
    case 7:
      return EVENT_DISPATCH;
    default:
      return 0;
  }
}

}  // namespace

// Runs the player on the calling thread and ends the process with it.
extern "C" JNIEXPORT void JNICALL Java_talvane_quillon_EGLActivity_nativeInit(JNIEnv* env, jclass activity) {
  {
    const std::lock_guard lock(gui.interface_lock);
    android_env = env;
    android_cls = static_cast<jclass>(env->NewGlobalRef(activity));
  }
  app_quiting = false;
  build_renderer = build_java_renderer;
  debug_log << "build time: " << build_time_str() << "\r\n";
  _exit(Main());  // without exit handlers: Java's threads are still at work
}

// An event that finds no room is dropped.
extern "C" JNIEXPORT void JNICALL Java_talvane_quillon_EGLActivity_nativeEvent(JNIEnv* env, jobject, jint action,
                                                                               jint x, jint y, jint argument,
                                                                               jobject object) {
  WindowEvent event = {event_code(action), 0, x, y, 0, 0, argument, nullptr};
  if (event.code == 0) return;
  if (event.code == EVENT_DISPATCH) {
    if (!object) return;
    event.object = env->NewGlobalRef(object);
  }
  const bool must_arrive = event.code == EVENT_SURFACE_CHANGED;  // however often one taps
  if (!ui_events.post(event, must_arrive) && event.object) env->DeleteGlobalRef(event.object);
}

// Gives the loop three seconds to end, which ends the process.
extern "C" JNIEXPORT void JNICALL Java_talvane_quillon_EGLActivity_nativeQuit(JNIEnv*, jobject) {
  app_quiting = true;
  const WindowEvent quit = {EVENT_QUIT, 0, 0, 0, 0, 0, 0, nullptr};
  while (gui.running() && !ui_events.post(quit)) usleep(10000);
  if (gui.running()) sleep(3);
}

extern "C" JNIEXPORT void JNICALL Java_talvane_quillon_Util_log(JNIEnv* env, jobject, jstring text) {
  pool_guarded([&] { debug_log << str_from_java(env, text) << "\r\n"; });
}
