#pragma once

#include "mobiletv/output/egl_renderer.h"

// The renderer that the application's class `android_cls` builds, or null.
ObjectPtr<EGLRenderer> build_java_renderer();
