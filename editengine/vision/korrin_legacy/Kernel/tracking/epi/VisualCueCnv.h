#pragma once

#include "cues/evc/CueImage.h"
#include "foundation/ert/Scratch.h"
#include "tracking/epi/Converters.h"

// Describes a face by the cues at its landmarks, such as Gabor jets, and leaves them under epi_MAIN_VISUAL_CUE as an
// evc_IdCue with the image's id.
class epi_VisualCueCnv : public epi_Module {
  ebs_CLASS(epi_VisualCueCnv);

  void fields(ebs_Fields& fieldsA) override;

  ebs_ObjectRef trafoRefE;   // an evc_Trafo: makes the cues
  ebs_ObjectRef outCueRefE;  // the cue that takes them over; without one they stay the collection that the trafo makes

 protected:
  void inProcess() const override;

 private:
  // Kept for the next image, which mostly has the same size.
  mutable ert_Scratch<evc_CueImagePtr> cueImageE;
};
