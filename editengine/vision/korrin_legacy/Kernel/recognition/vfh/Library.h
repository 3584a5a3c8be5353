#pragma once

#include "foundation/ebs/Library.h"

// Library v_FRHighRes.
ebs_Object* vfh_create(uint32 classIdA);
void vfh_initLib();
