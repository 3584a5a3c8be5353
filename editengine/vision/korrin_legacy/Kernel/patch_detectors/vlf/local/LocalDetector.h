#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vlf/Feature.h"
#include "patch_detectors/vlf/local/NodeDetector.h"

// Finds the landmarks of a face near the places where a graph has them, each with a cascade of its own. The confidence
// is from 0 to 1.
//
// In texts the scan nodes are lines of a tag and a position. They may bring their cascades with them; a local detector
// in the place of one lends its cascade of the same tag:
//   scan data: "left eye" ( 20, 30 ) feature = "./eye.emd" ... end_of_data
class vlf_LocalDetector : public vlf_NodeDetector {
  ebs_CLASS(vlf_LocalDetector);

  void fields(ebs_Fields& fieldsA) override;

  ets_Float2DVec refPose() const override { return {specs().tiltE, specs().panE}; }

  // The cascade of the scan node with this tag; throws when there is none.
  const vlf_Feature& feature(const ebs_String& tagA) const;
  // Its own, or those of the first cascade.
  const vlf_Specs& specs() const;

 protected:
  vlf_PatchSize patchSize() const override { return patchSizeE; }
  void scanNode(Scan& scanA, int32 nodeA) const override;
  float rate(Scan& scanA) const override;
  ets_Float3DVec pose() const override { return {specs().tiltE, specs().panE, 0}; }

 private:
  void nodeFields(ebs_Fields& fieldsA);
  void readScanData(esm_InStream& inA);
  const ebs_ObjectCollection* features() const;
  const vlf_Feature& nodeFeature(int32 nodeA, const char* signatureA) const;

  vlf_PatchSize patchSizeE;
  int32 strideE = 1;
  float denseConfThrE = 0;  // opinions above this score also ask for the windows between the strides
  ebs_StringList tagsE;
  ebs_ObjectRef featureArrE;  // an ebs_ObjectCollection: a vlf_Feature for each scan node
  float stageBaseE = 0.5f;    // weakens the answer of a rejected window for each stage that it missed
  ebs_ObjectRef specsE;       // a vlf_Specs or none
};
