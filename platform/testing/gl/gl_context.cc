#include "platform/testing/gl/gl_context.h"

#include <EGL/eglext.h>
#include <stdlib.h>

#include <stdexcept>

namespace platform {
namespace {

// Kept until the process ends: the driver would lose memory each time.
EGLDisplay Display() {
  static const EGLDisplay display = [] {
    setenv("GALLIUM_DRIVER", "softpipe", 1);  // the same pixels in both builds
    const EGLDisplay made = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    if (!eglInitialize(made, nullptr, nullptr)) throw std::runtime_error("EGL without a screen does not start");
    return made;
  }();
  return display;
}

}  // namespace

GlContext::GlContext(int version, int width, int height) {
  const EGLDisplay display = Display();
  const EGLint interface = version == 1 ? EGL_OPENGL_ES_BIT : EGL_OPENGL_ES2_BIT;
  const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, interface, EGL_ALPHA_SIZE, 8,
                           EGL_NONE};
  const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
  const EGLint client[] = {EGL_CONTEXT_CLIENT_VERSION, version, EGL_NONE};
  EGLConfig config = nullptr;
  EGLint configs = 0;
  eglChooseConfig(display, wanted, &config, 1, &configs);
  surface_ = eglCreatePbufferSurface(display, config, size);
  context_ = eglCreateContext(display, config, EGL_NO_CONTEXT, client);
  if (!eglMakeCurrent(display, surface_, surface_, context_)) throw std::runtime_error("no OpenGL ES context");
}

GlContext::~GlContext() {
  const EGLDisplay display = Display();
  eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  eglDestroyContext(display, context_);
  eglDestroySurface(display, surface_);
}

}  // namespace platform
