#include "network_detectors/vbf/Feature.h"

#include "foundation/ebs/Bits.h"

uint32 vbf_weigh(uint32 bitsA, const uint32* planesA, int32 countA) {
  uint32 sum = 0;
  for (int32 i = 0; i < countA; ++i) sum = 2 * sum + ebs_countBits(bitsA & planesA[i]);
  return sum;
}

void vbf_PatchFeature::beginFields(ebs_Fields& fieldsA, bool hasShortLabelsA, int32 versionA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(versionA, classId());
  fieldsA(hasShortLabelsA ? "patch width =  " : "patch width =     ", patchWidthE);
  fieldsA(hasShortLabelsA ? "patch height = " : "patch height =    ", patchHeightE);
}

void vbf_PatchFeature::checkSize(int32 minHeightA) const {
  // A new feature has neither columns nor rows.
  const int32 minHeight = patchWidthE > 0 ? minHeightA : 0;
  if (patchWidthE >= 0 && patchWidthE <= INT16_MAX && patchHeightE >= minHeight && patchHeightE <= 32) return;
  throw ert_Error("void %s::checkIntegrity() const:\ninvalid patch size (%i x %i)", classId().name(), patchWidthE,
                  patchHeightE);
}

void vbf_PatchFeature::checkArray(const char* labelA, int64 sizeA, int64 neededA) const {
  if (sizeA >= neededA) return;
  throw ert_Error("void %s::checkIntegrity() const:\n%s has %lli elements in place of %lli", classId().name(), labelA,
                  static_cast<long long>(sizeA), static_cast<long long>(neededA));
}

void vbf_WordFeature::fields(ebs_Fields& fieldsA) {
  beginFields(fieldsA, hasShortLabels());
  fieldsA("data arr =        ", dataArrE);
  fieldsA("activity factor = ", activityFactorE);
  if (fieldsA.reading()) checkIntegrity();
}
