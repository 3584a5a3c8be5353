#pragma once

#include "tracking/epi/CommonDCR.h"
#include "tracking/vde/Detector.h"

// What a detector found in the last image, for modules that hand it out one by one, the strongest first.
class vde_Results {
 public:
  // Begins with the image of a carrier, and keeps the entries to which the results will be added. Returns the image, in
  // colour when it is wanted and there.
  const eim_Image& begin(const epi_CommonDCR& carrierA, bool colorA);
  // The detections. When all are negative, only the best is kept.
  void set(const vde_DetInfoArr& infosA);
  // The same for detections that are to be handed out in the order that they have.
  void setInOrder(const vde_DetInfoArr& infosA);
  // As they are handed out.
  const vde_DetInfoArr& infos() const { return infosE; }
  // The next detection. Behind the last one the carrier is not approved, and null is returned.
  const vde_DetInfo* next(epi_CommonDCR& carrierA);
  // Makes the carrier the detection's result: box, landmarks, confidence and whether it is approved.
  void put(const vde_DetInfo& infoA, const vde_Detector& detectorA, epi_CommonDCR& carrierA,
           const char* signatureA) const;
  // The same with a box and landmarks that others made. The activity tells the confidence: 0 up to -1, 1 from 1 on.
  void put(const vde_DetInfo& infoA, const ets_FloatRect& boxA, const egp_SpatialGraph& graphA, float actA,
           epi_CommonDCR& carrierA) const;

 private:
  ebs_ObjectSet entriesE;
  eim_ImagePtr imageE;
  vde_DetInfoArr infosE;
  int32 nextE = 0;
};
