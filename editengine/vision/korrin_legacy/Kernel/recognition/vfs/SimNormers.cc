#include "recognition/vfs/SimNormers.h"

#include <numeric>

namespace {

void scale(ebs_FloatArr& simArrA, float factorA) {
  for (float& sim : simArrA) sim *= factorA;
}

// Half of each value and of what the typical one lacks to 1.
void moveTypical(ebs_FloatArr& simArrA, float typicalA) {
  const float lack = 1 - typicalA;
  for (float& sim : simArrA) sim = (lack + sim) * 0.5f;
}

}  // namespace

void vfs_SimNormer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
}

void vfs_AvgSimNormer::norm(ebs_FloatArr& simArrA) const { moveTypical(simArrA, simArrA.mean()); }

void vfs_MaxQSimNormer::norm(ebs_FloatArr& simArrA) const {
  const int32 quarter = simArrA.size() / 4;
  if (quarter == 0) return;
  ebs_FloatArr sorted;
  sorted.assignSorted(simArrA, ebs_DESCEND);
  moveTypical(simArrA, std::accumulate(sorted.begin(), sorted.begin() + quarter, 0.0f) / quarter);
}

void vfs_L1SimNormer::fields(ebs_Fields& fieldsA) {
  vfs_SimNormer::fields(fieldsA);
  fieldsA("factor = ", factorE);
}

void vfs_L1SimNormer::norm(ebs_FloatArr& simArrA) const {
  float sum = 0;
  for (const float sim : simArrA) sum += std::fabs(sim);
  if (sum > 0) scale(simArrA, simArrA.size() * factorE / sum);
}

void vfs_L2SimNormer::fields(ebs_Fields& fieldsA) {
  vfs_SimNormer::fields(fieldsA);
  fieldsA("factor = ", factorE);
}

void vfs_L2SimNormer::norm(ebs_FloatArr& simArrA) const {
  const float squares = std::inner_product(simArrA.begin(), simArrA.end(), simArrA.begin(), 0.0f);
  if (squares > 0) scale(simArrA, float(factorE * std::sqrt(double(simArrA.size() / squares))));
}

void vfs_StdDevSimNormer::fields(ebs_Fields& fieldsA) {
  vfs_SimNormer::fields(fieldsA);
  fieldsA("factor = ", factorE);
}

void vfs_StdDevSimNormer::norm(ebs_FloatArr& simArrA) const {
  if (simArrA.size() == 0) return;
  // From the distances to the mean, so that rounding gives equal values no deviation.
  const double mean = std::accumulate(simArrA.begin(), simArrA.end(), 0.0) / simArrA.size();
  double squares = 0;
  for (const float sim : simArrA) squares += (sim - mean) * (sim - mean);
  const float deviation = float(std::sqrt(squares / simArrA.size()));
  if (deviation > 0) scale(simArrA, factorE / deviation);
}

void vfs_SimNormerArr::fields(ebs_Fields& fieldsA) {
  vfs_SimNormer::fields(fieldsA);
  fieldsA("arr = ", arrE);
}

void vfs_SimNormerArr::norm(ebs_FloatArr& simArrA) const {
  for (int32 i = 0; i < arrE.size(); ++i) arrE[i].norm(simArrA);
}

void vfs_WindowSimNormer::fields(ebs_Fields& fieldsA) {
  vfs_SimNormer::fields(fieldsA);
  fieldsA("min sim = ", minSimE);
  fieldsA("max sim = ", maxSimE);
  fieldsA("sim normer = ", simNormerE);
}

void vfs_WindowSimNormer::norm(ebs_FloatArr& simArrA) const {
  if (!simNormerE) return;
  const float width = maxSimE - minSimE, scale = 1 / width;
  const auto isInside = [this](float simA) { return minSimE <= simA && simA < maxSimE; };
  ebs_FloatArr inside;
  for (const float sim : simArrA) {
    if (isInside(sim)) inside.append((sim - minSimE) * scale);
  }
  if (inside.size() == 0) return;
  simNormerE->norm(inside);
  const float* next = inside.begin();
  for (float& sim : simArrA) {
    if (isInside(sim)) sim = minSimE + width * *next++;
  }
}
