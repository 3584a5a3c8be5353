#pragma once

#include "foundation/ebs/Library.h"

// Library v_ImageNeuralNet.
ebs_Object* vin_create(uint32 classIdA);
void vin_initLib();
