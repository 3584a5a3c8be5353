#include "patch_detectors/vlf/AngleMap.h"

void vlf_AngleMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  if (fieldsA.reading() && fieldsA.isText() && fieldsA.in().check("anchor list:")) {
    srcArrE.clear();
    dstArrE.clear();
    while (!fieldsA.in().check("end_of_list")) {
      fieldsA.value(srcArrE.append()).text("->").value(dstArrE.append());
    }
    return;
  }
  fieldsA("src arr = ", srcArrE);
  fieldsA("dst arr = ", dstArrE);
  if (fieldsA.reading() && srcArrE.size() != dstArrE.size())
    fieldsA.error("%s: arrays of unequal size", classId().name());
}

float vlf_AngleMap::map(float angleA) const {
  const int32 size = srcArrE.size();
  if (size == 0) return angleA;
  const float angle = std::abs(angleA);
  const int32 next = static_cast<int32>(std::upper_bound(srcArrE.begin(), srcArrE.end(), angle) - srcArrE.begin());
  const float srcBelow = next > 0 ? srcArrE[next - 1] : 0, dstBelow = next > 0 ? dstArrE[next - 1] : 0;
  const float srcAbove = next < size ? srcArrE[next] : 90, dstAbove = next < size ? dstArrE[next] : 90;
  const float part = srcAbove == srcBelow ? 0 : (angle - srcBelow) / (srcAbove - srcBelow);
  const float mapped = static_cast<float>(dstAbove * part + dstBelow * (1.0 - part));
  return angleA > 0 ? mapped : -mapped;
}
