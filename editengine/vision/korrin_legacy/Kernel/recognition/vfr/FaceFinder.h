#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/Scratch.h"
#include "recognition/vfr/RollSearch.h"
#include "tracking/epi/Module.h"
#include "tracking/vde/Results.h"

// What the modules that find faces share. They hand out one face for each out(), the best first, with its own
// confidence (from 0 to 1), box and landmarks; it is approved when the detector accepted it. After the last one,
// carriers are not approved.
//
// Commands and their arguments, which all return null:
//   "set roll"              float a: rolls from -a to a degrees
//   "set roll step range"   float step, a: the same in other steps
class vfr_FaceFinder : public epi_Module {
 public:
  explicit vfr_FaceFinder(float rollStepA = 22.5f) : rollSearchE(rollStepA) {}

  void init() const override;
  void freeWorkMemory() override;

  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override;

 protected:
  // Executes a command of the derived class; false when it has none of this name. Messages begin with the signature.
  virtual bool run(const ebs_String& commandA, const void* argPtrA, const char* signatureA) = 0;
  void dropResults() const override { resultsE.reset(); }

  // The detector as one of this class. Throws when there is none, or one of another class; the message then ends with
  // what it must be.
  template <class Detector>
  Detector& detector(const char* signatureA, const char* neededA) const;
  // Makes the carrier the result for a face, whose pose the detector knows.
  void put(const vde_DetInfo& infoA, const ets_FloatRect& boxA, const egp_SpatialGraph& graphA) const;

  ebs_ObjectRef detectorE;
  vfr_RollSearch rollSearchE;
  mutable ert_Scratch<vde_Results> resultsE;
};

template <class Detector>
Detector& vfr_FaceFinder::detector(const char* signatureA, const char* neededA) const {
  if (!detectorE) throw ert_Error("%s:\ndetector is missing", signatureA);
  if (auto* const detector = dynamic_cast<Detector*>(detectorE.ptr())) return *detector;
  throw ert_Error("%s:\nincorrect detector attached (%s); must %s", signatureA, detectorE->classId().name(), neededA);
}
