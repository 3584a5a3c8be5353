#pragma once

#include <string>

// The handset's hardware addresses, which the radios' own software reads from a working copy. They come from the
// factory's copy, and while that has none, from chance (locally administered). As text "02:00:00:12:ab:cd", lower case.
namespace factorymenu {

// Each makes sure that the working copy is there.
std::string generate_bt_mac();
std::string generate_wifi_mac();

}  // namespace factorymenu
