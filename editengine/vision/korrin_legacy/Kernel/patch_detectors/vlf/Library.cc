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
#include "patch_detectors/vlf/HitLogger.h"
#include "patch_detectors/vlf/Sequence.h"
#include "patch_detectors/vlf/TiledDetector.h"
#include "patch_detectors/vlf/TracerRevisor.h"
#include "patch_detectors/vlf/Tree.h"
#include "patch_detectors/vlf/local/BinClassifier.h"
#include "patch_detectors/vlf/local/LocalDetector.h"
#include "patch_detectors/vlf/local/LocalTopologyLayerDetector.h"
#include "patch_detectors/vlf/local/MclRegSclMap.h"
#include "patch_detectors/vlf/local/MultiClassifier.h"
#include "patch_detectors/vlf/local/PatchImageTrafo.h"
#include "patch_detectors/vlf/local/SelectiveGraphMerger.h"
#include "patch_detectors/vlf/local/SingleLocalDetector.h"
#include "patch_detectors/vlf/local/TwoPointPoseEstimator.h"
#include "tracking/vde/Library.h"
#include "tracking/vtr/Library.h"

ebs_Object* vlf_create(uint32 classIdA) {
  ebs_Factory factory("vlf", classIdA);
  factory.make<vlf_AdvancedDetector>();
  factory.make<vlf_AngleMap>();
  factory.make<vlf_BinClassifier>();
  factory.make<vlf_BinSymClassifier>();
  factory.make<vlf_Branch>();
  factory.make<vlf_ChannelArr>();
  factory.make<vlf_ChannelDetector>();
  factory.make<vlf_CompactQuadFeature>();
  factory.make<vlf_CompactRectFeature>();
  factory.make<vlf_CompactWaveFeature>();
  factory.make<vlf_Hit>();
  factory.make<vlf_HitLogger>();
  factory.make<vlf_LocalDetector>();
  factory.make<vlf_LocalTopologyLayer>();
  factory.make<vlf_LocalTopologyLayerDetector>();
  factory.make<vlf_MclRegSclMap>();
  factory.make<vlf_MultiClassifier>();
  factory.make<vlf_Opinion>();
  factory.make<vlf_Patch>();
  factory.make<vlf_PatchImageTrafo>();
  factory.make<vlf_PatchSize>();
  factory.make<vlf_SelectiveGraphMerger>();
  factory.make<vlf_Sequence>();
  factory.make<vlf_SingleLocalDetector>();
  factory.make<vlf_Specs>();
  factory.make<vlf_TiledDetector>();
  factory.make<vlf_TracerRevisor>();
  factory.make<vlf_Tree>();
  factory.make<vlf_TwoPointPoseEstimator>();
  factory.make<vlf_WayPoint>();
  return factory.object();
}

void vlf_initLib() {
  static const ebs_Library library("vlf", vlf_create,
                                   {vde_initLib, vcl_initLib, vop_initLib, vtp_initLib, vtr_initLib});
}
