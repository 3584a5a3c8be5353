#pragma once

#include <cmath>
#include <span>

#include "foundation/ebs/String.h"
#include "mathematics/ets/Rects.h"

// The commands by which applications steer detector and tracker modules. Most hand floats on to a setting of the
// detector or tracker, the Finder:
//
//   using Command = vde_Command<vde_Tracker>;
//   const Command commands[] = {{"set quality", Command::value<&vde_Tracker::setQuality>, allowQualityChangeE}};
//   if (const auto run = Command::find(nameA, commands)) run(tracker, valuesA);
template <class Finder>
struct vde_Command {
  using Run = void (*)(Finder& finderA, const float* valuesA);

  // Null when the command is not among them or not allowed.
  static Run find(const ebs_String& nameA, std::span<const vde_Command> commandsA) {
    for (const vde_Command& command : commandsA) {
      if (nameA == command.name) return command.isAllowed ? command.run : nullptr;
    }
    return nullptr;
  }

  template <auto kSetter>
  static void value(Finder& finderA, const float* valuesA) {
    (finderA.*kSetter)(valuesA[0]);
  }
  // Two limits; the second is at least the first.
  template <auto kSetter>
  static void limits(Finder& finderA, const float* valuesA) {
    (finderA.*kSetter)(valuesA[0], std::max(valuesA[0], valuesA[1]));
  }
  // The same for settings that take a start and an extent.
  template <auto kSetter>
  static void angles(Finder& finderA, const float* valuesA) {
    (finderA.*kSetter)(valuesA[0], std::max(valuesA[0], valuesA[1]) - valuesA[0]);
  }
  // From -a to a.
  template <auto kSetter>
  static void bothSides(Finder& finderA, const float* valuesA) {
    (finderA.*kSetter)(-valuesA[0], std::abs(valuesA[0]) + valuesA[0]);
  }

  const char* name;
  Run run;
  bool isAllowed;
};

// The argument of "set region", four int32. Throws when it is no rectangle.
inline ets_IntRect vde_commandRegion(const void* argPtrA, const char* signatureA) {
  const int32* const corner = static_cast<const int32*>(argPtrA);
  if (corner[0] > corner[2] || corner[1] > corner[3]) {
    throw ert_Error("%s:\nInvalid scan region: xMin = %i, yMin = %i, xMax = %i, yMax = %i", signatureA, corner[0],
                    corner[1], corner[2], corner[3]);
  }
  return {corner[0], corner[1], corner[2], corner[3]};
}
