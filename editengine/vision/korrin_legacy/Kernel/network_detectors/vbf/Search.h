#pragma once

#include <cfloat>
#include <vector>

#include "foundation/ebs/ObjectCollection.h"
#include "network_detectors/vbf/Feature.h"
#include "network_detectors/vbf/Scanner.h"
#include "tracking/vde/DetInfo.h"

// The features that a patch must pass one after the other, each on bits of its own.
struct vbf_Stage {
  const vbf_Feature* featureE;
  const vbf_BitParam* bitParamE;
};

// The stages of a detector, whose models hold a feature and its vbf_BitParam, or a collection of each. The objects stay
// theirs. Throws when one is missing or of another class.
std::vector<vbf_Stage> vbf_stages(const ebs_ObjectRef& featureA, const ebs_ObjectRef& bitParamA,
                                  const char* signatureA);

// Looks for what all stages accept, at one scale of a scanner after the other:
//
//   do {
//     search.scan(1, 0);
//     search.confirm(1);
//     search.finishScale(overlapThr);
//   } while (scanner.nextScale());
class vbf_Search {
 public:
  vbf_Search(vbf_Scanner& scannerA, std::vector<vbf_Stage> stagesA) : scannerE(scannerA), stagesE(std::move(stagesA)) {}

  // Takes what the first stage accepts. With a stride above 1 no more than the given number of its own stages run, on a
  // grid, and the whole stage around what they accept.
  void scan(int32 strideA, int32 levelA);
  // Adds a position to what has been taken.
  void add(const ets_Int2DVec& positionA) { hitsE.push_back({positionA, 0}); }
  // Drops what the stages refuse, from the given one on. What is left has the mean of its activity so far and the next.
  void confirm(int32 firstStageA);
  // The same with a stage of the caller's, which tells the activity at a position.
  template <class Function>
  void confirmBy(Function activityA) {
    if (hitsE.empty()) return;
    bestE = {};
    judge(activityA, false);
  }
  // Adds what is left to the detections, and drops those that overlap stronger ones. With nothing left, remembers the
  // place that came closest: its activity grows with the stages it passed and is below 0 unless there is only one.
  // Without countStagesA it is what the last stage said.
  void finishScale(float overlapThrA, bool countStagesA = true);

  // All detections. Without any, the place that came closest.
  vde_DetInfoArr detections() const;

 private:
  struct Hit {
    ets_Int2DVec position;
    float activity = -FLT_MAX;
  };

  // Makes the bits for a stage.
  const vbf_Feature& begin(int32 stageA);
  void refine(int32 strideA);
  template <class Function>
  void judge(Function activityA, bool isFirstA);
  void dropRefused();
  void tell(const Hit& hitA) {
    if (hitA.activity > bestE.activity) bestE = hitA;
  }

  vbf_Scanner& scannerE;
  const std::vector<vbf_Stage> stagesE;
  std::vector<Hit> hitsE;  // at the present scale
  Hit bestE;               // of the last stage that ran, accepted or not
  int32 bestStageE = 0;
  int64 hitCountE = 0;  // of all scales
  vde_DetInfoArr detectionsE;
  vde_DetInfo closestE{{}, -1};
};

template <class Function>
void vbf_Search::judge(Function activityA, bool isFirstA) {
  scannerE.count(hitsE.size());
  for (Hit& hit : hitsE) {
    const float activity = activityA(hit.position);
    tell({hit.position, activity});
    hit.activity = !isFirstA && activity > 0 ? (activity + hit.activity) / 2 : activity;
  }
  dropRefused();
}
