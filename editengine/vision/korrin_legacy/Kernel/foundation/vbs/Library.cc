#include "foundation/vbs/Library.h"

ebs_Object* vbs_create(uint32 classIdA) { return ebs_createOneOf<>("vbs", classIdA); }

void vbs_initLib() { static const ebs_Library library("vbs", vbs_create, {ebs_initLib}); }
