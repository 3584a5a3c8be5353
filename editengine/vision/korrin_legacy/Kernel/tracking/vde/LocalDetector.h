#pragma once

#include "images/eim/ByteImage.h"
#include "mathematics/egp/SpatialGraph.h"

// Finds the landmarks of a face whose nodes already lie roughly on them. Its buffers may be mutable: one caller at a
// time.
class vde_LocalDetector : public ebs_Object {
  ebs_ABSTRACT_CLASS(vde_LocalDetector);

  vde_LocalDetector() = default;
  vde_LocalDetector(const vde_LocalDetector&) = default;

  // The pose of the head that the detector is made for: tilt and pan in degrees.
  virtual ets_Float2DVec refPose() const { return {}; }

  // Makes outGraphA the landmarks and returns the confidence. Both graphs may be the same.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const = 0;

 protected:
  // The image, for detectors that work on byte images only: throws for others.
  const eim_ByteImage& byteImage(const eim_Image& imageA) const;
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
