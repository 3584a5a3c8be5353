#pragma once

#include <EGL/egl.h>

namespace platform {

// An offscreen OpenGL ES context, for tests: drawn in software on a surface of its own (8 bits for each of red, green,
// blue and alpha, not cleared), which glReadPixels reads. Current on the thread that makes it until it ends there; one
// for a thread at a time. Throws std::runtime_error when it cannot be made. Link GLESv1_CM or GLESv2 for the drawing.
class GlContext {
 public:
  // The version of OpenGL ES is 1 or 2.
  GlContext(int version, int width, int height);
  ~GlContext();
  GlContext(const GlContext&) = delete;
  GlContext& operator=(const GlContext&) = delete;

 private:
  EGLSurface surface_;
  EGLContext context_;
};

}  // namespace platform
