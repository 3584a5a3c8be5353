#pragma once

#include <algorithm>

#include "foundation/ebs/Limits.h"
#include "foundation/ebs/Number.h"
#include "mathematics/ets/Rects.h"

// Counts what a detector does in a region of an image, and throws when that is more than even a search for the smallest
// faces takes: a model whose settings do not suit each other could keep it busy for days.
class vlf_SearchLimit {
 public:
  vlf_SearchLimit() = default;
  // For a search whose largest picture is the region divided by scaleA: small faces are looked for in enlarged ones.
  explicit vlf_SearchLimit(const ets_IntRect& regionA, float scaleA = 1) {
    const double scale = std::min(scaleA, 1.0f);
    leftE = ebs_toInt64(ebs_MAX_STEPS * (regionA.width() / scale * (regionA.height() / scale) + kSmallest));
  }

  // A step is as much as a cascade takes for a window.
  void count(int64 stepsA) {
    if ((leftE -= stepsA) < 0) throw ert_Error("the detector's settings make it look at each pixel too often");
  }

 private:
  static constexpr int32 kSmallest = 4'000;  // pixels; small regions have much border

  int64 leftE = 0;
};
