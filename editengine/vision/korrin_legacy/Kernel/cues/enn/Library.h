#pragma once

#include "foundation/ebs/Library.h"

// Library NeuralNet.
ebs_Object* enn_create(uint32 classIdA);
void enn_initLib();
