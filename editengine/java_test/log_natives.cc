#include <jni.h>

#include "base/log_message.h"

extern "C" {

JNIEXPORT void JNICALL Java_LogMessageTest_log(JNIEnv* env, jclass, jstring text) {
  const char* characters = env->GetStringUTFChars(text, nullptr);
  LOG(ERROR) << characters;
  env->ReleaseStringUTFChars(text, characters);
}

JNIEXPORT void JNICALL Java_LogMessageTest_failCheck(JNIEnv*, jclass) { CHECK(1 + 1 == 3) << "in a native"; }

}  // extern "C"
