#pragma once

#include <optional>
#include <string>
#include <vector>

namespace factorymenu {

// What the production line has written about the handset on its way, in the partition for miscellaneous data:
//     0  "90PS" or "50PS"
//     4  two serial numbers of 24 characters
//    56  the names of at most 15 stations, 10 characters each; an empty one ends the list
//   252  16 bits, the lowest first: the stations that were left out
//   254  16 bits: the stations that it failed
// Texts shorter than their place end with a zero byte.
struct PhaseCheck {
  struct Station {
    std::string name;
    bool tested, passed;
  };
  std::string serial_numbers[2];  // empty for one that begins with neither a letter nor a digit
  std::vector<Station> stations;  // none when the first one's name begins so
};

// Nothing when the partition cannot be read or holds no such record.
std::optional<PhaseCheck> read_phase_check();

}  // namespace factorymenu
