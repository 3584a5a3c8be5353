#include "recognition/vpi/Library.h"

#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"

ebs_Object* vpi_create(uint32 classIdA) { return ebs_createOneOf<>("vpi", classIdA); }

void vpi_initLib() { static const ebs_Library library("vpi", vpi_create, {vbs_initLib, eim_initLib}); }
