#pragma once

#include "foundation/ebs/Library.h"

// Library v_Classifier.
ebs_Object* vcl_create(uint32 classIdA);
void vcl_initLib();
