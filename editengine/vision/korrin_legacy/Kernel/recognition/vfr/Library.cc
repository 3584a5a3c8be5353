#include "recognition/vfr/Library.h"

#include "foundation/vbs/Library.h"
#include "network_detectors/vbf/Library.h"
#include "patch_detectors/vpf/Library.h"
#include "recognition/vcv/Library.h"
#include "recognition/vfr/ClusterRelators.h"
#include "recognition/vfr/Converters.h"
#include "recognition/vfr/Fused.h"
#include "recognition/vfr/LiveCheckModule.h"
#include "recognition/vfr/MultiPoseFaceDetector.h"
#include "recognition/vfr/QualityFilter.h"
#include "recognition/vfr/Relators.h"
#include "recognition/vfr/SivCue.h"
#include "recognition/vfr/SowGrowClusterers.h"
#include "recognition/vfr/SowGrowRelators.h"
#include "recognition/vfr/ToolkitGraphCreator.h"
#include "recognition/vfr/VbfFaceFinder.h"
#include "recognition/vfr/VbfLandmarker.h"
#include "recognition/vfr/VdeFaceFinder.h"
#include "recognition/vfr/VdeLandmarker.h"
#include "recognition/vfr/VectorCreators.h"
#include "recognition/vfs/Library.h"
#include "tracking/epi/Library.h"
#include "tracking/vde/Library.h"

ebs_Object* vfr_create(uint32 classIdA) {
  ebs_Factory factory("vfr", classIdA);
  factory.make<vfr_AdvancedSowGrowRelator>();
  factory.make<vfr_SimMapClusterRelator>();
  factory.make<vfr_SowGrowClusterRelator>();
  factory.make<vfr_SowGrowClusterer>();
  factory.make<vfr_SowGrowStampClusterer>();
  factory.make<vfr_StdClusterRelator>();
  factory.make<vfr_MultiPoseFaceDetector>();
  factory.make<vfr_AdvancedConverter>();
  factory.make<vfr_Converter>();
  factory.make<vfr_DirectFeatureVectorCreator>();
  factory.make<vfr_FeatureVectorCreatorArr>();
  factory.make<vfr_FusedConverter>();
  factory.make<vfr_FusedCue>();
  factory.make<vfr_FusedRelator>();
  factory.make<vfr_GaborFeatureVectorCreator>();
  factory.make<vfr_GradPhaseFeatureVectorCreator>();
  factory.make<vfr_GroupCue>();
  factory.make<vfr_GroupRelator>();
  factory.make<vfr_HighResFeatureVectorCreator>();
  factory.make<vfr_LiveCheckModule>();
  factory.make<vfr_QualityFilter>();
  factory.make<vfr_ScalarMapRelator>();
  factory.make<vfr_SdkRelator>();
  factory.make<vfr_SivCue>();
  factory.make<vfr_ToolkitGraphCreator>();
  factory.make<vfr_VbfFaceFinder>();
  factory.make<vfr_VbfLandmarker>();
  factory.make<vfr_VdeFaceFinder>();
  factory.make<vfr_VdeLandmarker>();
  return factory.object();
}

void vfr_initLib() {
  static const ebs_Library library(
      "vfr", vfr_create, {vbs_initLib, vfs_initLib, vde_initLib, epi_initLib, vbf_initLib, vpf_initLib, vcv_initLib});
}
