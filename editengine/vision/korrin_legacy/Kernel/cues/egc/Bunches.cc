#include "cues/egc/Bunches.h"

#include "cues/egc/Graphs.h"
#include "cues/egc/Phases.h"
#include "cues/egc/Trafos.h"

void egc_APhBunchCue::fields(ebs_Fields& fieldsA) {
  egc_APhHomCueArr::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

bool egc_APhBunchCue::convertFrom(const ebs_Object& objectA) {
  const auto* const arr = dynamic_cast<const egc_APhHomCueArr*>(&objectA);
  if (arr) egc_HomCueArr<egc_APhCue>::operator=(*arr);
  return arr;
}

void egc_APhBunchCue::checkSize(int32 sizeA) const {
  if (sizeA == jetSize()) return;
  throw ert_Error("egc_APhBunchCue: cueA has %i values in place of %i", sizeA, jetSize());
}

float egc_APhBunchCue::similarity(const evc_Cue& cueA) const {
  const auto* const aph = egc_exactly<egc_APhCue>(cueA);
  const auto* const abs = egc_exactly<egc_AbsCue>(cueA);
  if (!aph && !abs) {
    throw ert_Error("float egc_APhBunchCue::sim( const evc_Cue& cueA ) const: cannot compute similarity to cueA '%s'",
                    cueA.classId().name());
  }
  checkSize(aph ? aph->valuesE.size() : abs->valuesE.size());
  float best = 0;
  for (int32 i = 0; i < size(); ++i) {
    best = std::max(best, aph ? egc_dotProduct(aph->valuesE.data(), jet(i), jetSize())
                              : egc_dotProduct(abs->valuesE.data(), jet(i), jetSize()));
  }
  return best;
}

// The greatest similarity of so many members, all or those of the indices.
template <class Estimate>
float egc_APhBunchCue::best(int32 countA, const int32* indicesA, ets_Float2DVec& vecA, Estimate estimateA) const {
  float best = 0;
  vecA = {};
  for (int32 i = 0; i < countA; ++i) {
    ets_Float2DVec displacement;
    const float similarity = estimateA(jet(indicesA ? indicesA[i] : i), displacement);
    if (similarity > best) {
      best = similarity;
      vecA = displacement;
    }
  }
  return best;
}

// Orders the members by their similarity and returns how many are the fraction.
template <class Similarity>
int32 egc_APhBunchCue::rank(float fractionA, ebs_FloatArr& simArrA, ebs_IntArr& idxArrA, Similarity similarityA) const {
  simArrA.size(size());
  idxArrA.size(size());
  idxArrA.setIndexSequence();
  for (int32 i = 0; i < size(); ++i) simArrA[i] = similarityA(jet(i));
  ebs_heapSortDescend(simArrA, idxArrA, 0, size() - 1);
  const int32 wanted = ebs_round(size() * fractionA);
  return std::min(std::max(wanted, 1), size());
}

float egc_APhBunchCue::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const {
  const auto* const probe = egc_exactly<egc_APhCue>(cueA);
  if (!probe) {
    throw ert_Error(
        "float egc_APhBunchCue::disp( const evc_Cue& cueA, ets_Float2DVec& vecA ) const: cannot compute disparity to "
        "cueA '%s'",
        cueA.classId().name());
  }
  checkSize(probe->valuesE.size());
  return best(size(), nullptr, vecA, [&](const ebs_AbsPhase* member, ets_Float2DVec& displacement) {
    return egc_estimateDisp(member, probe->valuesE.data(), gaborParamE, displacement);
  });
}

float egc_APhBunchCue::dispRange(const egc_APhCue& cueA, int32 firstA, int32 countA, ets_Float2DVec& vecA) const {
  checkSize(cueA.valuesE.size());
  return best(size(), nullptr, vecA, [&](const ebs_AbsPhase* member, ets_Float2DVec& displacement) {
    return egc_estimateDispRange(member, cueA.valuesE.data(), gaborParamE, firstA, countA, displacement);
  });
}

float egc_APhBunchCue::dispBest(const egc_APhCue& cueA, float fractionA, ets_Float2DVec& vecA, ebs_FloatArr& simArrA,
                                ebs_IntArr& idxArrA) const {
  checkSize(cueA.valuesE.size());
  const ebs_AbsPhase* const probe = cueA.valuesE.data();
  const int32 count = rank(fractionA, simArrA, idxArrA,
                           [&](const ebs_AbsPhase* member) { return egc_dotProduct(member, probe, jetSize()); });
  return best(count, idxArrA.data(), vecA, [&](const ebs_AbsPhase* member, ets_Float2DVec& displacement) {
    return egc_estimateDisp(member, probe, gaborParamE, displacement);
  });
}

float egc_APhBunchCue::dispBestRange(const egc_APhCue& cueA, float fractionA, int32 firstA, int32 countA,
                                     ets_Float2DVec& vecA, ebs_FloatArr& simArrA, ebs_IntArr& idxArrA) const {
  checkSize(cueA.valuesE.size());
  const ebs_AbsPhase* const probe = cueA.valuesE.data();
  const int32 count = rank(fractionA, simArrA, idxArrA, [&](const ebs_AbsPhase* member) {
    return egc_cosine(member + firstA, probe + firstA, countA);
  });
  return best(count, idxArrA.data(), vecA, [&](const ebs_AbsPhase* member, ets_Float2DVec& displacement) {
    return egc_estimateDispRange(member, probe, gaborParamE, firstA, countA, displacement);
  });
}

void egc_APhBunchCueArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  ebs_IntArr sizeArr(size());
  for (int32 i = 0; i < size(); ++i) sizeArr[i] = bunchArrE[i].size();
  fieldsA("gabor param =    ", gaborParamE);
  fieldsA("bunch size arr = ", sizeArr);
  const int32 count = fieldsA.count("number of cues = ", size());
  fieldsA.text("\n");
  if (fieldsA.reading()) {
    if (count != sizeArr.size()) {
      fieldsA.error("egc_APhBunchCueArr: there are %i bunches and %i sizes", count, sizeArr.size());
    }
    bunchArrE.size(0);
  }
  for (int32 i = 0; i < count; ++i) {
    ebs_AbsPhaseArr block;
    if (fieldsA.writing()) block.refer(bunchArrE[i].jet(0), sizeArr[i] * gaborParamE.size());
    fieldsA.value(block).text("\n");
    if (fieldsA.writing()) continue;
    egc_checkJets(fieldsA, staticClassId(), block.size(), sizeArr[i], gaborParamE.size());
    egc_APhBunchCue& bunch = bunchArrE.append();
    bunch.init(sizeArr[i], gaborParamE);
    std::copy(block.begin(), block.end(), bunch.jet(0));
  }
}

void egc_APhBunchCueArr::free() {
  gaborParamE.free();
  bunchArrE.clear();
}

const egc_APhBunchCue& egc_APhBunchCueArr::cue(int32 indexA) const {
  if (indexA < 0 || indexA >= size()) {
    throw ert_RangeError("egc_APhBunchCueArr: there is no bunch %i among %i", indexA, size());
  }
  return bunchArrE[indexA];
}

void egc_APhBunchCueArr::append(const egc_APhBunchCue& bunchA) {
  if (size() == 0) gaborParamE = bunchA.gaborParam();
  if (!(bunchA.gaborParam() == gaborParamE)) {
    throw ert_Error("void egc_APhBunchCueArr::append( const egc_APhBunchCue& bunchA ): other gabor parameters");
  }
  bunchArrE.append(bunchA);
}

ebs_ObjectPtr egc_APhBunchCueArr::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_APhCue::staticClassId(), gaborParamE, precisionA);
}

void egc_APhBunchGraph::fields(ebs_Fields& fieldsA) {
  evc_CueGraph::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

const egc_GaborParam& egc_APhBunchGraph::gaborParam() const { return egc_gaborParamOf<egc_APhBunchCueArr>(*this); }

ebs_ObjectPtr egc_APhBunchGraph::createTrafo(int32 precisionA) const {
  return egc_createTrafo(egc_APhCue::staticClassId(), gaborParam(), precisionA);
}
