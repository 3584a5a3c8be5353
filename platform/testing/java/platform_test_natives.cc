#include <GLES2/gl2.h>
#include <android/asset_manager.h>
#include <android/asset_manager_jni.h>

#include <string>

extern "C" {

JNIEXPORT jstring JNICALL Java_PlatformTest_readAsset(JNIEnv* env, jclass, jobject assets, jstring name) {
  const char* text = env->GetStringUTFChars(name, nullptr);
  AAsset* asset = AAssetManager_open(AAssetManager_fromJava(env, assets), text, AASSET_MODE_BUFFER);
  env->ReleaseStringUTFChars(name, text);
  if (!asset) return env->NewStringUTF("missing");
  std::string result = "unreadable";
  if (const void* buffer = AAsset_getBuffer(asset)) {
    const off_t length = AAsset_getLength(asset);
    result = std::to_string(length) + " " + std::string(static_cast<const char*>(buffer), length);
  }
  AAsset_close(asset);
  return env->NewStringUTF(result.c_str());
}

JNIEXPORT jint JNICALL Java_PlatformTest_drawnColor(JNIEnv*, jclass, jint color) {
  const auto part = [color](int shift) { return (color >> shift & 255) / 255.0f; };
  glClearColor(part(24), part(16), part(8), part(0));
  glClear(GL_COLOR_BUFFER_BIT);
  uint8_t pixel[4];
  glReadPixels(3, 3, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
  return pixel[0] << 24 | pixel[1] << 16 | pixel[2] << 8 | pixel[3];
}

}  // extern "C"
