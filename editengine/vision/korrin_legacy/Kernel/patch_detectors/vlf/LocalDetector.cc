#include "patch_detectors/vlf/LocalDetector.h"

#include <cmath>

#include "images/eim/FilterWarp.h"
#include "mathematics/egp/Alignment.h"
#include "mathematics/egp/SpatialMap.h"
#include "patch_detectors/vlf/Picture.h"
#include "patch_detectors/vlf/Pyramid.h"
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

// The face as the nodes are searched in it, and what was found.
struct vlf_LocalDetector::Scan {
  vlf_Picture picture;
  ege_Cluster2D predicted, detected;
  ebs_FloatArr confidences;
  std::vector<bool> found;
};

float vlf_LocalDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  if (strideE < 1 || scanWidthE < 0 || scanHeightE < 0) {
    throw ert_Error("%s:\ninvalid stride (%i) or scan size (%i x %i)", kProcess, strideE, scanWidthE, scanHeightE);
  }
  const egp_SpatialGraph& refGraph = refGraphE.object<egp_SpatialGraph>();
  ets_Float2DAlt toPicture = egp_alt(inGraphA, refGraph, ets_RIGID_MIRROR);

  // The reference graph and the scan nodes, warped onto the input.
  egp_SpatialGraph graph = inGraphA;
  graph.mapXY(toPicture);
  ege_RBFMap2D warp = egp_createRBFMap(refGraph, graph, ets_RIGID_MIRROR, ege_RBF_LINEAR);
  Scan scan;
  scan.predicted = scanNodesE;
  scan.predicted.transform(warp);
  graph = refGraph;
  graph.mapXY(warp);

  // Only the part of the face that the search can reach.
  ets_FloatRect reach = scan.predicted.boundingBox();
  const ets_Float2DVec margin(1 + (patchSizeE.widthE + scanWidthE) * 0.5f,
                              1 + (patchSizeE.heightE + scanHeightE) * 0.5f);
  reach = {reach.vecMin - margin, reach.vecMax + margin};
  scan.predicted.translate(-reach.vecMin);
  graph.translate(-reach.vecMin);
  toPicture.vecE -= reach.vecMin;
  if (!(reach.area() <= vlf_MAX_PIXELS)) throw ert_Error("%s:\ninput graph is out of shape", kProcess);
  eim_filterWarp(scan.picture.pixelsE, byteImage(imageA), toPicture, ebs_toInt32(reach.width()),
                 ebs_toInt32(reach.height()), warpScaleThrE, interpolatedWarpingE);
  scan.picture.prepare(patchSizeE);

  const int32 nodes = scanNodesE.size();
  scan.detected = scan.predicted;
  scan.confidences.size(nodes);
  scan.found.resize(nodes);
  for (int32 node = 0; node < nodes; ++node) scanNode(scan, node);
  *confidencesE = scan.confidences;
  if (outlierDistanceE > 0) dropOutliers(scan);
  float strength = 0;
  for (int32 node = 0; node < nodes; ++node) strength += scan.found[node] ? scan.confidences[node] : 0;
  selectNodes(scan);

  warp.setSrcCluster(scan.predicted);
  warp.setDstCluster(scan.detected);
  graph.mapXY(warp);
  graph.mapXY(toPicture.inverse());
  if (keepInputNodesE) {
    for (int32 i = 0; i < inGraphA.nodeCount(); ++i) {
      if (graph.nodeIndex(inGraphA.node(i).idE) < 0) graph.addNode() = inGraphA.node(i);
    }
  }
  if (shapeMapE) {
    const auto* const shapeMap = dynamic_cast<const egp_SpatialMap*>(shapeMapE.ptr());
    if (!shapeMap) throw ert_Error("%s:\nwrong shape map attached (%s)", kProcess, shapeMapE->classId().name());
    graph = shapeMap->map(graph);
  }
  graph.principalMatE = vde_poseMat({specs().tiltE, specs().panE, 0}, vde_ROLL_PAN_TILT);
  outGraphA = graph;
  return static_cast<float>(std::tanh(0.5 * (strength / std::max(nodes, 1) * 0.002f)));
}

void vlf_LocalDetector::scanNode(Scan& scanA, int32 nodeA) const {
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
    if (!isRejected) scanA.found[nodeA] = true;
    weights += weight;
    positions += ets_Float2DVec(x, y) * weight;
  };

  const ets_Float2DVec& center = scanA.predicted[nodeA];
  const int32 left = ebs_toInt32(std::rint(center.x - (width + scanWidthE) * 0.5f));
  const int32 top = ebs_toInt32(std::rint(center.y - (height + scanHeightE) * 0.5f));
  const int32 right = std::min(left + scanWidthE, scanA.picture.pixelsE.width() - width - half);
  const int32 bottom = std::min(top + scanHeightE, scanA.picture.pixelsE.height() - height - half);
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
  scanA.confidences[nodeA] = weights;
  if (weights > 1e-10f) {
    scanA.detected[nodeA] = positions * (1 / weights) + ets_Float2DVec(width * 0.5f, height * 0.5f);
  }
}

// A landmark that lies far from where the others put it was not found.
void vlf_LocalDetector::dropOutliers(Scan& scanA) const {
  const ets_Float2DAlt alt = scanA.predicted.alt(scanA.detected, ets_RIGID_MIRROR);
  for (int32 node = 0; node < scanA.detected.size(); ++node) {
    const ets_Float2DVec distance = scanA.detected[node] - alt.map(scanA.predicted[node]);
    if (distance.sqrNorm() > double(outlierDistanceE) * outlierDistanceE) scanA.found[node] = false;
  }
}

// Chooses the nodes onto which the graph is warped: all, those without a landmark in their predicted places; or the
// stronger half and, behind it, as many as were found without a gap.
void vlf_LocalDetector::selectNodes(Scan& scanA) const {
  const int32 nodes = scanA.detected.size();
  if (resetUndetectedPositionsE) {
    for (int32 node = 0; node < nodes; ++node) {
      if (!scanA.found[node]) scanA.detected[node] = scanA.predicted[node];
    }
    return;
  }
  const ebs_IntArr order = ebs_sortIndex(scanA.confidences, ebs_DESCEND);
  ege_Cluster2D predicted, detected;
  for (int32 i = 0; i < nodes && (i < nodes / 2 || scanA.found[order[i]]); ++i) {
    predicted.add(scanA.predicted[order[i]]);
    detected.add(scanA.detected[order[i]]);
  }
  scanA.predicted = predicted;
  scanA.detected = detected;
}
