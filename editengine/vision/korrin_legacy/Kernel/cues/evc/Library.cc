#include "cues/evc/Library.h"

#include "cues/evc/IdCue.h"
#include "images/eim/Library.h"
#include "mathematics/egp/Library.h"

ebs_Object* evc_create(uint32 classIdA) { return ebs_createOneOf<evc_Relator, evc_IdCue>("evc", classIdA); }

void evc_initLib() { static const ebs_Library library("evc", evc_create, {eim_initLib, egp_initLib}); }
