#pragma once

#include "recognition/vcv/Creators.h"
#include "recognition/vqc/Relators.h"

// Scalar quantisation: turns chosen elements of a feature vector into small integers, each by its own ascending
// thresholds. The number of thresholds that an element reaches is its value.
class vqc_Quantizer : public ebs_Object {
  ebs_CLASS(vqc_Quantizer);

  void fields(ebs_Fields& fieldsA) override;
  // Sets the values. An empty vector gives 0 for each. Throws for settings that don't fit each other or the vector.
  void map(const ets_FloatVec& fVecA, vqc_Cue& cueA) const;

  ebs_RefTo<ets_VectorMap> vecMapE;  // what is quantized is its result
  int32 qtmExpE = 0;                 // the bits of a value
  ebs_IntArr idxArrE;                // the elements
  ebs_FloatArr thrArrE;              // their thresholds: 2^bits - 1 for each

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// How many of the 2^bitsA - 1 ascending thresholds the value reaches.
uint32 vqc_quantizeValue(float valueA, const float* thresholdsA, int32 bitsA);

// Makes quantised templates of faces in gray pictures.
class vqc_CueCreator : public vcv_CueCreator {
  ebs_CLASS(vqc_CueCreator);

  void fields(ebs_Fields& fieldsA) override;

  const ebs_ClassId& cueClass() const override { return cuePidE; }
  const ebs_ClassId& imageClass() const override;
  int32 templateId() const override { return cueFormatIdE; }
  void process(const eim_Image& imageA, const egp_SpatialGraph& graphA, float scoreA, evc_Cue& cueA) const override;

  ebs_RefTo<vcv_FeatureVectorCreator> fvcE;
  ebs_RefTo<vqc_Quantizer> qtzE;
  ebs_RefTo<evc_Relator> relE;  // the relator of such templates, which finds their norm; 1 without it
  int32 cueFormatIdE = 0;
  ebs_ClassId cuePidE = vqc_Cue::staticClassId();  // or vqc_AdvancedCue
};

// The vector of a face as a template. Without a relator the norm is 1.
vqc_Cue vqc_quantizedFace(const vqc_Quantizer& quantizerA, const ets_FloatVec& vecA, const eim_Image& imageA,
                          int32 formatIdA, const vqc_Relator* relatorPtrA);
