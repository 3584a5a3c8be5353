#pragma once

#include "foundation/ert/Scratch.h"
#include "tracking/vde/BoxParam.h"
#include "tracking/vde/Detector.h"
#include "tracking/vde/RefDistance.h"

// Measures the landmarks of a tracked face anew, so that a tracker does not drift away from it.
class vtr_Revisor : public ebs_Object {
  ebs_ABSTRACT_CLASS(vtr_Revisor);

  vtr_Revisor() = default;
  vtr_Revisor(const vtr_Revisor&) = default;

  // A revisor that needs a detector uses the tracker's, which sets it and keeps it alive.
  virtual bool needsDetector() const { return false; }
  virtual vde_Detector* detector() const { return nullptr; }
  virtual void setDetector(vde_Detector*) {}

  // Makes outGraphA the landmarks that it finds near inGraphA and returns their confidence. It is not positive when the
  // face is lost; outGraphA may be anything then.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const = 0;

  // False when the revisor has none.
  virtual bool setSensitivity(float) { return false; }
  // As for trackers.
  virtual void attachSharedData(ebs_Object&) {}
  virtual void detachSharedData(ebs_Object&) {}
};

// Runs the detector in a window around the face, for nearly the same size and pose. The detector keeps these ranges:
// whoever uses it for something else sets them again.
class vtr_ScanRevisor : public vtr_Revisor {
  ebs_CLASS(vtr_ScanRevisor);

  void fields(ebs_Fields& fieldsA) override;

  bool needsDetector() const override { return true; }
  vde_Detector* detector() const override { return *detectorE; }
  void setDetector(vde_Detector* detectorPtrA) override { detectorE = detectorPtrA; }

  // The strongest detection. 0 when the detector gives none at all; -1 when it finds nothing, or when the landmarks
  // tell no size or lie outside the image, so that there is nothing to look for.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override;
  bool setSensitivity(float sensitivityA) override;

  vde_BoxParam regionE;          // the window
  vde_RefDistance refDistanceE;  // the distance that the detector takes for the size
  float sizeRatioE = 0;          // of the greatest size to look for to the smallest
  float rollRangeE = 0;          // in degrees, around the present roll
  float panRangeE = 0;
  float sensitivityE = 0;

 private:
  ert_Scratch<vde_Detector*> detectorE;
};
