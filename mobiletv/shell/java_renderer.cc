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
    jni_call_int(renderer_, "close", "()I");
    android_env->DeleteGlobalRef(renderer_);
  }
  bool is_es2() override { return field("mEGL2") != 0; }
  int width() override { return field("mWidth"); }
  int height() override { return field("mHeight"); }
  int flip_egl() override { return jni_call_int(renderer_, "flip_egl", "()I"); }

 private:
  int field(const char* name) {
    return android_env->GetIntField(renderer_, jni_find_cache(renderer_, name, "I", JNI_FIELD)->field);
  }

  jobject renderer_;  // a global reference
};

}  // namespace

ObjectPtr<EGLRenderer> build_java_renderer() {
  if (!android_cls) return nullptr;
  const jmethodID build =
      jni_find_cache(android_cls, "buildRenderer", "()Ltalvane/quillon/EGLRenderer;", JNI_STATIC_METHOD)->method;
  const jobject renderer = jni_keep(android_env->CallStaticObjectMethod(android_cls, build));
  return ObjectPtr<EGLRenderer>(renderer ? new JavaRenderer(renderer) : nullptr);
}
