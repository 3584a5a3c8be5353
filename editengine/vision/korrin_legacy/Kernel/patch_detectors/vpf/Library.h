#pragma once

#include "foundation/ebs/Library.h"

// Library v_PatchFeature.
ebs_Object* vpf_create(uint32 classIdA);
void vpf_initLib();
