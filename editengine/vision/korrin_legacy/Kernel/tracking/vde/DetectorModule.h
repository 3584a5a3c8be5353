#pragma once

#include "foundation/ert/Scratch.h"
#include "tracking/epi/Module.h"
#include "tracking/vde/Commands.h"
#include "tracking/vde/Results.h"

// Runs a detector on each image and hands out what it found, one detection for each out(), the strongest first. Each
// result has its own entries for confidence (from 0 to 1), box, pose and landmarks; it is approved when the detection's
// activity is positive. After the last one, carriers are not approved and have the confidence 0.
//
// Commands and their arguments; the settings after "set region" only when the model allows the change:
//   "set range", "set scale range"   float minimum, maximum: the distance between the detector's reference landmarks
//   "set region"                     int32 xMin, yMin, xMax, yMax: where to look; an empty region is the whole image
//   "set roll"                       float a: rolls from -a to a degrees
//   "set roll range", "set pan range", "set tilt range"   float minimum, maximum in degrees
//   "set sensitivity"                float
//   "set max objects"                float
// All return null. Without a detector, all but "set region" throw.
class vde_DetectorModule : public epi_Module {
  ebs_CLASS(vde_DetectorModule);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void freeWorkMemory() override;

  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override;

  ebs_ObjectRef detectorE;    // a vde_Detector
  ebs_ObjectRef sharedDataE;  // what the detector shares with other modules
  ets_IntRect scanRegionE;
  bool passColorImageE = false;
  bool allowRollChangeE = false;
  bool allowPanChangeE = false;
  bool allowTiltChangeE = false;
  bool allowSensitivityChangeE = false;
  bool allowMaxObjectsChangeE = false;

 protected:
  void inProcess() const override;
  void outProcess() const override;
  void dropResults() const override { resultsE.reset(); }

 private:
  vde_Detector& detector(const char* signatureA) const;
  // Null for "set region", and for what the module does not know or allow.
  vde_Command<vde_Detector>::Run command(const ebs_String& commandA) const;

  mutable ert_Scratch<vde_Results> resultsE;
  mutable ert_Scratch<bool> sharesDataE;  // the detector has been given the shared data
};
