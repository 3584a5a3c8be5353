/*
 * Declares the factory and the registration of the vcf classes.
 */
#pragma once

#include "foundation/ebs/Library.h"

// Library v_ChromeFeature.
ebs_Object* vcf_create(uint32 classIdA);
void vcf_initLib();
