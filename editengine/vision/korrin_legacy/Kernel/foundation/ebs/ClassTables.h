#pragma once

#include <span>

#include "foundation/ebs/Registry.h"

// The class tables hold every class of the kernel, whether its code is linked or not.
struct ebs_ClassTable {
  const char* prefix;  // of the class names, as in vde_Detector
  ebs_LibType libType;
  std::span<ebs_ClassId> classes;
};

std::span<const ebs_ClassTable> ebs_eClassTables();
std::span<const ebs_ClassTable> ebs_vClassTables();

// The table of a library, by a text that begins with its prefix.
const ebs_ClassTable& ebs_classTable(const char* prefixA);
