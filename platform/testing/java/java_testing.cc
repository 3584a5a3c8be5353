#include <GLES2/gl2.h>
#include <jni.h>

#include "platform/log_lines.h"
#include "platform/testing/gl/gl_context.h"

extern "C" {

JNIEXPORT jobjectArray JNICALL Java_platform_testing_HandsetLog_takeLines(JNIEnv* env, jclass) {
  const std::vector<platform::LogLine> lines = platform::TakeLogLines();
  const jobjectArray result = env->NewObjectArray(lines.size(), env->FindClass("java/lang/String"), nullptr);
  for (size_t i = 0; i < lines.size(); ++i) {
    const std::string line = std::to_string(lines[i].priority) + "/" + lines[i].tag + ": " + lines[i].text;
    const jstring text = env->NewStringUTF(line.c_str());
    env->SetObjectArrayElement(result, i, text);
    env->DeleteLocalRef(text);
  }
  return result;
}

JNIEXPORT jlong JNICALL Java_platform_testing_GlContext_create(JNIEnv*, jclass, jint version, jint width, jint height) {
  return reinterpret_cast<intptr_t>(new platform::GlContext(version, width, height));
}

JNIEXPORT void JNICALL Java_platform_testing_GlContext_destroy(JNIEnv*, jclass, jlong handle) {
  delete reinterpret_cast<platform::GlContext*>(static_cast<intptr_t>(handle));
}

JNIEXPORT jbyteArray JNICALL Java_platform_testing_GlContext_readPixels(JNIEnv* env, jobject, jint x, jint y,
                                                                        jint width, jint height) {
  std::vector<jbyte> pixels(4 * width * height);
  glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  const jbyteArray result = env->NewByteArray(pixels.size());
  env->SetByteArrayRegion(result, 0, pixels.size(), pixels.data());
  return result;
}

}  // extern "C"
