#pragma once

#include "foundation/ebs/Library.h"

// Library v_Tracker.
ebs_Object* vtr_create(uint32 classIdA);
void vtr_initLib();
