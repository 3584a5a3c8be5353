#pragma once

#include "foundation/ert/Error.h"

// The more templates a model or cluster has, the higher its best similarity by chance. This takes it back: it moves
// similarities by a shift that falls with the logarithm of the size, and fades out towards 0 and 1.
struct vcv_LogSizeMap {
  float map(float simA, double sizeA) const;
  float inverse(float simA, double sizeA) const;
  // Throws with the signature when results could leave 0 to 1.
  void checkConsistency(const char* signatureA) const;

  int32 clusterSizeCapE = 1000;  // larger ones count as this
  float aE = 0;                  // the shift at size 1
  float bE = 0;                  // by how much it falls when the size grows tenfold
  float tMinE = 0;               // below this similarity, and above the next, the shift fades
  float tMaxE = 1;

 private:
  double shift(double sizeA) const;
};
