#include "mobiletv/base/desktop_info.h"

#include "mobiletv/base/files.h"
#include "mobiletv/base/startup.h"

DesktopInfo desktop BUILT_AT(STARTUP_DESKTOP);

DesktopInfo::DesktopInfo() : data_directory(environment_variable("MOBILETV_FOLDER")) {
  if (data_directory.empty()) data_directory = u"/sdcard"_s;
  application_path = data_directory + u"/foo"_s;
}
