#include <jni.h>

// Natives that the calling thread calls find Java's heap full.

namespace {

const JNINativeInterface_* g_java;  // the functions of the Java machine
JNINativeInterface_ g_full_heap;    // the same, but for one call that fails
int g_calls_left = 0;               // up to that one

template <auto kFunction>
struct MayFail;
template <class Result, class... Arguments, Result (JNICALL* JNINativeInterface_::*kFunction)(JNIEnv*, Arguments...)>
struct MayFail<kFunction> {
  static Result JNICALL Call(JNIEnv* env, Arguments... arguments) {
    if (--g_calls_left != 0) return (g_java->*kFunction)(env, arguments...);
    g_java->ThrowNew(env, g_java->FindClass(env, "java/lang/OutOfMemoryError"), "");
    return {};
  }
};

template <auto... kFunctions>
void LetFail() {
  ((g_full_heap.*kFunctions = MayFail<kFunctions>::Call), ...);
}

}  // namespace

// The call of this number by which natives want an object will fail. With 0 none does any more.
extern "C" JNIEXPORT jboolean JNICALL Java_NativeRendererTest_fillHeap(JNIEnv* env, jclass, jint call) {
  using Java = JNINativeInterface_;
  if (!g_java) {
    g_java = env->functions;
    g_full_heap = *g_java;
    LetFail<&Java::FindClass, &Java::NewObjectV, &Java::CallObjectMethodV, &Java::CallStaticObjectMethodV,
            &Java::NewStringUTF, &Java::NewObjectArray, &Java::NewByteArray, &Java::NewFloatArray>();
  }
  const bool has_failed = g_calls_left <= 0;
  g_calls_left = call;
  env->functions = call == 0 ? g_java : &g_full_heap;
  return has_failed;
}
