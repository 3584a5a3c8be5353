/*
 * Makes up a face of random patches on a grid of 4 columns and 3 rows, paints it into pictures and
 * writes detectors as text whose models match it. Graphs, pictures and node lists take their
 * coordinates from place(), so they agree. The random numbers come from one seed in the object: a
 * new face repeats the same series, and the order of calls decides who gets which.
 */
#pragma once

#include "network_detectors/vbf/TestTarget.h"

// For tests: a face whose landmarks are twelve random patches, and the models that find them.
class vbf_TestFace {
 public:
  static constexpr int32 kNodes = 12;

  vbf_TestFace() {
    for (int32 i = 0; i < kNodes; ++i) targetsE.emplace_back(i + 1);
  }

  // Landmark i has the id 2 i.
  static egp_SpatialGraph graph(float scaleA = 1) {
    egp_SpatialGraph graph;
    for (int32 i = 0; i < kNodes; ++i) {
      egp_SpatialNode& node = graph.addNode();
      node.idE = 2 * i;
      node.posE = ets_Float3DVec(place(i) * scaleA);
    }
    return graph;
  }

  // Moves, turns and scales the face at random, in an image of 400 x 400 pixels. The next call does so differently.
  ets_Float2DAlt randomPose() {
    const float scale = random(0.8, 1.3);
    ets_Float2DAlt pose;
    // The turn leaves kCenter in place, and the scaling then carries it to center. With scale 1.2
    // and center (200, 200) the shift is (110, 134), and (75, 55) lands on (90 + 110, 66 + 134).
    // Patch corners stay within about 165 pixels of center, so the face fits the image at any
    // angle.
    pose.rotation(random(-3, 3), kCenter);
    const ets_Float2DVec center(random(180, 220), random(180, 220));
    return ets_Float2DAlt({scale, 0, 0, scale}, center - kCenter * scale) * pose;
  }

  eim_ByteImage picture(const ets_Float2DAlt& poseA) const {
    eim_ByteImage image(eim_testPicture(400, 400));
    // Patches are 48 pixels wide and places at least 50 apart, so without an offset they do not
    // cover each other.
    for (int32 i = 0; i < kNodes; ++i) paste(i, {}, poseA, image);
    return image;
  }
  // Puts a landmark beside its place.
  void paste(int32 nodeA, const ets_Float2DVec& offsetA, const ets_Float2DAlt& poseA, eim_ByteImage& imageA) const {
    constexpr float kHalf = vbf_TestTarget::kSize / 2;
    // The offset is added before the pose, so it is turned and scaled with the face.
    const ets_Float2DVec corner = place(nodeA) + offsetA - ets_Float2DVec(kHalf, kHalf);
    targetsE[nodeA].paste(imageA, poseA * ets_Float2DAlt({1, 0, 0, 1}, corner));
  }
  static void paintOver(int32 nodeA, const ets_Float2DAlt& poseA, eim_ByteImage& imageA) {
    const ets_Float2DVec center = poseA.map(place(nodeA));
    for (int32 i = 0; i < imageA.size(); ++i) {
      const ets_Float2DVec pixel(i % imageA.width(), i / imageA.width());
      // The radius is in image pixels and does not follow the pose. At scale 1.3 the part that
      // detectors look at reaches 12 * 1.3 * 1.41, about 22, from its center, so 28 still covers
      // it.
      if ((pixel - center).norm() < 28) imageA[i] = 128;
    }
  }

  // The graph with each node so many pixels off, in a random direction.
  egp_SpatialGraph pushedOff(egp_SpatialGraph graphA, float distanceA = 4) {
    // Works on a copy, so the caller's graph stays as it was. The default distance is half of what
    // detector() searches.
    for (int32 i = 0; i < graphA.nodeCount(); ++i) {
      const float angle = random(0, 6.28);
      graphA.node(i).posE += ets_Float3DVec(std::cos(angle), std::sin(angle), 0) * distanceA;
    }
    return graphA;
  }

  // A vbf_LocalScanDetector whose search goes 8 pixels far.
  std::string detector() const {
    return "vbf_LocalScanDetector 1.00 patch width = 24 patch height = 24 scan width = 16 scan height = 16 " + model() +
           "pca map = NULL dim pca sub space = 0 " + nodes();
  }
  // The same as a vbf_AdvancedLocalScanDetector, in a frame that is larger by 2^scaleExpA.
  std::string advancedDetector(int32 scaleExpA = 0) const {
    // The search area, the graph and the nodes grow together, while the patch and its features
    // keep their size. With scaleExpA = 1 the area is 32 and landmark 5 moves from (50, 55) to
    // (100, 110).
    const std::string size = std::to_string(16 << scaleExpA);
    return "vbf_AdvancedLocalScanDetector 1.05 patch width = 24 patch height = 24 scan width = " + size +
           " scan height = " + size + " scale exp = " + std::to_string(scaleExpA) +
           " interpolated warping = true warp scale threshold = 2 " + model(1 << scaleExpA) +
           "outlier distance = -1 sequential filter = false pca map = NULL dim pca sub space = 0 " +
           nodes(1 << scaleExpA) +
           "weighted position = false reset undetected positions = false keep input nodes = false";
  }
  std::string features() const {
    std::string features = "ebs_ObjectArr { ";
    for (const vbf_TestTarget& target : targetsE) features += "ebs_ObjectRef to " + target.feature();
    return features + "}\n";
  }
  // The first target can stand for all, since each has the same bit parameter.
  std::string bitParam() const { return ebs_streamOf(targetsE[0].bitParamE, esm_IO_TEXT); }

 private:
  static constexpr int32 kColumns = 4;
  inline static const ets_Float2DVec kCenter{75, 55};

  static ets_Float2DVec place(int32 nodeA) { return {50.0f * (nodeA % kColumns), 55.0f * (nodeA / kColumns)}; }

  std::string model(float scaleA = 1) const {
    return "ref graph = " + ebs_streamOf(graph(scaleA), esm_IO_TEXT) + "feature arr = " + features() +
           "bit param = " + bitParam();
  }
  static std::string nodes(float scaleA = 1) {
    std::string lines = "nodes = " + std::to_string(kNodes) + "\n";
    for (int32 i = 0; i < kNodes; ++i) {
      const ets_Float2DVec position = place(i) * scaleA;
      lines += ebs_String::fromFormat("\"node%i\" \"\" ( %g, %g )\n", i, position.x, position.y).string();
    }
    return lines;
  }

  float random(float minA, float maxA) {
    seedE = ebs_randomInt(seedE);
    // Sixteen bits of the seed give a fraction below 1, so maxA is not reached: 0x8000 between 0.8
    // and 1.3 gives 1.05. Multiplying by the float range first keeps the division from being one
    // of integers.
    return minA + (maxA - minA) * (seedE >> 9 & 0xFFFF) / 65536;
  }

  uint32 seedE = 1;
  std::vector<vbf_TestTarget> targetsE;
};
