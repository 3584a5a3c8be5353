#include "cues/egc/DispRelators.h"

#include "cues/egc/Phases.h"
#include "cues/egc/SpcCueImage.h"

namespace {

const egc_APhHomCueArr& jets(const evc_Relator& relatorA, const evc_Cue& cueA, const char* nameA) {
  const auto* const arr = dynamic_cast<const egc_APhHomCueArr*>(&cueA);
  if (!arr) {
    throw ert_Error(
        "float %s::sim( const evc_Cue& %s, const evc_Cue& cue2A ) const:\n%s '%s' is incompatible with "
        "relator.\nPossibly caused by invalid combination of modules.",
        relatorA.classId().name(), nameA, nameA, cueA.classId().name());
  }
  return *arr;
}

}  // namespace

float egc_JetArrRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  const egc_APhHomCueArr& jets1 = jets(*this, cue1A, "cue1A");
  const egc_APhHomCueArr& jets2 = jets(*this, cue2A, "cue2A");
  const char* const difference = !(jets1.gaborParam() == jets2.gaborParam()) ? "gabor parameters"
                                 : jets1.size() > jets2.size()               ? "numbers of cues"
                                                                             : nullptr;
  if (difference) {
    throw ert_Error(
        "float %s::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) const:cue1A and cue2A have different %s",
        classId().name(), difference);
  }
  float sum = 0;
  for (int32 i = 0; i < jets1.size(); ++i) {
    ets_Float2DVec displacement;
    const float similarity = weight(i) * egc_estimateDisp(jets1.jet(i), jets2.jet(i), jets1.gaborParam(), displacement);
    if (similarity >= thresholdE) sum += similarity;
  }
  return jets1.size() > 0 ? sum / jets1.size() : 0;
}

void egc_DispCueArrThrRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("threshold = ", thresholdE);
}

void egc_DispCueArrThrWgtRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("threshold = ", thresholdE);
  fieldsA("node weight arr = ", nodeWeightArrE);
}

void egc_DispGraphImageRelator::fields(ebs_Fields& fieldsA) {
  evc_GraphImageRelator::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("fast disp fraction = ", fastDispFractionE);
  fieldsA("ignore high levels = ", ignoreHighLevelsE);
  fieldsA("ignore low levels =  ", ignoreLowLevelsE);
  fieldsA("cached positions =   ", cachedPositionsE);
  if (fieldsA.reading()) clearCache();
}

void egc_DispGraphImageRelator::checkGraph(const evc_CueGraph& graphA) const {
  if (!acceptsFirst(graphA)) {
    throw ert_Error(
        "void egc_DispGraphImageRelator::assign( const evc_CueGraphPtr& cueGraphPtrA ) const: cannot assign graph '%s' "
        "to '%s' for",
        graphA.classId().name(), classId().name());
  }
  static_cast<const egc_APhBunchGraph&>(graphA).gaborParam();  // refuses other cues than bunches
}

float egc_DispGraphImageRelator::sim(const evc_CueGraph& graphA, const ege_Cluster2D& positionsA,
                                     const evc_CueImage& imageA) const {
  ets_Float2DVecArr dispArr;
  ebs_FloatArr simArr;
  return disp(graphA, positionsA, imageA, dispArr, simArr);
}

float egc_DispGraphImageRelator::sim(int32 nodeA, const ets_Float2DVec& posA) const {
  ets_Float2DVec displacement;
  return disp(nodeA, posA, displacement);
}

float egc_DispGraphImageRelator::nodeDisp(const evc_CueGraph& graphA, int32 nodeA, const ets_Float2DVec& posA,
                                          const evc_CueImage& imageA, ets_Float2DVec& dispA) const {
  const auto& bunch = dynamic_cast<const egc_APhBunchCue&>(graphA.cues().cue(nodeA));
  if (cachedPositionsE <= 0 || !areAssigned(graphA, imageA)) return estimate(bunch, posA, imageA, dispA);
  if (cacheArrE->size() != graphA.cues().size()) cacheArrE->size(graphA.cues().size());
  ert_TmplArr<Result>& results = (*cacheArrE)[nodeA];
  for (const Result& result : results) {
    if (result.posE.x != posA.x || result.posE.y != posA.y) continue;
    dispA = result.dispE;
    return result.simE;
  }
  const float similarity = estimate(bunch, posA, imageA, dispA);
  if (results.size() < cachedPositionsE) results.append();
  results[results.size() - 1] = {posA, dispA, similarity};
  return similarity;
}

float egc_DispGraphImageRelator::estimate(const egc_APhBunchCue& bunchA, const ets_Float2DVec& posA,
                                          const evc_CueImage& imageA, ets_Float2DVec& dispA) const {
  const bool isFast = fastDispFractionE != 1;
  const bool isPartial = ignoreHighLevelsE != 0 || ignoreLowLevelsE != 0;
  const int32 first = isPartial ? bunchA.gaborParam().highLevelBeginIndex(ignoreHighLevelsE) : 0;
  const int32 end = isPartial ? bunchA.gaborParam().lowLevelEndIndex(ignoreLowLevelsE) : bunchA.jetSize();
  const int32 count = std::max(end - first, 0);

  const auto* const spcImage = isPartial ? dynamic_cast<const egc_APhSpcCueImg*>(&imageA) : nullptr;
  const evc_Cue& cue = spcImage ? spcImage->cue(posA.x, posA.y, first, count) : imageA.cue(posA);
  const auto* const jet = egc_exactly<egc_APhCue>(cue);
  if (!jet || (!isFast && !isPartial)) return bunchA.disp(cue, dispA);  // which refuses other cues
  if (!isPartial) return bunchA.dispBest(*jet, fastDispFractionE, dispA, *simArrE, *idxArrE);
  if (!isFast) return bunchA.dispRange(*jet, first, count, dispA);
  return bunchA.dispBestRange(*jet, fastDispFractionE, first, count, dispA, *simArrE, *idxArrE);
}
