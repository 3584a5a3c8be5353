#pragma once

#include "mobiletv/base/object.h"

// The application's object that owns the OpenGL ES context and its surface. The context is current on the player's loop
// thread, the only one that calls this. Destroying it closes the surface.
class EGLRenderer : public Object {
 public:
  virtual bool is_es2() = 0;  // an OpenGL ES 2.0 context; else 1.x
  virtual int width() = 0;    // of the surface, as it is now
  virtual int height() = 0;
  virtual int flip_egl() = 0;  // shows what has been drawn; 0 or an error
};

// Asks the application for a renderer; null when it has none. Set by whoever talks to the application.
extern ObjectPtr<EGLRenderer> (*build_renderer)();
