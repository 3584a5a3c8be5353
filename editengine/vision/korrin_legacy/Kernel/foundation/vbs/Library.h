#pragma once

#include "foundation/ebs/Library.h"

// Library v_Basic, the start of all v-libraries. It has no classes.
ebs_Object* vbs_create(uint32 classIdA);
void vbs_initLib();
