#include "patch_detectors/vlf/HitList.h"

#include <cmath>
#include <map>

vde_DetInfo vlf_HitGrouping::average(const vde_DetInfoArr& hitsA, std::span<const int32> membersA) const {
  const vde_DetInfo& first = hitsA[membersA[0]];
  const ets_Double2DVec halfSize(patchSizeE.widthE * 0.5, patchSizeE.heightE * 0.5);
  const auto centerOf = [&](const vde_DetInfo& hit) {
    return ets_Double2DVec(hit.ulsE.x, hit.ulsE.y) + halfSize * hit.ulsE.z;
  };

  double weights = 0, tilt = 0, pan = 0, roll = 0, logScale = 0;
  ets_Double2DVec center;
  int32 hits = 0;
  std::map<int32, int32> channels;
  for (const int32 member : membersA) {
    const vde_DetInfo& hit = hitsA[member];
    const float turn = vlf_wrapAngle(hit.rollE - first.rollE);
    const double growth = std::log(double(hit.ulsE.z) / first.ulsE.z);
    if (std::abs(turn) > outlierRollDevE || std::abs(growth) > outlierLogScaleDevE ||
        (centerOf(hit) - centerOf(first)).norm() > double(patchSizeE.widthE) * outlierCenterDevE * hit.ulsE.z) {
      continue;
    }
    const double weight = hit.actE;
    weights += weight;
    tilt += weight * hit.tiltE;
    pan += weight * hit.panE;
    roll += weight * turn;
    logScale += weight * growth;
    center += centerOf(hit) * weight;
    hits += hit.hitE;
    ++channels[hit.gdxE];
  }
  if (!(weights > 0)) return first;
  const double part = 1 / weights;
  const double scale = first.ulsE.z * std::exp(part * logScale);
  const ets_Double2DVec corner = center * part - halfSize * scale;
  const auto channel = std::max_element(channels.begin(), channels.end(),
                                        [](const auto& a, const auto& b) { return a.second < b.second; });
  return vde_DetInfo({float(corner.x), float(corner.y), float(scale)}, weights, part * tilt, part * pan,
                     vlf_wrapAngle(first.rollE + part * roll), channel->first, hits);
}

vde_DetInfoArr vlf_HitGrouping::detections(const vde_DetInfoArr& hitsA, int32 minHitsA) const {
  ebs_IntArr order, sizes;
  hitsA.groupOverlaps(overlapThrE, patchSizeE.widthE, patchSizeE.heightE, order, sizes);
  vde_DetInfoArr detections;
  const int32* group = order.begin();
  for (const int32 size : sizes) {
    if (size >= minHitsA) detections.append(average(hitsA, std::span(group, size)));
    group += size;
  }
  return detections;
}

void vlf_HitList::setPicture(const ets_Float2DVec& cornerA, float scaleA) {
  cornerE = cornerA;
  scaleE = scaleA;
}

void vlf_HitList::add(const vlf_Opinion& opinionA, const vlf_AnyFeature& featureA, const ets_Int2DVec& cornerA,
                      int32 channelA) {
  const vlf_Specs& specs = featureA.specs();
  const vde_DetInfo info({cornerE.x + cornerA.x * scaleE, cornerE.y + cornerA.y * scaleE, scaleE}, opinionA.confidenceE,
                         specs.tiltE, specs.panE, specs.rollE, channelA, opinionA.hitE);
  if (opinionA.statusE != vlf_Opinion::REJECTED) {
    if (hitsE.size() == vde_MAX_HITS) throw ert_Error("vlf_HitList: the model takes too many windows for objects");
    hitsE.append(info);
  }
  if (info.actE > bestE.actE) bestE = info;
}
