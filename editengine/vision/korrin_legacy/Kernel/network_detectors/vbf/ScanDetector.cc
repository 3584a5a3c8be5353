#include "network_detectors/vbf/ScanDetector.h"

void vbf_ScanDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(104, staticClassId());
  settings(fieldsA, 100, "feature =       ");
}

void vbf_ScanDetector::settings(ebs_Fields& fieldsA, int32 firstVersionA, const char* featureLabelA) {
  fieldsA("patch width =   ", patchWidthE);
  fieldsA("patch height =  ", patchHeightE);
  fieldsA("min def scale = ", defaultRangeE.minScale);
  fieldsA("max def scale = ", defaultRangeE.maxScale);
  fieldsA("scale step =    ", scaleStepE);
  fieldsA("overlap thr =   ", overlapThrE);
  fieldsA("border width =  ", borderWidthE, firstVersionA + 1);
  fieldsA("border height = ", borderHeightE, firstVersionA + 1);
  fieldsA("bit param =     ", bitParamE);
  fieldsA(featureLabelA, featureE);
  fieldsA("ref graph = ", refGraphE);
  fieldsA("ref id 1 =  ", refId1E, firstVersionA + 2);
  fieldsA("ref id 2 =  ", refId2E, firstVersionA + 2);
  fieldsA("pre scan stride = ", preScanStrideE, firstVersionA + 3);
  fieldsA("pre scan level =  ", preScanLevelE, firstVersionA + 3);
  fieldsA("pre filter = ", preFilterE, firstVersionA + 4);
  if (fieldsA.writing()) return;
  rangeE.reset();
  scanner()->checkIntegrity();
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
  const ebs_String signature = ebs_String::fromFormat("void %s::init() const", classId().name());
  std::vector<vbf_Stage> stages = vbf_stages(featureE, bitParamE, signature.c_str());
  const auto check = [&](bool conditionA, const char* reasonA) {
    if (!conditionA) throw ert_Error("%s:\n%s", signature.c_str(), reasonA);
  };
  check(width() > 0, "patch width not specified");
  check(height() > 0, "patch height not specified");
  for (const vbf_Stage& stage : stages) {
    check(stage.featureE->patchWidth() <= width(), "patch width inconsistent");
    check(stage.featureE->patchHeight() <= height(), "patch height inconsistent");
  }
  return stages;
}

ert_TmplPtr<vbf_Scanner> vbf_ScanDetector::scanner() const {
  const Range range = rangeE.value_or(defaultRangeE);
  const ert_TmplPtr<vbf_Scanner> ptr = newScanner();
  vbf_Scanner& scanner = *ptr;
  scanner.patchWidthE = width();
  scanner.patchHeightE = height();
  scanner.minScaleE = range.minScale;
  scanner.maxScaleE = range.maxScale;
  scanner.scaleStepE = scaleStepE;
  scanner.borderWidthE = borderWidthE;
  scanner.borderHeightE = borderHeightE;
  scanner.preFilterE = preFilterE;
  return ptr;
}

bool vbf_ScanDetector::changeRange(float minDistA, float maxDistA) {
  const ebs_String signature =
      ebs_String::fromFormat("void %s::setRange( float minDistA, float maxDistA )", classId().name());
  const float distance = refDistance(refGraph(), refId1E, refId2E, signature.c_str());
  rangeE = {std::max(1.0f, std::min(minDistA, maxDistA) / distance), maxDistA / distance};
  return true;
}

int32 vbf_ScanDetector::process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const {
  const ert_TmplPtr<vbf_Scanner> scannerPtr = this->scanner();
  vbf_Scanner& scanner = *scannerPtr;
  vbf_Search search(scanner, stages());
  scanner.assign(byteImage(imageA), regionA);
  do {
    search.scan(preScanStrideE, preScanLevelE);
    search.confirm(1);
    finishScale(scanner, search);
  } while (!scanner.positions().isEmpty() && scanner.nextScale());
  infoArrA = search.detections();
  return infoArrA.size();
}

int32 vbf_ScanDetector::verify(const eim_ByteImage& imageA, const vde_DetInfoArr& candidatesA,
                               vde_DetInfoArr& infoArrA) const {
  const vde_DetInfoArr candidates = candidatesA;  // infoArrA may be the same
  infoArrA.size(0);
  if (candidates.size() == 0) return 0;
  const ert_TmplPtr<vbf_Scanner> scannerPtr = this->scanner();
  vbf_Scanner& scanner = *scannerPtr;
  vbf_Search search(scanner, stages());
  scanner.minScaleE = candidates[0].ulsE.z;
  scanner.assign(imageA);
  for (int32 i = 0; i < candidates.size();) {
    const float scale = candidates[i].ulsE.z;
    if (scale < scanner.scale()) {
      throw ert_Error(
          "int32 %s::process( const eim_ByteImage& imageA, const ets_Float3DVecArr& inUlsArrA, ets_Float3DVecArr& "
          "outUlsArrA, ebs_FloatArr& %s ) const:\nScales in inUlsArrA are not sorted in ascending order",
          classId().name(), classId() == vbf_ScanDetector::staticClassId() ? "outActArrA" : "actArrA");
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
