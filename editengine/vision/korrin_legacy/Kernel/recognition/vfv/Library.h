#pragma once

#include "foundation/ebs/Library.h"

// Library v_FeatureVectorCreator.
ebs_Object* vfv_create(uint32 classIdA);
void vfv_initLib();
