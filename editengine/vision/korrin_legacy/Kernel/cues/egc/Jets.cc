#include "cues/egc/Jets.h"

#include "cues/egc/Phases.h"
#include "cues/egc/Trafos.h"

namespace {

template <class Jet>
void jetFields(ebs_Fields& fieldsA, Jet& jetA) {
  fieldsA("gabor param ref = ", jetA.gaborParamE);
  const int32 count = fieldsA.count("size = ", jetA.valuesE.size(), 4);
  fieldsA.text("\n");
  if (fieldsA.reading()) jetA.valuesE.size(0);
  for (int32 i = 0; i < count; ++i) {
    fieldsA.value(fieldsA.reading() ? jetA.valuesE.append() : jetA.valuesE[i]).text(" ");
  }
  fieldsA.text("\n");
}

template <class Value>
float amplitude(const Value& valueA) {
  if constexpr (std::is_same_v<Value, float>) {
    return valueA;
  } else {
    return valueA.absE;
  }
}

template <class A, class B>
float dotProduct(const A* aA, const B* bA, int32 sizeA) {
  float sum = 0;
  for (int32 i = 0; i < sizeA; ++i) sum += amplitude(aA[i]) * amplitude(bA[i]);
  return sum;
}

template <class A, class B>
float dotProduct(const ert_TmplArr<A>& aA, const ert_TmplArr<B>& bA) {
  if (aA.size() != bA.size()) {
    throw ert_Error("float egc_AbsCue::sim( const evc_APhCue& cueA ) const: *this (%i) and cueA (%i) differ in size",
                    aA.size(), bA.size());
  }
  return dotProduct(aA.data(), bA.data(), aA.size());
}

template <class Jet>
float similarity(const Jet& jetA, const evc_Cue& cueA) {
  if (const auto* const abs = egc_exactly<egc_AbsCue>(cueA)) return dotProduct(jetA.valuesE, abs->valuesE);
  if (const auto* const aph = egc_exactly<egc_APhCue>(cueA)) return dotProduct(jetA.valuesE, aph->valuesE);
  const char* const name = Jet::staticClassId().name();
  throw ert_Error("float %s::sim( const evc_Cue& cueA ) const: cannot compare %s to %s", name, name,
                  cueA.classId().name());
}

// What makes the length 1.
template <class Value>
float normalizingFactor(const Value* valuesA, int32 sizeA) {
  const double norm2 = dotProduct(valuesA, valuesA, sizeA);
  return norm2 > 0 ? 1 / std::sqrt(norm2) : 1;
}

}  // namespace

void egc_AbsCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  jetFields(fieldsA, *this);
}

float egc_AbsCue::similarity(const evc_Cue& cueA) const { return ::similarity(*this, cueA); }

void egc_AbsCue::normalize() { egc_normalize(valuesE.data(), valuesE.size()); }

ebs_ObjectPtr egc_AbsCue::createTrafo(int32 precisionA) const {
  return egc_createTrafo(staticClassId(), gaborParamE, precisionA);
}

bool egc_AbsCue::convertFrom(const ebs_Object& objectA) {
  const auto* const jet = dynamic_cast<const egc_APhCue*>(&objectA);
  if (!jet) return false;
  gaborParamE = jet->gaborParamE;
  valuesE.import(jet->valuesE);
  return true;
}

void egc_APhCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  jetFields(fieldsA, *this);
}

float egc_APhCue::similarity(const evc_Cue& cueA) const { return ::similarity(*this, cueA); }

float egc_APhCue::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const {
  const auto* const jet = dynamic_cast<const egc_APhCue*>(&cueA);
  if (!jet) return evc_Cue::disp(cueA, vecA);
  if (valuesE.size() != gaborParamE.size() || jet->valuesE.size() != gaborParamE.size()) {
    throw ert_Error(
        "float egc_APhCue::disp( const evc_Cue& cueA, ets_Float2DVec& vecA ) const: *this (%i) and cueA (%i) differ in "
        "size from the gabor parameters (%i)",
        valuesE.size(), jet->valuesE.size(), gaborParamE.size());
  }
  return egc_estimateDisp(valuesE.data(), jet->valuesE.data(), gaborParamE, vecA);
}

void egc_APhCue::normalize() { egc_normalize(valuesE.data(), valuesE.size()); }

ebs_ObjectPtr egc_APhCue::createTrafo(int32 precisionA) const {
  return egc_createTrafo(staticClassId(), gaborParamE, precisionA);
}

float egc_dotProduct(const ebs_AbsPhase* aA, const ebs_AbsPhase* bA, int32 sizeA) { return dotProduct(aA, bA, sizeA); }
float egc_dotProduct(const float* aA, const ebs_AbsPhase* bA, int32 sizeA) { return dotProduct(aA, bA, sizeA); }

float egc_cosine(const ebs_AbsPhase* aA, const ebs_AbsPhase* bA, int32 sizeA) {
  const double norm = std::sqrt(double(dotProduct(aA, aA, sizeA)) * dotProduct(bA, bA, sizeA));
  return norm > 0 ? dotProduct(aA, bA, sizeA) / norm : 0;
}

void egc_normalize(float* valuesA, int32 sizeA) {
  const float factor = normalizingFactor(valuesA, sizeA);
  for (int32 i = 0; i < sizeA; ++i) valuesA[i] *= factor;
}

void egc_normalize(ebs_AbsPhase* valuesA, int32 sizeA) {
  const float factor = normalizingFactor(valuesA, sizeA);
  for (int32 i = 0; i < sizeA; ++i) valuesA[i].absE *= factor;
}
