#pragma once

#include "foundation/ebs/Library.h"

// Library v_CueSearcher.
ebs_Object* vcs_create(uint32 classIdA);
void vcs_initLib();
