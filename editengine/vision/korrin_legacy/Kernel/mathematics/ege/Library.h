#pragma once

#include "foundation/ebs/Library.h"

// Library Geometry: sets of points, their alignment, and warps.
ebs_Object* ege_create(uint32 classIdA);
void ege_initLib();
