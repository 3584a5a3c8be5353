#include "patch_detectors/vlf/local/LocalDetector.h"

#include <cmath>

namespace {

constexpr char kProcess[] =
    "float vlf_LocalDetector::process( const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA, "
    "egp_SpatialGraph& outGraphA ) const";

}  // namespace

void vlf_LocalDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("patch size =                 ", patchSizeE);
  fieldsA("scan width =                 ", scanWidthE);
  fieldsA("scan height =                ", scanHeightE);
  fieldsA("stride =                     ", strideE, 101);
  fieldsA("dense conf thr =             ", denseConfThrE, 101);
  fieldsA("interpolated warping =       ", interpolatedWarpingE);
  fieldsA("warp scale threshold =       ", warpScaleThrE);
  fieldsA("ref graph =                  ", refGraphE);
  if (fieldsA.isText()) {
    nodeFields(fieldsA);
  } else {
    fieldsA.value(scanNodesE).value(featureArrE);
  }
  fieldsA("stage base =                 ", stageBaseE);
  fieldsA("outlier distance =           ", outlierDistanceE);
  if (!fieldsA.isText()) fieldsA.value(tagsE);
  fieldsA("reset undetected positions = ", resetUndetectedPositionsE);
  fieldsA("keep input nodes =           ", keepInputNodesE);
  fieldsA("specs =                      ", specsE);
  fieldsA("shape map =                  ", shapeMapE);
  if (fieldsA.reading() && tagsE.size() != scanNodesE.size()) {
    fieldsA.error("vlf_LocalDetector: a scan node needs one tag");
  }
}

void vlf_LocalDetector::nodeFields(ebs_Fields& fieldsA) {
  if (fieldsA.writing()) {
    fieldsA.text("scan nodes:\n");
    for (int32 i = 0; i < scanNodesE.size(); ++i) {
      fieldsA.value(tagsE[i]).text(" ").value(scanNodesE[i]).text("\n");
    }
    fieldsA.text("end_of_nodes\n");
    fieldsA("feature arr =                ", featureArrE);
    return;
  }
  if (fieldsA.in().check("scan nodes:")) {
    tagsE.clear();
    scanNodesE.clear();
    while (!fieldsA.in().check("end_of_nodes")) fieldsA.value(tagsE.append()).value(scanNodesE.append());
    fieldsA("feature arr =", featureArrE);
  } else if (fieldsA.in().check("scan data:")) {
    readScanData(fieldsA.in());
  }
}

void vlf_LocalDetector::readScanData(esm_InStream& inA) {
  tagsE.clear();
  scanNodesE.clear();
  const auto features = ert_make<ebs_ObjectList>();
  while (!inA.check("end_of_data")) {
    ebs_String& tag = tagsE.append();
    inA >> tag >> scanNodesE.append();
    ebs_ObjectRef& feature = features->append();
    if (!inA.check("feature =")) continue;
    inA >> feature;
    if (const auto* const detector = dynamic_cast<const vlf_LocalDetector*>(feature.ptr())) {
      feature = ebs_ObjectRef(detector->feature(tag));
    }
  }
  featureArrE.share(features);
}

const ebs_ObjectCollection* vlf_LocalDetector::features() const {
  const auto* const features = dynamic_cast<const ebs_ObjectCollection*>(featureArrE.ptr());
  if (featureArrE && !features) {
    throw ert_Error("%s:\nfeatureArrE contains wrong object (%s)", "void vlf_LocalDetector::init() const",
                    featureArrE->classId().name());
  }
  return features;
}

const vlf_Feature& vlf_LocalDetector::nodeFeature(int32 nodeA, const char* signatureA) const {
  const ebs_ObjectCollection* const features = this->features();
  if (!features) throw ert_Error("%s:\nno features specified", signatureA);
  const bool isThere = nodeA < features->size() && features->objectPtr(nodeA);
  const auto* const feature = isThere ? dynamic_cast<const vlf_Feature*>(&features->object(nodeA)) : nullptr;
  if (!feature) throw ert_Error("%s:\nno feature for tag '%s' available", signatureA, tagsE[nodeA].c_str());
  return *feature;
}

const vlf_Feature& vlf_LocalDetector::feature(const ebs_String& tagA) const {
  constexpr char kSignature[] = "const vlf_Feature& vlf_LocalDetector::feature( const ebs_String& tagA ) const";
  const int32 node = tagsE.index(tagA);
  if (node == tagsE.size()) throw ert_Error("%s:\ncould not find tag '%s'", kSignature, tagA.c_str());
  return nodeFeature(node, kSignature);
}

const vlf_Specs& vlf_LocalDetector::specs() const {
  constexpr char kSignature[] = "const vlf_Specs& vlf_LocalDetector::specs() const";
  if (specsE) return specsE.object<vlf_Specs>();
  if (tagsE.size() == 0) throw ert_Error("%s:\ndetector has no features", kSignature);
  return nodeFeature(0, kSignature).specs();
}

void vlf_LocalDetector::scanNode(Scan& scanA, int32 nodeA) const {
  if (strideE < 1) throw ert_Error("%s:\ninvalid stride (%i)", kProcess, strideE);
  const int32 width = patchSizeE.widthE, height = patchSizeE.heightE, half = strideE / 2;
  const vlf_Feature& feature = nodeFeature(nodeA, kProcess);
  if (feature.patchWidth() != width || feature.patchHeight() != height) {
    throw ert_Error("%s:\nfeature of node '%s' has the wrong patch size", kProcess, tagsE[nodeA].c_str());
  }
  float weights = 0;
  ets_Float2DVec positions;
  vlf_Opinion opinion;
  const auto look = [&](int32 x, int32 y) {
    opinion.reset();
    feature.evaluate(scanA.picture.window(x, y), opinion);
    const bool isRejected = opinion.statusE == vlf_Opinion::REJECTED;
    const float weight = isRejected ? opinion.weight(stageBaseE, feature.activeStages()) : opinion.confidenceE;
    if (!isRejected) scanA.search.isFoundE[nodeA] = true;
    weights += weight;
    positions += ets_Float2DVec(x, y) * weight;
  };

  const ets_IntRect region = searchRegion(scanA, nodeA);
  const int32 right = std::min(region.vecMax.x, scanA.picture.pixelsE.width() - width - half);
  const int32 bottom = std::min(region.vecMax.y, scanA.picture.pixelsE.height() - height - half);
  for (int32 y = region.vecMin.y + half; y <= bottom; y += strideE) {
    for (int32 x = region.vecMin.x + half; x <= right; x += strideE) {
      look(x, y);
      if (half == 0 || !(opinion.score() > denseConfThrE)) continue;
      for (int32 dy = -half; dy <= half; ++dy) {
        for (int32 dx = -half; dx <= half; ++dx) {
          if (dx != 0 || dy != 0) look(x + dx, y + dy);
        }
      }
    }
  }
  if (weights > 1e-10f) {
    scanA.search.foundE[nodeA] = positions * (1 / weights) + ets_Float2DVec(width * 0.5f, height * 0.5f);
  }
  scanA.confidences[nodeA] = weights;
}

float vlf_LocalDetector::rate(Scan& scanA) const {
  const int32 nodes = scanA.confidences.size();
  float strength = 0;
  for (int32 node = 0; node < nodes; ++node) strength += scanA.search.isFoundE[node] ? scanA.confidences[node] : 0;
  return static_cast<float>(std::tanh(0.5 * (strength / std::max(nodes, 1) * 0.002f)));
}
