#pragma once

#include "foundation/ebs/Library.h"

// Library v_Clusterer.
ebs_Object* vcr_create(uint32 classIdA);
void vcr_initLib();
