#include "tracking/vde/LandmarkerModule.h"

#include "foundation/ebs/ObjectTest.h"
#include "tracking/vde/BoxParam.h"
#include "tracking/vde/Library.h"
#include "tracking/vde/LocalDetectorSequence.h"
#include "tracking/vde/LocalPoseDetector.h"
#include "tracking/vde/Pose.h"
#include "tracking/vde/TestDetector.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int32 kMarkSize = 12;

egp_SpatialGraph graphOf(std::initializer_list<std::pair<int32, ets_Float2DVec>> nodesA) {
  egp_SpatialGraph graph;
  for (const auto& [id, pos] : nodesA) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = id;
    node.posE = ets_Float3DVec(pos);
  }
  return graph;
}

// The eyes, the nose and the corners of the mouth.
egp_SpatialGraph face() { return graphOf({{1, {40, 40}}, {2, {90, 42}}, {3, {66, 65}}, {4, {45, 90}}, {5, {88, 92}}}); }

// A picture with a mark at each landmark, by the number of its id.
eim_ByteImage portrait(const egp_SpatialGraph& faceA) {
  eim_ByteImage image(eim_testPicture(140, 130));
  for (int32 i = 0; i < faceA.nodeCount(); ++i) {
    const egp_SpatialNode& node = faceA.node(i);
    vde_paste(image, vde_testPatch(node.idE, kMarkSize), node.posE.x - kMarkSize / 2, node.posE.y - kMarkSize / 2);
  }
  return image;
}

// Looks around each landmark for the mark of its id. Made for heads that look to one side.
class MarkDetector : public vde_LocalDetector {
 public:
  ets_Float2DVec refPose() const override { return {0, 30}; }
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA) const override {
    const eim_ByteImage& image = byteImage(imageA);
    outGraphA = inGraphA;
    float sum = 0;
    for (int32 i = 0; i < outGraphA.nodeCount(); ++i) {
      const eim_ByteImage mark = vde_testPatch(outGraphA.node(i).idE, kMarkSize);
      const ets_Float3DVec start = outGraphA.node(i).posE;
      float best = -1;
      for (int32 dy = -9; dy <= 9; ++dy) {
        for (int32 dx = -9; dx <= 9; ++dx) {
          const int32 x = ebs_toInt32(start.x) + dx, y = ebs_toInt32(start.y) + dy;
          const float sim = vde_correlation(image, mark, x - kMarkSize / 2, y - kMarkSize / 2);
          if (sim <= best) continue;
          best = sim;
          outGraphA.node(i).posE = ets_Float3DVec(x, y, 0);
        }
      }
      sum += best;
    }
    return sum / outGraphA.nodeCount();
  }
};

// As a detector leaves the landmarks: up to 6 pixels off.
egp_SpatialGraph pushedOff(egp_SpatialGraph graphA) {
  constexpr int32 kOffsets[][2] = {{4, 4}, {-6, 0}, {0, 5}, {-3, 5}, {5, -3}};
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    graphA.node(i).posE += ets_Float3DVec(kOffsets[i][0], kOffsets[i][1], 0);
  }
  return graphA;
}

void expectNear(const egp_SpatialGraph& graphA, const egp_SpatialGraph& truthA) {
  ASSERT_EQ(graphA.nodeCount(), truthA.nodeCount());
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    EXPECT_EQ(graphA.node(i).idE, truthA.node(i).idE);
    EXPECT_LE((graphA.node(i).posE - truthA.node(i).posE).norm(), 1) << "landmark " << graphA.node(i).idE;
  }
}

TEST(LandmarkerModule, PullsLandmarksToTheirPlaces) {
  vde_initLib();
  epi_CommonDCR carrier;
  portrait(face()) >> carrier;
  carrier.set(epi_MAIN_SPATIAL_GRAPH, pushedOff(face()));

  vde_LandmarkerModule module;
  EXPECT_THAT(ert_messageOf([&] { module.in(carrier); }), HasSubstr("detector is missing"));
  module.localDetectorE.share(ert_make<MarkDetector>());
  module.moduleIdE = 8;
  epi_CommonDCR result = module.in(carrier).out();
  EXPECT_TRUE(result.approved());
  expectNear(result.spatialGraph(epi_MAIN_SPATIAL_GRAPH), face());
  expectNear(result.spatialGraph(epi_TOOLKIT_GRAPH), face());
  EXPECT_GT(result.confidence(), 0.95);
  EXPECT_EQ(result.object<ebs_ObjectSSet>(epi_ATTRIBUTES).toFloat("lm-conf"), result.confidence());
  EXPECT_EQ(result.object<ebs_IntObj>(epi_LM_ID), ebs_IntObj(8));
  EXPECT_THAT(result.object<ebs_FloatArr>(epi_POSE_INFO), ElementsAre(0, 0, 0));

  // Callers get the landmarks that they know, here of a smaller face and with a chin, and a box around them.
  egp_SpatialGraph known = face();
  known.addNode().idE = 9;
  known.node(5).posE = {66, 120, 0};
  known.scale(0.5, {});
  module.sdkGraphE = known;
  module.boxParamE = vde_BoxParam();
  result = module.in(carrier).out();
  const egp_SpatialGraph& toolkitGraph = result.spatialGraph(epi_TOOLKIT_GRAPH);
  EXPECT_LT((toolkitGraph.node(5).posE - ets_Float3DVec(66, 120, 0)).norm(), 2);
  EXPECT_EQ(result.boundingBox(), vde_BoxParam().box(toolkitGraph));
}

TEST(LocalPoseDetector, ServesBothSidesOfTheHead) {
  vde_initLib();
  // Looking to the other side, left landmarks look as the right ones do to the detector.
  egp_SpatialGraph seen = face();
  for (const auto& [a, b] : {std::pair(0, 1), {3, 4}}) std::swap(seen.node(a).idE, seen.node(b).idE);
  const eim_ByteImage image = portrait(seen);
  egp_SpatialGraph start = pushedOff(face()), result;
  start.principalMatE = vde_poseMat({0, -30, 10}, vde_ROLL_PAN_TILT);

  vde_LocalPoseDetector detector;
  detector.detectorE.share(ert_make<MarkDetector>());
  detector.nodeIdMapE = ebs_IntArr{1, 2, 4, 5};
  detector.tiltDevE = detector.panDevE = 5;
  EXPECT_EQ(detector.process(image, start, result), 0);
  EXPECT_EQ(result, start);
  detector.enforcePanSymmetryE = true;
  EXPECT_GT(detector.process(image, start, result), 0.95);
  expectNear(result, face());
  EXPECT_EQ(result.principalMatE, start.principalMatE);
  EXPECT_EQ(detector.refPose(), ets_Float2DVec());
  start.principalMatE = vde_poseMat({10, -30, 0}, vde_ROLL_PAN_TILT);
  EXPECT_EQ(detector.process(image, start, result), 0);

  ebs_IntAssoc names;
  for (const auto& [name, id] : {std::pair("LeftEye", 3), {"RightEye", 7}, {"Nose", 1}, {"RightEar", 2}}) {
    names.add(name, id);
  }
  EXPECT_THAT(detector.idMap(names), ElementsAre(3, 7));
}

// Always finds the same.
class FixedDetector : public vde_LocalDetector {
 public:
  FixedDetector(float confidenceA, egp_SpatialGraph graphA) : confidenceE(confidenceA), graphE(graphA) {}

  ets_Float2DVec refPose() const override { return {10 * confidenceE, 0}; }
  float process(const eim_Image&, const egp_SpatialGraph&, egp_SpatialGraph& outGraphA) const override {
    outGraphA = graphE;
    return confidenceE;
  }

 private:
  float confidenceE;
  egp_SpatialGraph graphE;
};

TEST(LocalDetectorPrlArr, FusesWhatItsMembersFind) {
  vde_initLib();
  const auto member = [](float confidenceA, std::initializer_list<std::pair<int32, ets_Float2DVec>> nodesA) {
    return ert_make<FixedDetector>(confidenceA, graphOf(nodesA));
  };
  const auto all = [](const egp_SpatialGraph& graphA) {
    std::vector<std::pair<int32, float>> nodes;
    for (int32 i = 0; i < graphA.nodeCount(); ++i) nodes.emplace_back(graphA.node(i).idE, graphA.node(i).posE.x);
    return nodes;
  };
  using Nodes = std::vector<std::pair<int32, float>>;
  ebs_ObjectArr members;
  members.append().share(member(0.25, {{1, {0, 0}}}));
  members.append().share(member(0.75, {{1, {4, 0}}, {2, {8, 0}}}));
  const egp_SpatialGraph start = graphOf({{7, {1, 1}}});
  vde_LocalDetectorPrlArr detector;
  const struct {
    const char* method;
    float confidence;
    Nodes nodes;
  } cases[] = {
      {"", 0.75, {{1, 4}, {2, 8}}},
      {"max conf", 0.75, {{1, 4}, {2, 8}}},
      {"append nodes", 0.5, {{1, 0}, {1, 4}, {2, 8}}},
      {"fuse graphs", 0.5, {{1, 3}, {2, 8}}},
  };
  for (const auto& [method, confidence, nodes] : cases) {
    SCOPED_TRACE(method);
    const auto arr = ert_make<ebs_ObjectArr>();
    arr->assign(members, ebs_SHARE);
    detector.arrE.share(arr);
    detector.fusionMethodE = method;
    egp_SpatialGraph result;
    EXPECT_EQ(detector.process(eim_ByteImage(), start, result), confidence);
    EXPECT_EQ(all(result), nodes);

    arr->size(0);
    arr->append().share(member(-0.5, {{1, {0, 0}}}));
    EXPECT_EQ(detector.process(eim_ByteImage(), start, result), 0);
    EXPECT_EQ(all(result), all(start));
  }
  detector.fusionMethodE = "mean";
  egp_SpatialGraph result;
  EXPECT_THAT(ert_messageOf([&] { detector.process(eim_ByteImage(), start, result); }),
              HasSubstr("Unhandled fusion method 'mean'"));
  detector.arrE = ebs_ObjectArr();
  EXPECT_THAT(ert_messageOf([&] { detector.process(eim_ByteImage(), start, result); }), HasSubstr("array is empty"));

  vde_LocalDetectorSequence sequence;
  EXPECT_EQ(sequence.process(eim_ByteImage(), start, result), 0);
  EXPECT_EQ(all(result), all(start));
  sequence.sequenceE.assign(members, ebs_SHARE);
  EXPECT_EQ(sequence.process(eim_ByteImage(), start, result), 0.5);
  EXPECT_EQ(all(result), cases[0].nodes);
  EXPECT_EQ(sequence.refPose(), ets_Float2DVec(5, 0));
  sequence.sequenceE.append(ebs_IntObj(1));
  EXPECT_THAT(ert_messageOf([&] { sequence.process(eim_ByteImage(), start, result); }),
              HasSubstr("sequenceE[2] is ebs_IntObj"));
}

// Small models whose work or results would double again and again.
TEST(LocalDetectors, DoNotGrowWithoutEnd) {
  vde_initLib();
  ebs_ObjectArr members;
  for (int32 i = 0; i < 2; ++i) members.append(vde_LocalDetectorSequence());  // gives the landmarks that it gets
  vde_LocalDetectorPrlArr twice;
  twice.arrE = members;
  twice.fusionMethodE = "append nodes";
  vde_LocalDetectorSequence sequence;
  egp_SpatialGraph result;
  for (int32 i = 0; i < 9; ++i) sequence.sequenceE.append(twice);
  sequence.process(eim_ByteImage(), graphOf({{1, {1, 1}}}), result);
  EXPECT_EQ(result.nodeCount(), 512);
  EXPECT_THAT(ert_messageOf([&] { sequence.process(eim_ByteImage(), result, result); }),
              HasSubstr("too many nodes to append"));

  ebs_ObjectRef detector{vde_LocalDetectorSequence()};
  for (int32 i = 1; i <= 9; ++i) {
    vde_LocalPoseDetector outer;
    outer.detectorE = detector;
    detector = outer;
    const std::string reason = ert_messageOf([&] {
      detector.object<vde_LocalDetector>().process(eim_ByteImage(), graphOf({{1, {1, 1}}}), result);
    });
    EXPECT_THAT(reason, HasSubstr(i > 8 ? "more than 8 repetitions" : "no error")) << i;
  }
}

}  // namespace
