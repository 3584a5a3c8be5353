#pragma once

#include "foundation/ebs/Library.h"

// Library v_Converter.
ebs_Object* vcv_create(uint32 classIdA);
void vcv_initLib();
