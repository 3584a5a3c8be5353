#pragma once

#include "images/eim/ByteImage.h"
#include "mathematics/egp/SpatialGraph.h"

// Finds the landmarks of a face with bit features, near the places where a graph has them. One caller at a time.
class vbf_LocalDetector : public ebs_Object {
  ebs_ABSTRACT_CLASS(vbf_LocalDetector);

  vbf_LocalDetector() = default;
  vbf_LocalDetector(const vbf_LocalDetector&) = default;

  // Makes outGraphA the landmarks and returns the confidence. Both graphs may be the same.
  virtual float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const = 0;
  // How strongly each landmark was found in the last call; below 0 when it was not. Not every detector knows.
  virtual ebs_FloatArr actArr() const {
    throw ert_Error("%s:\nFunction is not implemented", "const ebs_FloatArr& vbf_LocalDetector::actArr() const");
  }

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
