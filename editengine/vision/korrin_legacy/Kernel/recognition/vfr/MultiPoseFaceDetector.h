#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "recognition/vfr/FaceFinder.h"

class vpf_PyramidSatDetector;

// Finds faces in several poses with a vpf_PyramidSatDetector, each of whose channels looks for some poses. Of
// detections that overlap one is kept, frontal ones first.
//
// More commands:
//   "set range"    float minimum, maximum: the distance between each channel's reference landmarks, in pixels; a
//                  maximum of 0 or less is as far as the image allows
//   "set region"   int32 xMin, yMin, xMax, yMax: where to look; an empty region is the whole image
class vfr_MultiPoseFaceDetector : public vfr_FaceFinder {
  ebs_CLASS(vfr_MultiPoseFaceDetector);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  bool canExecute(const ebs_String& commandA) const override;

 protected:
  bool run(const ebs_String& commandA, const void* argPtrA, const char* signatureA) override;
  void inProcess() const override;
  void outProcess() const override;

 private:
  vpf_PyramidSatDetector& detector(const char* signatureA) const;
  vde_DetInfoArr mergePoses(const vde_DetInfoArr& infosA, const vde_Detector& detectorA) const;

  ebs_FloatArr refDistanceScaleE;  // a factor on the minimum for each channel; without effect for another number
  float overlapThresholdE = 0.25f;
  float frontalAdjustFactorE = 2;  // on the activity of frontal faces, where they compete
  ets_IntRect scanRegionE;
  bool frontalTakeOverE = false;  // frontal faces replace the others even when they are weaker
  float minRefDistanceE = 0;
  float maxRefDistanceE = -1;

  mutable ert_Scratch<ebs_ObjectList> graphsE;  // the landmarks of all poses, by the gdx of detections
};
