#pragma once

#include "foundation/ebs/Library.h"

// Library v_Operator: the small operators that models chain together.
ebs_Object* vop_create(uint32 classIdA);
void vop_initLib();
