#pragma once

#include "foundation/ebs/Library.h"

// Library v_Detector.
ebs_Object* vde_create(uint32 classIdA);
void vde_initLib();
