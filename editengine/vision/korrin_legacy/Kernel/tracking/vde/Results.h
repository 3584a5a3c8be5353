#pragma once

#include "tracking/epi/CommonDCR.h"
#include "tracking/vde/Detector.h"

// What was found in the last image, for modules that hand it out one by one. InfoArr tells what, such as
// vde_TrackInfoArr.
template <class InfoArr>
class vde_ResultsOf {
 public:
  using Info = typename InfoArr::value_type;

  // Begins with the image of a carrier, and keeps the entries to which the results will be added. Returns the image, in
  // colour when it is wanted and there.
  const eim_Image& begin(const epi_CommonDCR& carrierA, bool colorA);
  const eim_Image& image() const { return *imageE; }
  // The next result, for which the carrier gets entries of its own. Behind the last one null is returned, and the
  // carrier is not approved and has the confidence 0. Without begin, as for carriers that pass unchanged, the entries
  // stay.
  const Info* next(epi_CommonDCR& carrierA);
  // Fills the carrier for a result: box, landmarks and whether it is approved. The activity tells the confidence: 0 up
  // to -1, 1 from 1 on.
  static void put(bool approvedA, float actA, const ets_FloatRect& boxA, const egp_SpatialGraph& graphA,
                  epi_CommonDCR& carrierA);

  InfoArr infosE;  // in the order in which they are handed out

 private:
  ebs_ObjectSet entriesE;
  eim_ImagePtr imageE;
  int32 nextE = 0;
};

// What a detector found.
class vde_Results : public vde_ResultsOf<vde_DetInfoArr> {
 public:
  // The detections, which will be handed out from the strongest on, up to 3000. When all are negative, only the best is
  // kept.
  void set(const vde_DetInfoArr& infosA);
  // The same for detections that are to be handed out in the order that they have.
  void setInOrder(const vde_DetInfoArr& infosA);
  // Fills the carrier with the box and the landmarks that the detector knows.
  void put(const vde_DetInfo& infoA, const vde_Detector& detectorA, epi_CommonDCR& carrierA,
           const char* signatureA) const;
  using vde_ResultsOf::put;
};
