#include "network_detectors/vbf/Library.h"

#include "images/eim/Library.h"
#include "tracking/vde/Library.h"

ebs_Object* vbf_create(uint32 classIdA) { return ebs_createOneOf<>("vbf", classIdA); }

void vbf_initLib() { static const ebs_Library library("vbf", vbf_create, {eim_initLib, vde_initLib}); }
