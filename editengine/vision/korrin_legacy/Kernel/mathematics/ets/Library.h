#pragma once

#include "foundation/ebs/Library.h"

// Library Tensor: vectors, matrices, points and transforms.
ebs_Object* ets_create(uint32 classIdA);
void ets_initLib();
