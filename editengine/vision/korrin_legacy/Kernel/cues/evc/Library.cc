#include "cues/evc/Library.h"

#include "cues/evc/IdCue.h"
#include "images/eim/Library.h"
#include "mathematics/egp/Library.h"

ebs_Object* evc_create(uint32 classIdA) {
  ebs_Factory factory("evc", classIdA);
  factory.make<evc_IdCue>();
  factory.make<evc_Relator>();
  return factory.object();
}

void evc_initLib() { static const ebs_Library library("evc", evc_create, {eim_initLib, egp_initLib}); }
