#pragma once

#include "cues/egc/GaborTest.h"
#include "tracking/vtr/Flow.h"

// For tests: a flow for faces that two landmarks describe, the corners of a square. It follows points all over the
// square, whose sides are half as long as the work image.
inline vtr_GaborFlow vtr_testFlow(const egp_SpatialGraph& refGraphA) {
  vtr_GaborFlow flow;
  flow.gaborParamE = egc_testParam(3);
  flow.refGraphE = refGraphA;
  flow.refDistanceE.set(refGraphA.node(0).idE, refGraphA.node(1).idE, 64 * std::numbers::sqrt2);
  flow.workWidthE = 128;
  flow.initClusterE.grid(5, 5, ets_FloatRect(40, 40, 88, 88));
  flow.dispIterationsE = 3;
  flow.simThrE = 0.5;
  flow.confOffsetE = -0.5;
  return flow;
}
