#include "patch_detectors/vpf/ScanDetector.h"

#include <cmath>

void vpf_Scanner::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  settings(fieldsA, 0);
}

void vpf_ScanDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  settings(fieldsA, 0, "bit feature =   ");
  fieldsA("patch feature = ", patchFeatureE);
  if (fieldsA.writing() || !patchFeatureE) return;
  if (patchFeatureE->patchWidth() > width() || patchFeatureE->patchHeight() > height()) {
    fieldsA.error("the patch feature is larger than the patch");
  }
}

bool vpf_ScanDetector::convertFrom(const ebs_Object& objectA) {
  const auto* const detector = dynamic_cast<const vbf_ScanDetector*>(&objectA);
  if (!detector) return false;
  vbf_ScanDetector::operator=(*detector);
  patchWidthE = detector->width();
  patchHeightE = detector->height();
  rangeE.reset();
  patchFeatureE.release();
  return true;
}

void vpf_ScanDetector::finishScale(const vbf_Scanner& scannerA, vbf_Search& searchA) const {
  if (patchFeatureE) {
    searchA.confirmBy([&](const ets_Int2DVec& position) {
      const eim_ByteImage patch = scannerA.grayPatch(position);
      return static_cast<float>(std::tanh(0.5 * patchFeatureE->activity(patch.data(), patch.width())));
    });
  }
  searchA.finishScale(overlapThrE, false);
}

int32 vpf_ScanDetector::verify(const eim_ByteImage& imageA, const vde_DetInfoArr& candidatesA,
                               vde_DetInfoArr& infoArrA) const {
  if (vbf_ScanDetector::verify(imageA, candidatesA, infoArrA) == 0) infoArrA.append(vde_DetInfo({}, -1));
  return infoArrA.size();
}
