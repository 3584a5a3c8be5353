#pragma once

#include "patch_detectors/vpf/RectFeature.h"

// The same cascade in 16-bit integers, for speed: assign a vpf_RectFeature to it. Needs integral images. Its data:
//
//   the unit of the weights, the number of stages
//   for each stage      its number of learners
//     for each learner  its number of rectangles, for each x, y, width, height, weight
//                       the threshold, tblSizeE answers
//
// The thresholds of the stages are part of the answers: a patch is rejected as soon as their sum is negative.
class vpf_CompactRectFeature : public vpf_SizedFeature {
  ebs_CLASS(vpf_CompactRectFeature);

  void fields(ebs_Fields& fieldsA) override;

  // As that of the vpf_RectFeature, which must have thresholds: without stages it is 0.
  float activity(const int32* iPatchA, int32 iWidthA, float invDevA) const override;
  // Throws.
  float activity(const uint8* patchA, int32 imageWidthA, float avgA, float invDevA) const override;

  // All throw when there is no data.
  void rotateRight90() override { move(vlf_ROTATE_RIGHT, "rotateRight90"); }
  void rotateLeft90() override { move(vlf_ROTATE_LEFT, "rotateLeft90"); }
  void mirrorX() override { move(vlf_MIRROR_X, "mirrorX"); }
  void mirrorY() override { move(vlf_MIRROR_Y, "mirrorY"); }

 protected:
  // Takes a vpf_RectFeature. Throws when its numbers do not fit, and then stays as it was.
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  void convert(const vpf_RectFeature& featureA);
  void move(vlf_Move moveA, const char* functionA);
  // Calls function( numbers ) with the five numbers of each rectangle. False when the data has another length than its
  // own counts ask for.
  template <class Function>
  bool forEachRect(Function functionA);

  int32 tblSizeE = 0;
  ebs_ShortArr dataE;
  float actAdjustE = 0;  // the activity for an answer of 1
};
