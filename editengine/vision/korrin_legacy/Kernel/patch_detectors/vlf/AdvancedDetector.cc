#include "patch_detectors/vlf/AdvancedDetector.h"

#include "tracking/vde/LocalDetector.h"

void vlf_AdvancedDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(102, staticClassId());
  fieldsA("patch size =                  ", groupingE.patchSizeE);
  fieldsA("min distance =                ", minDistanceE);
  fieldsA("max distance =                ", maxDistanceE);
  fieldsA("min roll =                    ", minRollE);
  fieldsA("max roll =                    ", maxRollE);
  fieldsA("internal sensitivity =        ", internalSensitivityE, 102);
  fieldsA(fieldsA.version() < 102 ? "sensitivity =" : "external sensitivity =        ", externalSensitivityE);
  fieldsA("min variance =                ", minVarianceE);
  fieldsA("scale step =                  ", scaleStepE);
  fieldsA("border width =                ", borderE.widthE);
  fieldsA("border height =               ", borderE.heightE);
  fieldsA("border softening =            ", borderE.softeningE);
  fieldsA("use border in eff max scale = ", useBorderInEffMaxScaleE);
  fieldsA("section height =              ", sectionHeightE);
  fieldsA("overlap thr =                 ", groupingE.overlapThrE);
  fieldsA("outlier roll dev =            ", groupingE.outlierRollDevE);
  fieldsA("outlier log scale dev =       ", groupingE.outlierLogScaleDevE);
  fieldsA("outlier center dev =          ", groupingE.outlierCenterDevE);
  fieldsA("roll refinement =             ", rollRefinementE);
  fieldsA("ref graph =                   ", refGraphE);
  fieldsA("ref id 1 =                    ", refId1E);
  fieldsA("ref id 2 =                    ", refId2E);
  fieldsA("pre channels =                ", preChannelsE);
  fieldsA("main channels =               ", mainChannelsE);
  fieldsA("pan map =                     ", panMapE);
  fieldsA("tilt map =                    ", tiltMapE);
  fieldsA("local detector =              ", localDetectorE, 101);
  if (fieldsA.reading()) searchE.reset();
}

const char* vlf_AdvancedDetector::processSignature() const {
  return "int32 vlf_AdvancedDetector::process( const eim_ByteImage& imageA, const ets_IntRect& regionA, "
         "vde_DetInfoArr& "
         "infoArrA ) const";
}

bool vlf_AdvancedDetector::landmarks(const vde_DetInfo& infoA, const eim_Image* imageA, egp_SpatialGraph& graphA,
                                     float& confA) const {
  vlf_ScanDetector::landmarks(infoA, imageA, graphA, confA);
  if (imageA && localDetectorE) {
    confA = localDetectorE.object<vde_LocalDetector>().process(*imageA, graphA, graphA);
  }
  return true;
}
