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

ebs_Object* vde_create(uint32 classIdA) {
  return ebs_createOneOf<vde_DetInfo, vde_DetInfoArr, vde_LocalDetectorSequence, vde_LocalDetectorPrlArr,
                         vde_LocalPoseDetector, vde_LinearPoseEstimator, vde_DetectorModule, vde_BoxParam,
                         vde_RefDistance, vde_StdGraphMerger, vde_LandmarkerModule, vde_DownscaleImageTrafo,
                         vde_StdSurfaceEstimator>("vde", classIdA);
}

void vde_initLib() {
  static const ebs_Library library("vde", vde_create, {egp_initLib, eim_initLib, epi_initLib, vbs_initLib});
}
