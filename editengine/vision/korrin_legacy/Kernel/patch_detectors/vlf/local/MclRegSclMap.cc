#include "patch_detectors/vlf/local/MclRegSclMap.h"

#include <cmath>

void vlf_MclRegSclMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("pre map =   ", preMapE);
  fieldsA("order =     ", orderE);
  fieldsA("vec =       ", vecE);
  fieldsA("map offs =  ", mapOffsE);
  fieldsA("use exp =   ", useExpE);
  fieldsA("fix offs =  ", fixOffsE);
  fieldsA("min out =   ", minOutE);
  fieldsA("max out =   ", maxOutE);
}

float vlf_MclRegSclMap::map(const ets_FloatVec& vecA) const {
  const float sum = preMapE ? fPrd(preMapE.object<ets_VectorMap>().map(vecA), vecE) : fPrd(vecA, vecE);
  const float value = useExpE ? static_cast<float>(std::exp(double(sum + mapOffsE))) : sum + mapOffsE;
  return std::min(std::max(value - fixOffsE, minOutE), maxOutE);
}

float vlf_MclRegSclMap::fPrd(const ets_FloatVec& inVecA, const ets_FloatVec& refVecA) const {
  if (orderE < 0 || int64(orderE) * inVecA.size() != refVecA.size()) {
    throw ert_Error("%s:\nrefVecA has incorrect size",
                    "float vlf_MclRegSclMap::fPrd( const ets_FloatVec& inVecA, const ets_FloatVec& refVecA ) const");
  }
  double sum = 0;
  const float* coefficient = refVecA.begin();
  for (const float x : inVecA) {
    float power = x;
    for (int32 k = 0; k < orderE; ++k, power *= x) sum += power * *coefficient++;
  }
  return static_cast<float>(sum);
}
