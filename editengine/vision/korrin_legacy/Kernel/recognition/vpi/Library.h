#pragma once

#include "foundation/ebs/Library.h"

// Library v_PreImage.
ebs_Object* vpi_create(uint32 classIdA);
void vpi_initLib();
