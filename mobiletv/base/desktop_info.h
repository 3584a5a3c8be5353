#pragma once

#include "mobiletv/base/strings.h"

// Where the player lives on the handset.
struct DesktopInfo {
  DesktopInfo();

  String application_path;  // "/sdcard/foo"; other files are named after it
  String data_directory;    // what lies before its last "/"
  StringList arguments[3];  // of the start; empty on the handset
};

extern DesktopInfo desktop;
