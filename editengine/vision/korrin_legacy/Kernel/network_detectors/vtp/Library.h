/*
 * Declares the object factory and the initializer of the library.
 */
#pragma once

#include "foundation/ebs/Library.h"

// Library v_Topology.
ebs_Object* vtp_create(uint32 classIdA);
void vtp_initLib();
