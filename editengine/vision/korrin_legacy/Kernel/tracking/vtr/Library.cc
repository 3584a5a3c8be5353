#include "tracking/vtr/Library.h"

#include "cues/egc/Library.h"
#include "tracking/epi/Library.h"
#include "tracking/vde/Library.h"
#include "tracking/vtr/Filter.h"
#include "tracking/vtr/Range.h"
#include "tracking/vtr/Revisor.h"

ebs_Object* vtr_create(uint32 classIdA) {
  ebs_Factory factory("vtr", classIdA);
  factory.make<vtr_KalmanScalarFilter>();
  factory.make<vtr_Range>();
  factory.make<vtr_RigidFilter>();
  factory.make<vtr_RigidPlanarFilter>();
  factory.make<vtr_ScanRevisor>();
  return factory.object();
}

void vtr_initLib() { static const ebs_Library library("vtr", vtr_create, {epi_initLib, egc_initLib, vde_initLib}); }
