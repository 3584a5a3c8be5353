#pragma once

#include "foundation/ebs/Library.h"

// Library v_FRStatistics.
ebs_Object* vfs_create(uint32 classIdA);
void vfs_initLib();
