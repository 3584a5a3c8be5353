#include "network_detectors/vbf/Library.h"

#include "images/eim/Library.h"
#include "network_detectors/vbf/BitParam.h"
#include "network_detectors/vbf/BlockFeatures.h"
#include "network_detectors/vbf/Cascade.h"
#include "network_detectors/vbf/LocalScanDetector.h"
#include "network_detectors/vbf/LocalScanInfo.h"
#include "network_detectors/vbf/PixelFeatures.h"
#include "network_detectors/vbf/ScanDetector.h"
#include "network_detectors/vbf/VotingFeatures.h"
#include "tracking/vde/Library.h"

ebs_Object* vbf_create(uint32 classIdA) {
  ebs_Factory factory("vbf", classIdA);
  factory.make<vbf_AdvancedLocalScanDetector>();
  factory.make<vbf_BitParam>();
  factory.make<vbf_Cascade>();
  factory.make<vbf_CoverFeature>();
  factory.make<vbf_FullFeature>();
  factory.make<vbf_I04Dns2x2Ftr>();
  factory.make<vbf_I04Dns2x4Ftr>();
  factory.make<vbf_I04Tld2x4Ftr>();
  factory.make<vbf_L00Tld1x1Ftr>();
  factory.make<vbf_L01Cpt4x4Ftr>();
  factory.make<vbf_L01Dns2x4Ftr>();
  factory.make<vbf_L01Raa2x2Ftr>();
  factory.make<vbf_L01Rao2x2Ftr>();
  factory.make<vbf_L01Roo2x2Ftr>();
  factory.make<vbf_L01Sum2x2Ftr>();
  factory.make<vbf_L01Tld1x1Ftr>();
  factory.make<vbf_L01Tld2x4Ftr>();
  factory.make<vbf_L04Cpt4x4Ftr>();
  factory.make<vbf_L04Cpt6x6Ftr>();
  factory.make<vbf_L04Dns2x2Ftr>();
  factory.make<vbf_L04Dns2x4Ftr>();
  factory.make<vbf_L04Dns3x3Ftr>();
  factory.make<vbf_L04Tld2x4Ftr>();
  factory.make<vbf_L06Dns3x3Ftr>();
  factory.make<vbf_L06Dns4x4Ftr>();
  factory.make<vbf_L06DnsNx4x4Ftr>();
  factory.make<vbf_LocalScanDetector>();
  factory.make<vbf_LocalScanInfo>();
  factory.make<vbf_LocalScanner>();
  factory.make<vbf_Loose1x8Feature>();
  factory.make<vbf_Loose2x4Feature>();
  factory.make<vbf_ScanDetector>();
  factory.make<vbf_Scanner>();
  factory.make<vbf_Sequence>();
  factory.make<vbf_W16Dns3x3Ftr>();
  factory.make<vbf_W16Dns4x4Ftr>();
  return factory.object();
}

void vbf_initLib() { static const ebs_Library library("vbf", vbf_create, {eim_initLib, vde_initLib}); }
