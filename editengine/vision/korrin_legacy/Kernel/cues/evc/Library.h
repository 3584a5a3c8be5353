#pragma once

#include "foundation/ebs/Library.h"

// Library VisualCue.
ebs_Object* evc_create(uint32 classIdA);
void evc_initLib();
