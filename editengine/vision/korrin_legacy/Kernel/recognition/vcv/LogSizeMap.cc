#include "recognition/vcv/LogSizeMap.h"

#include <cmath>

double vcv_LogSizeMap::shift(double sizeA) const {
  return aE - bE * std::log10(std::max(std::min(sizeA, double(clusterSizeCapE)), 1.0));
}

float vcv_LogSizeMap::map(float simA, double sizeA) const {
  const double sim = simA, d = shift(sizeA);
  if (sim < tMinE) return float(tMinE > 0 ? sim * (d / tMinE + 1) : sim);
  if (sim > tMaxE) return float(tMaxE < 1 ? sim + d * (1 - sim) / (1 - double(tMaxE)) : sim);
  return float(sim + d);
}

float vcv_LogSizeMap::inverse(float simA, double sizeA) const {
  const double d = shift(sizeA), moved = simA - d;
  if (moved < tMinE) {
    const double factor = tMinE > 0 ? d / tMinE + 1 : 1;
    return float(factor > 0 ? simA / factor : simA);
  }
  if (moved > tMaxE) {
    const double share = tMaxE < 1 ? d / (1 - double(tMaxE)) : 0;
    return float(share < 1 ? (simA - share) / (1 - share) : simA - share);
  }
  return float(moved);
}

void vcv_LogSizeMap::checkConsistency(const char* signatureA) const {
  const char* const reason = clusterSizeCapE < 1  ? "clusterSizeCapE < 1"
                             : !(bE >= 0)         ? "bE < 0"
                             : !(tMaxE + aE <= 1) ? "tMaxE + aE > 1.0"
                             : !(tMinE + aE - bE * std::log10(double(clusterSizeCapE)) >= 0)
                                 ? "tMinE + aE - bE * log10( double( clusterSizeCapE ) ) < 0.0"
                                 : nullptr;
  if (reason) throw ert_Error("%s:\n%s", signatureA, reason);
}
