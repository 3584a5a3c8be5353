#include "network_detectors/vbf/LocalScanInfo.h"

#include <cfloat>

void vbf_LocalScanInfo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("idx arr =  ", positionsE);
  fieldsA("act arr =  ", activitiesE);
  fieldsA("best idx = ", bestPositionE);
  fieldsA("best act = ", bestActivityE);
  fieldsA("best lvl = ", bestLevelE);
  fieldsA("levels =   ", levelsE);
  fieldsA("best pos = ", bestCenterE);
  fieldsA("weighted best position = ", isWeightedE);
  if (fieldsA.reading() && positionsE.size() != activitiesE.size()) {
    fieldsA.error("%i positions with %i activities", positionsE.size(), activitiesE.size());
  }
}

void vbf_LocalScanInfo::reset() {
  positionsE.size(0);
  activitiesE.size(0);
  bestPositionE = 0;
  bestActivityE = -FLT_MAX;
  bestLevelE = 0;
  levelsE = 1;
}

void vbf_LocalScanInfo::addFirst(int32 positionA, float activityA) {
  if (activityA > 0) {
    positionsE.append(positionA);
    activitiesE.append(activityA);
  }
  if (activityA > bestActivityE) {
    bestActivityE = activityA;
    bestPositionE = positionA;
  }
}

void vbf_LocalScanInfo::update(int32 levelA, int32 candidateA, float activityA) {
  if (bestLevelE < levelA || activityA > bestActivityE) {
    bestActivityE = activityA;
    bestLevelE = levelA;
    bestPositionE = positionsE[candidateA];
  }
  if (!(activityA > 0)) positionsE[candidateA] = -1;
}

void vbf_LocalScanInfo::finish(int32 levelA, const vbf_LocalScanner& scannerA) {
  int32 kept = 0;
  for (int32 i = 0; i < positionsE.size(); ++i) {
    if (positionsE[i] < 0) continue;
    positionsE[kept] = positionsE[i];
    activitiesE[kept++] = activitiesE[i];
  }
  positionsE.size(kept);
  activitiesE.size(kept);
  levelsE = levelA + 1;
  if (isWeightedE && kept > 0) {
    average(scannerA);
  } else {
    bestCenterE = scannerA.center(bestPositionE);
  }
}

void vbf_LocalScanInfo::average(const vbf_LocalScanner& scannerA) {
  float sum = 0, doubt = 1;
  ets_Float2DVec center;
  for (int32 i = 0; i < positionsE.size(); ++i) {
    sum += activitiesE[i];
    center += scannerA.center(positionsE[i]) * activitiesE[i];
    doubt = static_cast<float>(doubt * (1.0 - std::min(activitiesE[i], 1.0f)));
  }
  bestCenterE = center * (1 / sum);
  bestActivityE = 1 - doubt;
}

float vbf_LocalScanInfo::score() const {
  if (bestActivityE > 0) return bestActivityE;
  return static_cast<float>((double(bestActivityE) + bestLevelE + 1) / std::max(levelsE, 1) - 1);
}
