#include "patch_detectors/vpf/Library.h"

#include "network_detectors/vbf/Library.h"
#include "patch_detectors/vpf/CompactRectFeature.h"
#include "patch_detectors/vpf/EigenShapeMap.h"
#include "patch_detectors/vpf/LocalDetector.h"
#include "patch_detectors/vpf/LocalScanner.h"
#include "patch_detectors/vpf/PixelFeatures.h"
#include "patch_detectors/vpf/PoseFeature.h"
#include "patch_detectors/vpf/RectFeature.h"
#include "patch_detectors/vpf/RollEstimator.h"
#include "patch_detectors/vpf/SatDetector.h"
#include "patch_detectors/vpf/ScanDetector.h"
#include "patch_detectors/vpf/Sequence.h"

ebs_Object* vpf_create(uint32 classIdA) {
  ebs_Factory factory("vpf", classIdA);
  factory.make<vpf_CompactRectFeature>();
  factory.make<vpf_EigenShapeMap>();
  factory.make<vpf_FourierFeature>();
  factory.make<vpf_GlpFeature>();
  factory.make<vpf_LocalDetector>();
  factory.make<vpf_LocalScanner>();
  factory.make<vpf_LogisticFeature>();
  factory.make<vpf_NdpFeature>();
  factory.make<vpf_PixelFeature>();
  factory.make<vpf_PoseFeature>();
  factory.make<vpf_PyramidSatDetector>();
  factory.make<vpf_PyramidSatFeature>();
  factory.make<vpf_RectFeature>();
  factory.make<vpf_RollEstimator>();
  factory.make<vpf_Sample>();
  factory.make<vpf_SatDetector>();
  factory.make<vpf_SatFeature>();
  factory.make<vpf_SatScanner>();
  factory.make<vpf_ScanDetector>();
  factory.make<vpf_Scanner>();
  factory.make<vpf_Sequence>();
  return factory.object();
}

void vpf_initLib() { static const ebs_Library library("vpf", vpf_create, {vbf_initLib}); }
