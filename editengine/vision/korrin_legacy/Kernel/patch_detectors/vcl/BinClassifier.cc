#include "patch_detectors/vcl/BinClassifier.h"

#include "patch_detectors/vcl/ClassifierModules.h"

void vcl_MultiBinClassifier::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("classifier arr = ", classifierArrE);
    fieldsA("scalar map =     ", scalarMapE);
    fieldsA("class tag = ", classTagE);
  });
  if (fieldsA.writing()) return;
  for (int32 i = 0; i < classifierArrE.size(); ++i) {
    const auto* const module = dynamic_cast<const vcl_BinClassifierModule*>(classifierArrE[i].ptr());
    if (module) classifierArrE[i] = ebs_ObjectRef(module->classifierE);
  }
}

float vcl_MultiBinClassifier::process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  const auto& map = scalarMapE.object<ets_ScalarMap>();
  ets_FloatVec scores(classifierArrE.size());
  for (int32 i = 0; i < scores.size(); ++i) {
    scores[i] = classifierArrE[i].object<vcl_BinClassifier>().process(imageA, graphA);
  }
  return map.map(scores);
}
