#pragma once

#include "foundation/ebs/Arrays.h"
#include "network_detectors/vbf/LocalScanner.h"

// What a search that goes from level to level knows of one landmark: the positions that are still possible, and the
// best one. One that came to a later level is better than all that did not.
//
//   info.reset();
//   scanner.scan([&](int32 position, const uint32* patch) { info.addFirst(position, activity); });
//   info.finish(0, scanner);
//   ...                        // at each further level: update for each candidate, then finish
class vbf_LocalScanInfo : public ebs_Object {
  ebs_CLASS(vbf_LocalScanInfo);

  void fields(ebs_Fields& fieldsA) override;

  void reset();
  // At the first level. What has an activity above 0 becomes a candidate.
  void addFirst(int32 positionA, float activityA);
  // At the others, of a candidate. Without an activity above 0 it is none any more.
  void update(int32 levelA, int32 candidateA, float activityA);
  void finish(int32 levelA, const vbf_LocalScanner& scannerA);

  int32 candidates() const { return positionsE.size(); }
  int32 position(int32 candidateA) const { return positionsE[candidateA]; }
  // The middle of the best patch, in the scanner's picture.
  const ets_Float2DVec& center() const { return bestCenterE; }
  // The best activity. Below 0 when no position was accepted to the end, the nearer to 0 the more levels one passed.
  float score() const;

  bool isWeightedE = false;  // the centre is the mean of all candidates, weighted by their first activities

 private:
  void average(const vbf_LocalScanner& scannerA);

  ebs_IntArr positionsE;  // of the candidates; -1 for one that the present level refused
  ebs_FloatArr activitiesE;
  int32 bestPositionE = 0;
  float bestActivityE = -1;
  int32 bestLevelE = 0;
  int32 levelsE = 0;
  ets_Float2DVec bestCenterE;
};
