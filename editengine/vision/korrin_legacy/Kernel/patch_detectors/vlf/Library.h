#pragma once

#include "foundation/ebs/Library.h"

// Library v_PolyFeature.
ebs_Object* vlf_create(uint32 classIdA);
void vlf_initLib();
