#include "recognition/vfs/Relators.h"

void vfs_ScalarMapRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("scalar map = ", scalarMapE);
}

float vfs_ScalarMapRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  ets_FloatVec relation;
  cue1A.vec(cue2A, relation);
  return scalarMapE ? float((scalarMapE->map(relation) + 1.0) * 0.5) : relation.sum();
}

void vfs_RelatorSimNormerArrRelator::fields(ebs_Fields& fieldsA) {
  evc_ArrRelator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("relator =    ", relatorE);
  fieldsA("sim normer = ", simNormerE);
}

ebs_FloatArr& vfs_RelatorSimNormerArrRelator::sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
                                                  ebs_FloatArr& simArrA) const {
  if (relatorE) {
    simArrA.size(cueArrA.size());
    for (int32 i = 0; i < cueArrA.size(); ++i) simArrA[i] = relatorE->sim(cueA, evc_cueIn(cueArrA, i));
  } else {
    evc_ArrRelator::sim(cueA, cueArrA, simArrA);
  }
  if (simNormerE) simNormerE->norm(simArrA);
  return simArrA;
}
