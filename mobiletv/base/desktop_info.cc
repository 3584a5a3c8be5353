#include "mobiletv/base/desktop_info.h"

#include "mobiletv/base/startup.h"

DesktopInfo desktop BUILT_AT(STARTUP_DESKTOP);

DesktopInfo::DesktopInfo() : application_path(u"/sdcard/foo"_s), data_directory(u"/sdcard"_s) {}
