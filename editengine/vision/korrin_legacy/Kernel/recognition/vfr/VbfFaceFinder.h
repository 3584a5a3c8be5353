#pragma once

#include "recognition/vfr/FaceFinder.h"

class vbf_Detector;

// Finds the faces in each image with a vbf_Detector, also turned ones.
//
// One more command:
//   "set range"   float minimum, maximum: the distance between the detector's reference landmarks, in pixels
class vfr_VbfFaceFinder : public vfr_FaceFinder {
  ebs_CLASS(vfr_VbfFaceFinder);

  vfr_VbfFaceFinder() : vfr_FaceFinder(0) {}

  void fields(ebs_Fields& fieldsA) override;
  bool canExecute(const ebs_String& commandA) const override;

 protected:
  bool run(const ebs_String& commandA, const void* argPtrA, const char* signatureA) override;
  void inProcess() const override;
  void outProcess() const override;

 private:
  vbf_Detector& detector(const char* signatureA) const;
};
