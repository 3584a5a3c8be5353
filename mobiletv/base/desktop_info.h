#pragma once

#include "mobiletv/base/strings.h"

// Where the player lives on the handset: in the folder /sdcard, or in the one that the environment variable
// MOBILETV_FOLDER names.
struct DesktopInfo {
  DesktopInfo();

  String data_directory;    // the folder
  String application_path;  // "foo" in it; other files are named after it
  StringList arguments[3];  // of the start; empty on the handset
};

extern DesktopInfo desktop;
