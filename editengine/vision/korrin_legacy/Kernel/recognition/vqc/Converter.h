#pragma once

#include "recognition/vcv/PreCueModule.h"
#include "recognition/vqc/CueCreator.h"

// Makes a vqc_Cue of each face. Faces that are stored first become a vpt_SclPreCue unless something else is set.
class vqc_Converter : public vcv_PreCueModule {
  ebs_CLASS(vqc_Converter);

  void fields(ebs_Fields& fieldsA) override;

  ebs_RefTo<vcv_FeatureVectorCreator> featureVectorCreatorRefE;
  ebs_RefTo<vqc_Quantizer> qtzRefE;
  int32 cueFormatIdE = 0;
  ebs_RefTo<vqc_Relator> normRelatorRefE;  // finds the templates' norm; 1 without it
  bool setConfidenceE = false;             // to what the creator of the vectors answers

 protected:
  int32 templateId() const override { return cueFormatIdE; }
  float examine(epi_CommonDCR& faceA, const evc_PreCue* preCuePtrA) const override;
  void makeTemplate(const Face& faceA, float scoreA) const override;
  ebs_ObjectPtr defaultPreCueCreator() const override;
};
