#pragma once

#include "foundation/ert/Scratch.h"
#include "tracking/epi/Module.h"
#include "tracking/vde/BoxParam.h"
#include "tracking/vde/Commands.h"
#include "tracking/vde/Results.h"
#include "tracking/vde/Tracker.h"

// Gives each image to a tracker, with its time of acquisition, and hands out the tracks, one for each out(). Each has
// its own entries for confidence (from 0 to 1), box, landmarks, pose and track id; it is approved while the tracker
// holds it. After the last one, carriers are not approved and have the confidence 0.
//
// Commands and their arguments; all but the first only when the model allows the change:
//   "set range", "set scale range"   float minimum, maximum: the distance between two landmarks
//   "set region"                     int32 xMin, yMin, xMax, yMax: where to look
//   "set roll"                       float a: rolls from -a to a degrees
//   "set roll range", "set pan range", "set tilt range"   float minimum, maximum in degrees
//   "set sensitivity"                float
//   "set smoothness", "set quality"  float from 0 to 1
// All return null, whether the tracker supports the setting or not, and throw without a tracker.
class vde_TrackerModule : public epi_Module {
  ebs_CLASS(vde_TrackerModule);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void freeWorkMemory() override;
  void reset() override;

  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override;

  ebs_ObjectRef trackerE;     // a vde_Tracker
  ebs_ObjectRef sharedDataE;  // what the tracker shares with other modules
  bool passColorImageE = false;
  bool allowRegionChangeE = false;
  bool allowRollChangeE = false;
  bool allowPanChangeE = false;
  bool allowTiltChangeE = false;
  bool allowSensitivityChangeE = false;
  bool allowSmoothnessChangeE = false;
  bool allowQualityChangeE = false;
  vde_BoxParam boxParamE;

 protected:
  void inProcess() const override;
  void outProcess() const override;
  void dropResults() const override { resultsE.reset(); }

 private:
  vde_Tracker& tracker(const char* signatureA) const;
  // Null for "set region", and for what the module does not know or allow.
  vde_Command<vde_Tracker>::Run command(const ebs_String& commandA) const;

  mutable ert_Scratch<vde_ResultsOf<vde_TrackInfoArr>> resultsE;
  mutable ert_Scratch<bool> sharesDataE;  // the tracker has been given the shared data
};
