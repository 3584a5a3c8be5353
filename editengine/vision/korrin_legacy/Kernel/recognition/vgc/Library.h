#pragma once

#include "foundation/ebs/Library.h"

// Library v_GenderClassifier.
ebs_Object* vgc_create(uint32 classIdA);
void vgc_initLib();
