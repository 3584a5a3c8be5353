#pragma once

#include "foundation/ebs/Library.h"

// Library Graphics: bitmaps and drawing.
ebs_Object* egr_create(uint32 classIdA);
void egr_initLib();
