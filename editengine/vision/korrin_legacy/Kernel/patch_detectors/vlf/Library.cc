#include "patch_detectors/vlf/Library.h"

#include "mathematics/vop/Library.h"
#include "network_detectors/vtp/Library.h"
#include "patch_detectors/vcl/Library.h"
#include "patch_detectors/vlf/AdvancedDetector.h"
#include "patch_detectors/vlf/AngleMap.h"
#include "patch_detectors/vlf/ChannelDetector.h"
#include "patch_detectors/vlf/CompactQuadFeature.h"
#include "patch_detectors/vlf/CompactRectFeature.h"
#include "patch_detectors/vlf/CompactWaveFeature.h"
#include "patch_detectors/vlf/LocalDetector.h"
#include "patch_detectors/vlf/MclRegSclMap.h"
#include "patch_detectors/vlf/SelectiveGraphMerger.h"
#include "patch_detectors/vlf/Sequence.h"
#include "patch_detectors/vlf/SingleLocalDetector.h"
#include "patch_detectors/vlf/Tree.h"
#include "patch_detectors/vlf/TwoPointPoseEstimator.h"
#include "tracking/vde/Library.h"
#include "tracking/vtr/Library.h"

ebs_Object* vlf_create(uint32 classIdA) {
  return ebs_createOneOf<vlf_AdvancedDetector, vlf_AngleMap, vlf_Branch, vlf_ChannelArr, vlf_ChannelDetector,
                         vlf_CompactQuadFeature, vlf_CompactRectFeature, vlf_CompactWaveFeature, vlf_LocalDetector,
                         vlf_MclRegSclMap, vlf_Opinion, vlf_Patch, vlf_PatchSize, vlf_SelectiveGraphMerger,
                         vlf_Sequence, vlf_SingleLocalDetector, vlf_Specs, vlf_Tree, vlf_TwoPointPoseEstimator>(
      "vlf", classIdA);
}

void vlf_initLib() {
  static const ebs_Library library("vlf", vlf_create,
                                   {vde_initLib, vcl_initLib, vop_initLib, vtp_initLib, vtr_initLib});
}
