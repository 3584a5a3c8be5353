#pragma once

#include "foundation/ebs/Fields.h"

// What a cascade of features makes of a window. Several features can work on one opinion in turn: each continues from
// the activity that it finds.
class vlf_Opinion : public ebs_Object {
  ebs_CLASS(vlf_Opinion);

  enum Status : int32 { REJECTED = -1, PASSED = 0, ACCEPTED_EARLY = 1 };

  void fields(ebs_Fields& fieldsA) override;

  // Rejected until a feature says otherwise.
  void reset();
  // How far the window came: the number of stages, and between them the confidence.
  double score() const;

  // How many of the feature's active stages the window missed, and how much it counts in a mean over many windows: its
  // confidence, weakened by the factor stageBaseA for each of them. Detectors use that for rejected windows, which so
  // still pull the mean towards the better ones.
  int32 missingStages(int32 activeStagesA) const { return activeStagesA - static_cast<int32>(stageE); }
  double weight(float stageBaseA, int32 activeStagesA) const;

  float activityE = 0;  // of all stages so far
  uint32 stageE = 0;    // stages passed
  uint32 stagesE = 0;   // stages run
  int32 statusE = PASSED;
  float confidenceE = 0;  // by how much the activity exceeded the threshold of each passed stage, in all
  int32 hitE = 1;

 protected:
  // All but the last.
  void verdictFields(ebs_Fields& fieldsA);
};
