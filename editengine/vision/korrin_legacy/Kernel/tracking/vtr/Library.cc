#include "tracking/vtr/Library.h"

#include "cues/egc/Library.h"
#include "tracking/epi/Library.h"
#include "tracking/vde/Library.h"
#include "tracking/vtr/Filter.h"
#include "tracking/vtr/Flow.h"
#include "tracking/vtr/MultiTracker.h"
#include "tracking/vtr/Range.h"
#include "tracking/vtr/Revisor.h"
#include "tracking/vtr/StdTracker.h"
#include "tracking/vtr/Track.h"

ebs_Object* vtr_create(uint32 classIdA) {
  ebs_Factory factory("vtr", classIdA);
  factory.make<vtr_GaborFlow>();
  factory.make<vtr_KalmanScalarFilter>();
  factory.make<vtr_MultiTracker>();
  factory.make<vtr_Range>();
  factory.make<vtr_RigidFilter>();
  factory.make<vtr_RigidPlanarFilter>();
  factory.make<vtr_ScanRevisor>();
  factory.make<vtr_StdTrack>();
  factory.make<vtr_StdTracker>();
  return factory.object();
}

void vtr_initLib() { static const ebs_Library library("vtr", vtr_create, {epi_initLib, egc_initLib, vde_initLib}); }
