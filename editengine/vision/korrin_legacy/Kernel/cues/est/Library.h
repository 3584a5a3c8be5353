#pragma once

#include "foundation/ebs/Library.h"

// Library Statistics.
ebs_Object* est_create(uint32 classIdA);
void est_initLib();
