#pragma once

#include "foundation/ebs/Library.h"

// Library v_BitFeature.
ebs_Object* vbf_create(uint32 classIdA);
void vbf_initLib();
