#include "mobiletv/shell/java_renderer.h"

#include "mobiletv/base/jni_cache.h"

namespace {

// An object of the application class EGLRenderer:
//
//   int mEGL2            not 0: an OpenGL ES 2.0 context          int flip_egl()   shows what was drawn; 0 or an error
//   int mWidth, mHeight  of the surface, changed by Java          int close()
//
// An exception counts as an error.
class JavaRenderer : public EGLRenderer {
 public:
  explicit JavaRenderer(jobject renderer) : renderer_(renderer) {}
  ~JavaRenderer() override {
    call_int("close");
    android_env->DeleteGlobalRef(renderer_);
  }
  bool is_es2() override { return field("mEGL2") != 0; }
  int width() override { return field("mWidth"); }
  int height() override { return field("mHeight"); }
  int flip_egl() override { return call_int("flip_egl"); }

 private:
  int field(const char* name) {
    return android_env->GetIntField(renderer_, jni_find_cache(renderer_, name, "I", JNI_FIELD)->field);
  }
  int call_int(const char* method) {
    const int result =
        android_env->CallIntMethod(renderer_, jni_find_cache(renderer_, method, "()I", JNI_METHOD)->method);
    return jni_failed() ? -1 : result;
  }

  jobject renderer_;  // a global reference
};

}  // namespace

ObjectPtr<EGLRenderer> build_java_renderer() {
  if (!android_cls) return nullptr;
  const jmethodID build =
      jni_find_cache(android_cls, "buildRenderer", "()Ltalvane/quillon/EGLRenderer;", JNI_STATIC_METHOD)->method;
  const jobject renderer = android_env->CallStaticObjectMethod(android_cls, build);
  if (jni_failed() || !renderer) return nullptr;
  const jobject kept = android_env->NewGlobalRef(renderer);
  android_env->DeleteLocalRef(renderer);
  return ObjectPtr<EGLRenderer>(new JavaRenderer(kept));
}
