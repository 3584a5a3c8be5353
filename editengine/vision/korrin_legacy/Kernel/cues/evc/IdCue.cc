#include "cues/evc/IdCue.h"

#include "foundation/ebs/Fields.h"

namespace {

// What an evc_IdCue holds, or the cue itself.
const evc_Cue& inner(const evc_Cue& cueA) {
  const evc_IdCue* const idCue = dynamic_cast<const evc_IdCue*>(&cueA);
  return idCue ? idCue->cue() : cueA;
}

}  // namespace

void evc_IdCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("id = ", idE);
  fieldsA("cue collection ref = ", cueRefE);
}

float evc_IdCue::similarity(const evc_Cue& cueA) const { return cue().sim(inner(cueA)); }

float evc_IdCue::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const { return cue().disp(inner(cueA), vecA); }

bool evc_IdCue::convertFrom(const ebs_Object& objectA) {
  if (!objectA.isKindOf(evc_Cue::staticClassId())) return false;
  cueRefE = objectA;
  return true;
}

void evc_ObjectCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("obj ref = ", objRefE);
}
