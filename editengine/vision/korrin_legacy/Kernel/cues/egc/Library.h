#pragma once

#include "foundation/ebs/Library.h"

// Library GaborCue.
ebs_Object* egc_create(uint32 classIdA);
void egc_initLib();
