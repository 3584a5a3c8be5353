#pragma once

#include "recognition/vfr/FaceFinder.h"

// Finds the faces in each image with any vde_Detector, also turned ones: those that the detector does not find by
// itself it looks for in turned images. These must be grey and whole.
//
// More commands:
//   "set range"         float minimum, maximum: the distance between the detector's reference landmarks, in pixels
//   "set region"        int32 xMin, yMin, xMax, yMax: where to look; an empty region is the whole image
//   "set sensitivity"   float
//   "set max objects"   int32; only precision detectors know what to do with it
class vfr_VdeFaceFinder : public vfr_FaceFinder {
  ebs_CLASS(vfr_VdeFaceFinder);

  void fields(ebs_Fields& fieldsA) override;
  bool canExecute(const ebs_String& commandA) const override;

 protected:
  bool run(const ebs_String& commandA, const void* argPtrA, const char* signatureA) override;
  void inProcess() const override;
  void outProcess() const override;

 private:
  vde_Detector& detector(const char* signatureA) const;

  bool allowColorE = false;
  bool placeGraphListIntoDcrE = false;  // each result also has the landmarks of all faces, under epi_GRAPH_LIST
  ets_IntRect scanRegionE;
};
