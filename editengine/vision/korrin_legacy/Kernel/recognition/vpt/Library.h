#pragma once

#include "foundation/ebs/Library.h"

// Library v_PreCue.
ebs_Object* vpt_create(uint32 classIdA);
void vpt_initLib();
