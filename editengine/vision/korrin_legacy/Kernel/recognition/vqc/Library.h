#pragma once

#include "foundation/ebs/Library.h"

// Library v_QuantumCue.
ebs_Object* vqc_create(uint32 classIdA);
void vqc_initLib();
