#pragma once

#include <string>

namespace autotestd {

std::string autotestVersion();
std::string autotestBanner();  // the system's release and when the daemon was built

// Both, as the log and the PC get them.
std::string versionLine();

}  // namespace autotestd
