#pragma once

#include "foundation/ebs/Library.h"

// Library API.
ebs_Object* epi_create(uint32 classIdA);
void epi_initLib();
