#pragma once

#include "recognition/vcv/Creators.h"

// The creators that this library's converters take: those of this library and of `vfv`.
class vfr_FeatureVectorCreator : public vcv_FeatureVectorCreator {
  ebs_ABSTRACT_CLASS(vfr_FeatureVectorCreator);

  vfr_FeatureVectorCreator() = default;
  vfr_FeatureVectorCreator(const vfr_FeatureVectorCreator&) = default;

  // How many numbers each place in the face gives; -1 when the creator samples no jets.
  virtual int32 jetSize() const { return -1; }
};
