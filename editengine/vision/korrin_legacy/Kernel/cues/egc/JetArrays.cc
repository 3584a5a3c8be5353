#include "cues/egc/JetArrays.h"

#include "cues/egc/Trafos.h"
#include "foundation/ebs/Limits.h"

void egc_checkJets(ebs_Fields& fieldsA, const ebs_ClassId& cidA, int32 valuesA, int32 jetsA, int32 jetSizeA) {
  // Jets of no values take no bytes, however many there are.
  if (jetsA < 0 || (jetSizeA == 0 && jetsA > ebs_MAX_STEPS) || int64(jetsA) * jetSizeA != valuesA) {
    fieldsA.error("%s: %i values are not %i jets of %i", cidA.name(), valuesA, jetsA, jetSizeA);
  }
}

template <class Jet>
void egc_HomCueArr<Jet>::free() {
  gaborParamE.free();
  sizeE = 0;
  dataE.free();
  windowE.reset();
}

template <class Jet>
void egc_HomCueArr<Jet>::init(int32 sizeA, const egc_GaborParam& gaborParamA) {
  const int64 values = int64(sizeA) * gaborParamA.size();
  if (sizeA < 0 || values > INT32_MAX) {
    throw ert_RangeError("%s: there is no array of %i jets of %i values", classId().name(), sizeA, gaborParamA.size());
  }
  sizeE = 0;
  dataE.size(static_cast<int32>(values));
  gaborParamE = gaborParamA;
  sizeE = sizeA;
  windowE.reset();
}

template <class Jet>
void egc_HomCueArr<Jet>::checkIndex(int32 indexA) const {
  if (indexA < 0 || indexA >= sizeE) {
    throw ert_RangeError("%s: there is no jet %i among %i", classId().name(), indexA, sizeE);
  }
}

template <class Jet>
const Jet& egc_HomCueArr<Jet>::cue(int32 indexA) const {
  checkIndex(indexA);
  if (windowE->gaborParamE.size() != jetSize()) windowE->gaborParamE = gaborParamE;
  windowE->valuesE.refer(const_cast<Value*>(jet(indexA)), jetSize());
  return *windowE;
}

template <class Jet>
void egc_HomCueArr<Jet>::cue(int32 indexA, const Jet& cueA) {
  checkIndex(indexA);
  if (cueA.valuesE.size() != jetSize()) {
    throw ert_Error("%s: the jet has %i values in place of %i", classId().name(), cueA.valuesE.size(), jetSize());
  }
  std::copy(cueA.valuesE.begin(), cueA.valuesE.end(), jet(indexA));
}

template <class Jet>
ebs_ObjectPtr egc_HomCueArr<Jet>::createTrafo(int32 precisionA) const {
  return egc_createTrafo(Jet::staticClassId(), gaborParamE, precisionA);
}

template <class Jet>
void egc_HomCueArr<Jet>::jetFields(ebs_Fields& fieldsA) {
  fieldsA("gabor param = ", gaborParamE);
  fieldsA("number of cues = ", sizeE);
  fieldsA.text("cue data:\n").value(dataE).text("\n");
  if (fieldsA.writing()) return;
  windowE.reset();
  egc_checkJets(fieldsA, classId(), dataE.size(), sizeE, jetSize());
}

template class egc_HomCueArr<egc_AbsCue>;
template class egc_HomCueArr<egc_APhCue>;

void egc_AbsHomCueArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  jetFields(fieldsA);
}

bool egc_AbsHomCueArr::convertFrom(const ebs_Object& objectA) {
  const auto* const arr = dynamic_cast<const egc_APhHomCueArr*>(&objectA);
  if (!arr) return false;
  init(arr->size(), arr->gaborParam());
  std::transform(arr->jet(0), arr->jet(size()), dataE.begin(), [](const ebs_AbsPhase& value) { return value.absE; });
  return true;
}

void egc_APhHomCueArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  jetFields(fieldsA);
}
