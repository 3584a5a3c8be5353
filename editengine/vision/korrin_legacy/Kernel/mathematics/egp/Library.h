#pragma once

#include "foundation/ebs/Library.h"

// Library Graph: landmark graphs, and what compares, aligns and changes them.
ebs_Object* egp_create(uint32 classIdA);
void egp_initLib();
