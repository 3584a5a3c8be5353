#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/Scratch.h"
#include "network_detectors/vbf/Detector.h"
#include "recognition/vfr/RollSearch.h"
#include "tracking/epi/Module.h"
#include "tracking/vde/Results.h"

// Finds the faces in each image with a vbf_Detector, also turned ones, and hands out one for each out(), the best
// first. Each has its own confidence (from 0 to 1), box and landmarks; it is approved when the detector accepted it.
// After the last one, carriers are not approved.
//
// Commands and their arguments, which all return null:
//   "set range"             float minimum, maximum: the distance between the detector's reference landmarks, in pixels
//   "set roll"              float a: rolls from -a to a degrees
//   "set roll step range"   float step, a: the same in other steps
class vfr_VbfFaceFinder : public epi_Module {
  ebs_CLASS(vfr_VbfFaceFinder);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void freeWorkMemory() override;

  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override;

 protected:
  void inProcess() const override;
  void outProcess() const override;
  void dropResults() const override { resultsE.reset(); }

 private:
  vbf_Detector& detector(const char* signatureA) const;

  ebs_ObjectRef detectorE;
  vfr_RollSearch rollSearchE;
  mutable ert_Scratch<vde_Results> resultsE;
};
