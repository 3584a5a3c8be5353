#pragma once

#include "foundation/ebs/Library.h"

// Library v_ModelManager.
ebs_Object* vmm_create(uint32 classIdA);
void vmm_initLib();
