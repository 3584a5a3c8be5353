#include "engineering/autotestd/version.h"

#include <cutils/properties.h>

namespace autotestd {

std::string autotestVersion() { return "v0.3.1"; }

std::string autotestBanner() {
  char release[PROPERTY_VALUE_MAX];
  if (property_get("ro.build.version.release", release, "") == 0)
    return "AutoTest for android 2.3, " __DATE__ " " __TIME__;
  return std::string("AutoTest for android ") + release + ", " __DATE__ " " __TIME__;
}

std::string versionLine() { return "Autotest Version: " + autotestBanner() + " " + autotestVersion(); }

}  // namespace autotestd
