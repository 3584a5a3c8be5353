#include "tracking/vde/Library.h"

#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"
#include "mathematics/egp/Library.h"
#include "tracking/epi/Library.h"
#include "tracking/vde/BoxParam.h"
#include "tracking/vde/DetectorModule.h"
#include "tracking/vde/Estimators.h"
#include "tracking/vde/ImageTrafo.h"
#include "tracking/vde/LandmarkerModule.h"
#include "tracking/vde/LocalDetectorSequence.h"
#include "tracking/vde/LocalPoseDetector.h"
#include "tracking/vde/Pose.h"
#include "tracking/vde/RefDistance.h"
#include "tracking/vde/StdGraphMerger.h"
#include "tracking/vde/TrackerModule.h"

ebs_Object* vde_create(uint32 classIdA) {
  ebs_Factory factory("vde", classIdA);
  factory.make<vde_BoxParam>();
  factory.make<vde_DetInfo>();
  factory.make<vde_DetInfoArr>();
  factory.make<vde_DetectorModule>();
  factory.make<vde_DownscaleImageTrafo>();
  factory.make<vde_LandmarkerModule>();
  factory.make<vde_LinearPoseEstimator>();
  factory.make<vde_LocalDetectorPrlArr>();
  factory.make<vde_LocalDetectorSequence>();
  factory.make<vde_LocalPoseDetector>();
  factory.make<vde_RefDistance>();
  factory.make<vde_StdGraphMerger>();
  factory.make<vde_StdSurfaceEstimator>();
  factory.make<vde_TrackInfoArr>();
  factory.make<vde_TrackerModule>();
  return factory.object();
}

void vde_initLib() {
  static const ebs_Library library("vde", vde_create, {egp_initLib, eim_initLib, epi_initLib, vbs_initLib});
}
