#pragma once

#include "network_detectors/vbf/ScanDetector.h"
#include "patch_detectors/vpf/Feature.h"

// Those of this library have the fields of the newest vbf_Scanner from the beginning.
class vpf_Scanner : public vbf_Scanner {
  ebs_CLASS(vpf_Scanner);

  void fields(ebs_Fields& fieldsA) override;
};

// A vbf_ScanDetector with one more stage at the end, which looks at the gray pixels. To streams it is no vbf_Detector.
class vpf_ScanDetector : public vbf_ScanDetector {
  ebs_CLASS(vpf_ScanDetector);

  void fields(ebs_Fields& fieldsA) override;

  // Asks the bits alone. Without a detection there is the place that came closest, also when there are no candidates.
  int32 verify(const eim_ByteImage& imageA, const vde_DetInfoArr& candidatesA, vde_DetInfoArr& infoArrA) const override;

 protected:
  ert_TmplPtr<vbf_Scanner> newScanner() const override { return ert_make<vpf_Scanner>(); }
  void finishScale(const vbf_Scanner& scannerA, vbf_Search& searchA) const override;
  // Takes a vbf_ScanDetector.
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  ebs_RefTo<vpf_Feature> patchFeatureE;  // the last stage, or none
};
