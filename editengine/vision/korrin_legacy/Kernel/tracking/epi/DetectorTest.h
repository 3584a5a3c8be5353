#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ebs/Test.h"

// Runs a detector module over photographs with known faces. It reports false detections for each million pixels, the
// part of the faces that are missed and the time that a million pixels take, and fails when one of the first two
// exceeds its maximum.
//
// The ground truth is an ebs_ObjectList with an ebs_ObjectSet for each photograph:
//   id 0  ebs_StringObj: its file, looked for along ZQT_PATH
//   id 9  ebs_ObjectList of the faces, or none: each an ebs_ObjectSet with its landmarks, an egp_SpatialGraph, under id
//   2
class epi_DetectorTest : public ebs_Test {
  ebs_CLASS(epi_DetectorTest);

  void fields(ebs_Fields& fieldsA) override;
  void run() const override;

  ebs_ObjectRef moduleE;  // an epi_Module, which stays as it is
  float minDistanceE = 0;
  float maxDistanceE = 0;
  float maxRollE = 0;
  ebs_ObjectRef groundTruthE;
  float graphSimThresholdE = 0;  // how alike landmarks must be for the same face
  float maxFprE = 0;
  float maxFnrE = 0;
};
