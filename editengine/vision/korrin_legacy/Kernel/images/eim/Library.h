#pragma once

#include "foundation/ebs/Library.h"

// Library Image.
ebs_Object* eim_create(uint32 classIdA);
void eim_initLib();
