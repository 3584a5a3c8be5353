#include "network_detectors/vbf/ScanDetector.h"

void vbf_ScanDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(104, staticClassId());
  fieldsA("patch width =   ", patchWidthE);
  fieldsA("patch height =  ", patchHeightE);
  fieldsA("min def scale = ", defaultRangeE.minScale);
  fieldsA("max def scale = ", defaultRangeE.maxScale);
  fieldsA("scale step =    ", scaleStepE);
  fieldsA("overlap thr =   ", overlapThrE);
  fieldsA("border width =  ", borderWidthE, 101);
  fieldsA("border height = ", borderHeightE, 101);
  fieldsA("bit param =     ", bitParamE);
  fieldsA("feature =       ", featureE);
  fieldsA("ref graph = ", refGraphE);
  fieldsA("ref id 1 =  ", refId1E, 102);
  fieldsA("ref id 2 =  ", refId2E, 102);
  fieldsA("pre scan stride = ", preScanStrideE, 103);
  fieldsA("pre scan level =  ", preScanLevelE, 103);
  fieldsA("pre filter = ", preFilterE, 104);
  if (fieldsA.writing()) return;
  rangeE.reset();
  scanner().checkIntegrity();
  if (preScanStrideE > INT16_MAX) fieldsA.error("pre scan stride = %i", preScanStrideE);
  if (featureE) stages();
}

const vbf_Feature* vbf_ScanDetector::firstFeature() const {
  const auto* const features = dynamic_cast<const ebs_ObjectCollection*>(featureE.ptr());
  if (!features) return dynamic_cast<const vbf_Feature*>(featureE.ptr());
  return features->size() > 0 ? dynamic_cast<const vbf_Feature*>(&features->object(0)) : nullptr;
}

int32 vbf_ScanDetector::width() const {
  const vbf_Feature* const feature = firstFeature();
  return patchWidthE != -1 ? patchWidthE : feature ? feature->patchWidth() : 0;
}

int32 vbf_ScanDetector::height() const {
  const vbf_Feature* const feature = firstFeature();
  return patchHeightE != -1 ? patchHeightE : feature ? feature->patchHeight() : 0;
}

std::vector<vbf_Stage> vbf_ScanDetector::stages() const {
  static constexpr char kSignature[] = "void vbf_ScanDetector::init() const";
  std::vector<vbf_Stage> stages = vbf_stages(featureE, bitParamE, kSignature);
  const auto check = [](bool conditionA, const char* reasonA) {
    if (!conditionA) throw ert_Error("%s:\n%s", kSignature, reasonA);
  };
  check(width() > 0, "patch width not specified");
  check(height() > 0, "patch height not specified");
  for (const vbf_Stage& stage : stages) {
    check(stage.featureE->patchWidth() <= width(), "patch width inconsistent");
    check(stage.featureE->patchHeight() <= height(), "patch height inconsistent");
  }
  return stages;
}

vbf_Scanner vbf_ScanDetector::scanner() const {
  const Range range = rangeE.value_or(defaultRangeE);
  vbf_Scanner scanner;
  scanner.patchWidthE = width();
  scanner.patchHeightE = height();
  scanner.minScaleE = range.minScale;
  scanner.maxScaleE = range.maxScale;
  scanner.scaleStepE = scaleStepE;
  scanner.borderWidthE = borderWidthE;
  scanner.borderHeightE = borderHeightE;
  scanner.preFilterE = preFilterE;
  return scanner;
}

bool vbf_ScanDetector::changeRange(float minDistA, float maxDistA) {
  const float distance = refGraph().nodeDistance(refId1E, refId2E);
  if (!(distance > 0)) {
    throw ert_Error("%s:\nCould not determine reference distance in reference graph",
                    "void vbf_ScanDetector::setRange( float minDistA, float maxDistA )");
  }
  rangeE = {std::max(1.0f, std::min(minDistA, maxDistA) / distance), maxDistA / distance};
  return true;
}

int32 vbf_ScanDetector::process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const {
  vbf_Scanner scanner = this->scanner();
  vbf_Search search(scanner, stages());
  scanner.assign(byteImage(imageA), regionA);
  do {
    search.scan(preScanStrideE, preScanLevelE);
    search.confirm(1);
    search.finishScale(overlapThrE);
  } while (!scanner.positions().isEmpty() && scanner.nextScale());
  infoArrA = search.detections();
  return infoArrA.size();
}

int32 vbf_ScanDetector::verify(const eim_ByteImage& imageA, const vde_DetInfoArr& candidatesA,
                               vde_DetInfoArr& infoArrA) const {
  const vde_DetInfoArr candidates = candidatesA;  // infoArrA may be the same
  infoArrA.size(0);
  if (candidates.size() == 0) return 0;
  vbf_Scanner scanner = this->scanner();
  vbf_Search search(scanner, stages());
  scanner.minScaleE = candidates[0].ulsE.z;
  scanner.assign(imageA);
  for (int32 i = 0; i < candidates.size();) {
    const float scale = candidates[i].ulsE.z;
    if (scale < scanner.scale()) {
      throw ert_Error("%s:\nScales in inUlsArrA are not sorted in ascending order",
                      "int32 vbf_ScanDetector::process( const eim_ByteImage& imageA, const ets_Float3DVecArr& "
                      "inUlsArrA, ets_Float3DVecArr& outUlsArrA, ebs_FloatArr& outActArrA ) const");
    }
    const bool isPossible = scanner.goToScale(scale);
    do {
      if (isPossible) search.add(scanner.position(candidates[i].ulsE));
    } while (++i < candidates.size() && candidates[i].ulsE.z == scale);
    search.confirm(0);
    search.finishScale(overlapThrE);
  }
  infoArrA = search.detections();
  return infoArrA.size();
}
