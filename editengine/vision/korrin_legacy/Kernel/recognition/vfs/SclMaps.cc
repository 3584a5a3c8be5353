#include "recognition/vfs/SclMaps.h"

void vfs_KernelScalarMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("kernel = ", kernelE);
  fieldsA("vec =    ", vecE);
}

void vfs_CascadeMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("map arr = ", mapArrE);
  fieldsA("thr arr = ", thrArrE);
}

float vfs_CascadeMap::map(const ets_FloatVec& vecA) const {
  const int32 stages = mapArrE.size();
  if (stages == 0) return 1;
  if (thrArrE.size() < stages) throw ert_Error("vfs_CascadeMap: %i thresholds are too few", thrArrE.size());
  float sum = 0;
  for (int32 i = 0; i < stages; ++i) {
    const float margin = (mapArrE[i].map(vecA) - thrArrE[i]) * 0.5f;
    if (margin < 0) return (sum - stages) / stages;
    sum += margin;
  }
  return sum / stages;
}

void vfs_Hist2DScalarMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("vx =         ", vxE);
  fieldsA("vy =         ", vyE);
  fieldsA("tx =         ", txE);
  fieldsA("ty =         ", tyE);
  fieldsA("conf image = ", confImageE);
}

float vfs_Hist2DScalarMap::map(const ets_FloatVec& vecA) const {
  if (confImageE.size() == 0 || std::max(vxE.size(), vyE.size()) > vecA.size()) {
    throw ert_Error("vfs_Hist2DScalarMap: no confidence for a vector of %i elements", vecA.size());
  }
  const auto position = [&vecA](const ets_FloatVec& axisA, float middleA, int32 sideA) {
    const float place = (ebs_dotProduct(axisA.data(), vecA.data(), axisA.size()) - middleA + 1) * 0.5f;
    return std::clamp(ebs_round(place * (sideA - 1)), 0, sideA - 1);
  };
  return confImageE.row(position(vyE, tyE, confImageE.height()))[position(vxE, txE, confImageE.width())] / 256.0f;
}
