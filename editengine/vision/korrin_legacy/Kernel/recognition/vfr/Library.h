#pragma once

#include "foundation/ebs/Library.h"

// Library v_FaceRec.
ebs_Object* vfr_create(uint32 classIdA);
void vfr_initLib();
