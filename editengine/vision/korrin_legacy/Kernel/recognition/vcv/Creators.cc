#include "recognition/vcv/Creators.h"

ebs_ObjectRef vcv_CueCreator::createCue(const eim_Image& imageA, const egp_SpatialGraph& graphA, float scoreA) const {
  ebs_ObjectRef cue(cueClass());
  process(imageA, graphA, scoreA, cue.object<evc_Cue>());
  return cue;
}

void vcv_FvcCatArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("arr =     ", arrE);
  if (fieldsA.reading()) vecMapE.release();
  fieldsA.optional("vec map = ", vecMapE);
}

float vcv_FvcCatArr::process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const {
  ets_FloatVec joined, part;
  float sum = 0;
  for (int32 i = 0; i < arrE.size(); ++i) {
    sum += arrE[i].process(imageA, graphA, part);
    joined.append(part);
  }
  vecA = vecMapE ? vecMapE->map(joined) : joined;
  return arrE.size() > 0 ? sum / arrE.size() : 0;
}
