#pragma once

#include "patch_detectors/vlf/Library.h"
#include "tracking/epi/ModuleList.h"
#include "tracking/vde/TrackerModule.h"
#include "tracking/vtr/MultiTracker.h"

// For tests: the tracker of the model film_module.txt. The landmarks of its faces are the eyes, with the ids 0 and 1.
inline vtr_MultiTracker vtr_testTracker() {
  vlf_initLib();
  epi_ModuleList model;
  model.readFile(FACE_TEST_DATA "/cascades/film_module.txt");
  return dynamic_cast<vde_TrackerModule&>(model.module(0)).trackerE.object<vtr_MultiTracker>();
}

// The parts with which it follows each face.
inline const vtr_StdTrack& vtr_trackOf(const vtr_MultiTracker& trackerA) {
  return dynamic_cast<const vtr_StdTrack&>(*trackerA.trackE);
}
