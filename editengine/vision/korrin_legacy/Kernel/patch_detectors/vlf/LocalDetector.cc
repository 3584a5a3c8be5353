#include "patch_detectors/vlf/LocalDetector.h"

#include <cmath>

#include "mathematics/egp/SpatialMap.h"
#include "patch_detectors/vlf/Picture.h"
#include "tracking/vde/LandmarkSearch.h"
#include "tracking/vde/Pose.h"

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

float vlf_LocalDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  if (strideE < 1 || scanWidthE < 0 || scanHeightE < 0) {
    throw ert_Error("%s:\ninvalid stride (%i) or scan size (%i x %i)", kProcess, strideE, scanWidthE, scanHeightE);
  }
  vde_LandmarkSearch search(
      refGraphE.object<egp_SpatialGraph>(), inGraphA, scanNodesE,
      {1 + (patchSizeE.widthE + scanWidthE) * 0.5f, 1 + (patchSizeE.heightE + scanHeightE) * 0.5f});
  vlf_Picture picture;
  search.makePicture(byteImage(imageA), warpScaleThrE, interpolatedWarpingE, picture.pixelsE);
  picture.prepare(patchSizeE);

  const int32 nodes = scanNodesE.size();
  ebs_FloatArr& confidences = *confidencesE;
  confidences.size(nodes);
  for (int32 node = 0; node < nodes; ++node) confidences[node] = scanNode(picture, search, node);
  if (outlierDistanceE > 0) {
    for (const int32 node : search.outliers(outlierDistanceE)) search.isFoundE[node] = false;
  }
  float strength = 0;
  for (int32 node = 0; node < nodes; ++node) strength += search.isFoundE[node] ? confidences[node] : 0;

  egp_SpatialGraph graph = search.landmarks(confidences, resetUndetectedPositionsE);
  if (keepInputNodesE) vde_addMissingNodes(inGraphA, graph);
  if (shapeMapE) {
    const auto* const shapeMap = dynamic_cast<const egp_SpatialMap*>(shapeMapE.ptr());
    if (!shapeMap) throw ert_Error("%s:\nwrong shape map attached (%s)", kProcess, shapeMapE->classId().name());
    graph = shapeMap->map(graph);
  }
  graph.principalMatE = vde_poseMat({specs().tiltE, specs().panE, 0}, vde_ROLL_PAN_TILT);
  outGraphA = graph;
  return static_cast<float>(std::tanh(0.5 * (strength / std::max(nodes, 1) * 0.002f)));
}

float vlf_LocalDetector::scanNode(vlf_Picture& pictureA, vde_LandmarkSearch& searchA, int32 nodeA) const {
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
    feature.evaluate(pictureA.window(x, y), opinion);
    const bool isRejected = opinion.statusE == vlf_Opinion::REJECTED;
    const float weight = isRejected ? opinion.weight(stageBaseE, feature.activeStages()) : opinion.confidenceE;
    if (!isRejected) searchA.isFoundE[nodeA] = true;
    weights += weight;
    positions += ets_Float2DVec(x, y) * weight;
  };

  const ets_Float2DVec& center = searchA.predictedE[nodeA];
  const int32 left = ebs_toInt32(std::rint(center.x - (width + scanWidthE) * 0.5f));
  const int32 top = ebs_toInt32(std::rint(center.y - (height + scanHeightE) * 0.5f));
  const int32 right = std::min(left + scanWidthE, pictureA.pixelsE.width() - width - half);
  const int32 bottom = std::min(top + scanHeightE, pictureA.pixelsE.height() - height - half);
  for (int32 y = std::max(top, 0) + half; y <= bottom; y += strideE) {
    for (int32 x = std::max(left, 0) + half; x <= right; x += strideE) {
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
    searchA.foundE[nodeA] = positions * (1 / weights) + ets_Float2DVec(width * 0.5f, height * 0.5f);
  }
  return weights;
}
