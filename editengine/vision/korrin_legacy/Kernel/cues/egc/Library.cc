#include "cues/egc/Library.h"

#include "cues/egc/CompactJets.h"
#include "cues/egc/DispRelators.h"
#include "cues/egc/GraphTrainParam.h"
#include "cues/egc/HomCueImages.h"
#include "cues/egc/NetCues.h"
#include "cues/egc/PyrCueImages.h"
#include "cues/egc/SpcCueImage.h"
#include "cues/enn/Library.h"
#include "cues/evc/Library.h"

ebs_Object* egc_create(uint32 classIdA) {
  ebs_Factory factory("egc", classIdA);
  factory.make<egc_APhBunchCue>();
  factory.make<egc_APhBunchCueArr>();
  factory.make<egc_APhBunchGraph>();
  factory.make<egc_APhCompactCueArr>();
  factory.make<egc_APhCompactCueArrRelator>();
  factory.make<egc_APhCue>();
  factory.make<egc_APhHomCueArr>();
  factory.make<egc_APhHomCueImg>();
  factory.make<egc_APhHomTrf>();
  factory.make<egc_APhPyrCueImg>();
  factory.make<egc_APhPyrTrf>();
  factory.make<egc_APhReducedCueArr>();
  factory.make<egc_APhSpcCueImg>();
  factory.make<egc_APhSpcTrf>();
  factory.make<egc_AbsCue>();
  factory.make<egc_AbsHomCueArr>();
  factory.make<egc_AbsHomCueImg>();
  factory.make<egc_AbsHomTrf>();
  factory.make<egc_AbsNetCue>();
  factory.make<egc_AbsNetCueArr>();
  factory.make<egc_AbsNetGraph>();
  factory.make<egc_AbsPyrCueImg>();
  factory.make<egc_AbsPyrTrf>();
  factory.make<egc_DispCueArrThrRelator>();
  factory.make<egc_DispCueArrThrWgtRelator>();
  factory.make<egc_DispGraphImageRelator>();
  factory.make<egc_FrqKernel>();
  factory.make<egc_FrqTrafo>();
  factory.make<egc_GaborParam>();
  factory.make<egc_NetGraphTrainParam>();
  factory.make<egc_NetIntegrator>();
  factory.make<egc_SpcKernel>();
  factory.make<egc_SpcTrafo>();
  factory.make<egc_TrainDataParam>();
  return factory.object();
}

void egc_initLib() { static const ebs_Library library("egc", egc_create, {evc_initLib, enn_initLib}); }
