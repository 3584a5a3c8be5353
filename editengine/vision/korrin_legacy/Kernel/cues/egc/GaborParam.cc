#include "cues/egc/GaborParam.h"

#include <numbers>

#include "foundation/ebs/Limits.h"

void egc_RegularSet::fields(ebs_Fields& fieldsA) {
  fieldsA("levels =     ", levelsE);
  fieldsA("directions = ", directionsE);
  fieldsA("maximum =    ", maximumE);
  fieldsA("factor =     ", factorE);
  fieldsA("sigma =      ", sigmaE);
  fieldsA("precision =  ", precisionE);
}

void egc_GaborParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  if (!fieldsA.isText()) {
    fieldsA.value(regularE).value(sortedE);
  } else if (fieldsA.reading()) {
    regularE = !fieldsA.in().peekCheck("k arr");
  }
  if (regularE) {
    regularSetE.fields(fieldsA);
  } else {
    fieldsA("k arr =         ", kArrE);
    fieldsA("sigma arr =     ", sigmaArrE);
    fieldsA("precision arr = ", precisionArrE);
  }
  if (!fieldsA.reading()) return;
  if (regularE) {
    const egc_RegularSet& set = regularSetE;
    init(set.levelsE, set.directionsE, set.maximumE, set.factorE, set.sigmaE, set.precisionE);
    return;
  }
  checkRead(fieldsA);
  regularSetE = {};
  kNormArrE.size(size());
  std::transform(kArrE.begin(), kArrE.end(), kNormArrE.begin(), [](const ets_Float2DVec& k) { return k.norm(); });
  if (fieldsA.isText()) sortedE = findSorted();
}

void egc_GaborParam::checkRead(ebs_Fields& fieldsA) const {
  if (sigmaArrE.size() != size() || precisionArrE.size() != size()) {
    fieldsA.error("egc_GaborParam: the arrays differ in size");
  }
  if (size() > ebs_MAX_STEPS) fieldsA.error("egc_GaborParam: there is no set of %i wavelets", size());
}

void egc_GaborParam::free() {
  kArrE.free();
  sigmaArrE.free();
  precisionArrE.free();
  kNormArrE.free();
  regularE = sortedE = false;
  regularSetE = {};
}

void egc_GaborParam::init(int32 levelsA, int32 directionsA, double maximumA, double factorA, double sigmaA,
                          double precisionA) {
  if (levelsA < 0 || levelsA > ebs_MAX_STEPS || directionsA < 0 || int64(levelsA) * directionsA > ebs_MAX_STEPS) {
    throw ert_RangeError("egc_GaborParam: there is no set of %i levels and %i directions", levelsA, directionsA);
  }
  size(levelsA * directionsA);
  regularSetE = {levelsA, directionsA, float(maximumA), float(factorA), float(sigmaA), float(precisionA)};
  // Computed with the numbers that streams hold, so that a set that is read again is the same.
  double length = regularSetE.maximumE;
  for (int32 level = 0; level < levelsA; ++level, length *= regularSetE.factorE) {
    for (int32 direction = 0; direction < directionsA; ++direction) {
      const double angle = direction * std::numbers::pi / directionsA;
      const ets_Float2DVec k(std::cos(angle) * length, std::sin(angle) * length);
      set(level * directionsA + direction, k, regularSetE.sigmaE, regularSetE.precisionE);
    }
  }
  regularE = true;
  sortedE = regularSetE.factorE <= 1;
}

void egc_GaborParam::size(int32 sizeA) {
  kArrE.size(sizeA);
  sigmaArrE.size(sizeA);
  precisionArrE.size(sizeA);
  kNormArrE.size(sizeA);
  regularE = sortedE = false;
}

void egc_GaborParam::set(int32 indexA, const ets_Float2DVec& kA, float sigmaA, float precisionA) {
  kArrE[indexA] = kA;
  kNormArrE[indexA] = kA.norm();
  sigmaArrE[indexA] = sigmaA;
  precisionArrE[indexA] = precisionA;
  regularE = sortedE = false;
}

bool egc_GaborParam::findSorted() const {
  for (int32 i = 1; i < size(); ++i) {
    if (kNormArrE[i] > 0 && kNormArrE[i - 1] / kNormArrE[i] < 0.999f) return false;
  }
  return true;
}

int32 egc_GaborParam::highLevelBeginIndex(int32 skipHighLevelsA) const {
  if (!sortedE) {
    throw ert_Error(
        "int32 egc_GaborParam::highLevelBeginIndex( int32 skipHighLevelsA ) const: parameters are not sorted");
  }
  if (skipHighLevelsA == 0) return 0;
  int32 levels = 0;
  for (int32 i = 1; i < size(); ++i) {
    if (beginsLevel(i) && ++levels == skipHighLevelsA) return i;
  }
  return size();
}

int32 egc_GaborParam::lowLevelEndIndex(int32 skipHighLevelsA) const {
  if (!sortedE) {
    throw ert_Error("int32 egc_GaborParam::lowLevelEndIndex( int32 skipHighLevelsA ) const: parameter are not sorted");
  }
  if (skipHighLevelsA == 0) return size();
  int32 levels = 0;
  for (int32 i = size() - 1; i >= 1; --i) {
    if (beginsLevel(i) && ++levels == skipHighLevelsA) return i;
  }
  return 0;
}

bool egc_GaborParam::equalExceptPrecision(const ebs_Object& objectA) const {
  const auto* const param = dynamic_cast<const egc_GaborParam*>(&objectA);
  if (!param || param->regularE != regularE) return false;
  if (regularE) {
    const egc_RegularSet &a = regularSetE, &b = param->regularSetE;
    return a.levelsE == b.levelsE && a.directionsE == b.directionsE && ebs_almostEqual(a.maximumE, b.maximumE) &&
           ebs_almostEqual(a.factorE, b.factorE) && ebs_almostEqual(a.sigmaE, b.sigmaE);
  }
  // Exactly, other than by == of the points.
  const auto sameK = [](const ets_Float2DVec& a, const ets_Float2DVec& b) { return a.x == b.x && a.y == b.y; };
  return sortedE == param->sortedE &&
         std::equal(kArrE.begin(), kArrE.end(), param->kArrE.begin(), param->kArrE.end(), sameK) &&
         sigmaArrE.isApproxEqual(param->sigmaArrE);
}

bool egc_GaborParam::equals(const ebs_Object& objectA) const {
  if (!equalExceptPrecision(objectA)) return false;
  const auto& param = dynamic_cast<const egc_GaborParam&>(objectA);
  return regularE ? ebs_almostEqual(regularSetE.precisionE, param.regularSetE.precisionE)
                  : precisionArrE.isApproxEqual(param.precisionArrE);
}
