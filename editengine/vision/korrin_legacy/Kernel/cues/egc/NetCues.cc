#include "cues/egc/NetCues.h"

#include "cues/egc/Graphs.h"
#include "cues/egc/Jets.h"
#include "cues/egc/Trafos.h"

void egc_AbsNetCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA("gabor param = ", gaborParamE);
  fieldsA("net ref =     ", netRefE);
}

float egc_AbsNetCue::similarity(const evc_Cue& cueA) const {
  if (const auto* const abs = egc_exactly<egc_AbsCue>(cueA)) return netRefE->floatRecall(abs->valuesE);
  if (const auto* const aph = egc_exactly<egc_APhCue>(cueA)) {
    ebs_FloatArr amplitudes;
    amplitudes.import(aph->valuesE);
    return netRefE->floatRecall(amplitudes);
  }
  throw ert_Error("float egc_AbsCue::sim( const evc_Cue& cueA ) const: cannot compare %s to %s", classId().name(),
                  cueA.classId().name());
}

ebs_ObjectPtr egc_AbsNetCue::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_AbsCue::staticClassId(), gaborParamE, precisionA);
}

void egc_AbsNetCueArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA("net arr = ", netArrE);
  fieldsA("gabor param = ", gaborParamE);
}

const egc_AbsNetCue& egc_AbsNetCueArr::cue(int32 indexA) const {
  if (indexA < 0 || indexA >= size()) {
    throw ert_RangeError("egc_AbsNetCueArr: there is no network %i among %i", indexA, size());
  }
  windowE->gaborParamE = gaborParamE;
  windowE->netRefE.share(netArrE.objects()[indexA]);
  return *windowE;
}

ebs_ObjectPtr egc_AbsNetCueArr::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_AbsCue::staticClassId(), gaborParamE, precisionA);
}

void egc_AbsNetGraph::fields(ebs_Fields& fieldsA) {
  evc_CueGraph::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

const egc_GaborParam& egc_AbsNetGraph::gaborParam() const { return egc_gaborParamOf<egc_AbsNetCueArr>(*this); }

ebs_ObjectPtr egc_AbsNetGraph::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_AbsCue::staticClassId(), gaborParam(), precisionA);
}

void egc_NetIntegrator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("net ref = ", netRefE);
}
