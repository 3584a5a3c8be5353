#include "recognition/vqc/Converter.h"

#include "recognition/vpt/SclPreCue.h"
#include "recognition/vqc/MasterGraph.h"

void vqc_Converter::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("lm ref =                     ", landmarkerE);
  fieldsA("feature vector creator ref = ", featureVectorCreatorRefE);
  fieldsA("qtz ref =                    ", qtzRefE);
  fieldsA("cue format id =              ", cueFormatIdE);
  fieldsA("norm relator ref =           ", normRelatorRefE);
  fieldsA("set confidence =             ", setConfidenceE, 102);
  fieldsA("pre cue mode =               ", processModeE, 101);
  fieldsA("pre cue creator =            ", preCueCreatorE, 101);
}

float vqc_Converter::examine(epi_CommonDCR& faceA, const evc_PreCue* preCuePtrA) const {
  if (landmarkerE && (!preCuePtrA || preCuePtrA->id() != cueFormatIdE)) runModule(*landmarkerE, faceA);
  return 0;
}

void vqc_Converter::makeTemplate(const Face& faceA, float) const {
  constexpr char kSignature[] = "void vqc_Converter::inProcess() const";
  if (!featureVectorCreatorRefE) throw ert_Error("%s:\nwrong or missing feature vector creator", kSignature);
  if (!qtzRefE) throw ert_Error("%s:\nwrong or missing vector quantizer", kSignature);
  ets_FloatVec vec;
  const eim_Image& image = faceA.image(false);
  const float confidence = featureVectorCreatorRefE->process(image, faceA.graph(), vec);
  dcr().set(epi_MAIN_VISUAL_CUE) = vqc_quantizedFace(*qtzRefE, vec, image, cueFormatIdE, normRelatorRefE.ptr());
  if (setConfidenceE) dcr().setConfidence(confidence);
}

ebs_ObjectPtr vqc_Converter::defaultPreCueCreator() const {
  const auto creator = ert_make<vpt_SclPreCueCreator>();
  creator->refGraphE = vqc_createMasterGraph();
  creator->refDistanceE = 60;
  creator->refCenterE = {0, -24, 12};
  creator->refWidthE = 200;
  creator->refHeightE = 240;
  creator->sclThrE = 1.2f;
  return creator;
}
