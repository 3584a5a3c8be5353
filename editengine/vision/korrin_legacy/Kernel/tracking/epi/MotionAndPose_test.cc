#include <numbers>

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/ByteImage.h"
#include "mathematics/egp/TestGraph.h"
#include "tracking/epi/Library.h"
#include "tracking/epi/MotionCor.h"
#include "tracking/epi/PoseEst.h"
#include "tracking/epi/TestModule.h"

namespace {

using testing::HasSubstr;

class MotionCor : public testing::Test {
 protected:
  void SetUp() override {
    epi_initLib();
    eim_ByteImage(8, 8) >> carrierE;
    carrierE.set(epi_MAIN_SPATIAL_GRAPH, startE);
    carrierE.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO);
    // A tracker that finds the landmarks exactly, 10 to the right in each image.
    moduleE.processModuleE.share(epi_TestModule::processor([this](epi_CommonDCR& carrierA) {
      predictedE = carrierA.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
      egp_SpatialGraph found = startE;
      found.translate(ets_Float3DVec(10 * ++imagesE, 0, 0));
      for (int32 i = 0; i < 4; ++i) found.node(i).posE.y += imagesE == 2 ? errorE * (i % 2 ? -1 : 1) : 0;
      carrierA.set(epi_MAIN_SPATIAL_GRAPH, found);
    }));
  }

  // What the tracker is told to begin with in the third image, against the landmarks of the second.
  std::vector<ets_Float3DVec> thirdPrediction(std::initializer_list<double> timesA) {
    egp_SpatialGraph last;
    for (const double time : timesA) {
      last = carrierE.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
      carrierE.setAcquisitionTime(time);
      carrierE = moduleE.in(carrierE).out();
    }
    std::vector<ets_Float3DVec> moves;
    for (int32 i = 0; i < 4; ++i) moves.push_back(predictedE.node(i).posE - last.node(i).posE);
    return moves;
  }

  // The corners of a square.
  const egp_SpatialGraph startE = egp_testGraph({{0, 0, 0}, {40, 0, 0}, {40, 40, 0}, {0, 40, 0}});
  float errorE = 0;
  int32 imagesE = 0;
  egp_SpatialGraph predictedE;
  epi_CommonDCR carrierE;
  epi_MotionCor moduleE;
};

TEST_F(MotionCor, ExpectsTheLastMotionAgain) {
  EXPECT_THAT(thirdPrediction({0, 0.04, 0.12}), testing::Each(ets_Float3DVec(9, 0, 0)));
  const egp_SpatialGraph& graph = carrierE.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  EXPECT_EQ(carrierE.imageInfo(epi_MAIN_IMAGE_INFO).boundingBoxE, graph.boundingBox());

  // A new film: the first two images tell nothing.
  moduleE.reset();
  carrierE = moduleE.in(carrierE).out();
  EXPECT_EQ(predictedE.node(0).posE, ets_Float3DVec(30, 0, 0));

  carrierE.set(epi_MAIN_SPATIAL_GRAPH, egp_testGraph({{0, 0, 0}}));
  EXPECT_THAT(ert_messageOf([&] { moduleE.in(carrierE); }), HasSubstr("graph in DCR has new topology"));
  moduleE.processModuleE.setFile("/nowhere");
  EXPECT_THAT(ert_messageOf([&] { moduleE.in(carrierE); }), HasSubstr("no tracking module accessible"));
}

TEST_F(MotionCor, GoesByTheTimesOfTheImages) {
  moduleE.useTimeStampsE = true;
  for (const ets_Float3DVec& move : thirdPrediction({100, 100.04, 100.12})) EXPECT_NEAR(move.x, 18, 1e-3);
}

TEST_F(MotionCor, SmoothsTheMotionOfAllLandmarks) {
  errorE = 2;
  moduleE.estimateCollectiveMotionE = true;
  for (const ets_Float3DVec& move : thirdPrediction({0, 0, 0})) {
    EXPECT_LT((move - ets_Float3DVec(9, 0, 0)).norm(), 1e-4);
  }
}

TEST(MotionCorStreams, OfTheFirstVersionHaveAMode) {
  epi_initLib();
  const ebs_ObjectPtr object = ebs_objectFrom(
      "epi_MotionCor epi_MotionCor version = 2.00 in image info id = epi_MAIN_IMAGE_INFO\n"
      "out image info id = epi_MAIN_IMAGE_INFO in graph id = epi_MAIN_SPATIAL_GRAPH\n"
      "out graph id = epi_MAIN_SPATIAL_GRAPH select group mask = 0X1 motion correction mode = epi_STD_MOMENTUM\n"
      "factor = 0.5 use time stamps = true process module data: epi_StatusCnv\n"
      "epi_StatusCnv version = 2.00 status AND = 0X1 status XOR = 0X2");
  const auto& module = dynamic_cast<const epi_MotionCor&>(*object);
  EXPECT_EQ(module.factorE, 0.5f);
  EXPECT_STREQ(module.processModuleE.ptr()->classId().name(), "epi_StatusCnv");
}

class PoseEst : public testing::Test {
 protected:
  void SetUp() override {
    epi_initLib();
    moduleE.referenceGraphE = modelE;
    moduleE.triangleArrE = {{0, 1, 2}, {0, 1, 3}, {2, 3, 4}, {1, 4, 5}, {0, 3, 5}};
  }

  // How far the module's result is from the pose, when the landmarks are those of the model in it, with errors.
  double error(const ets_Float3DMat& poseA, float errorA = 0) {
    egp_SpatialGraph found = modelE;
    found.transform(ets_Float3DAlt(poseA, {100, 80, 0}));
    for (int32 i = 0; i < found.nodeCount(); ++i) {
      ets_Float3DVec& position = found.node(i).posE;
      position = {position.x + (i % 2 ? errorA : -errorA), position.y, 0};
    }
    epi_CommonDCR carrier;
    eim_ByteImage(8, 8) >> carrier;
    carrier.set(epi_MAIN_SPATIAL_GRAPH, found);
    moduleE.in(carrier);
    const ets_Float3DMat& pose = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH).principalMatE;
    double sum = 0;
    for (int32 i = 0; i < 3; ++i) sum += (pose.row(i) - poseA.row(i)).sqrNorm();
    return std::sqrt(sum);
  }

  const egp_SpatialGraph modelE =
      egp_testGraph({{-30, -20, 0}, {30, -20, 2}, {0, 5, 25}, {-20, 30, 5}, {22, 31, 3}, {0, 55, -8}});
  epi_PoseEst moduleE;
};

TEST_F(PoseEst, FindsThePoseOfAPicture) {
  const ets_Float3DVec turns[] = {{0, 0, 0}, {0.3, -0.5, 0.2}, {-0.6, 0.1, -2}, {0, 0, std::numbers::pi_v<float>}};
  for (const float deviation : {0, 3}) {
    moduleE.maximalAverageNodeDeviationE = deviation;
    for (const ets_Float3DVec& turn : turns) {
      const ets_Float3DMat pose = ets_rotationMat(turn) * 1.5;
      EXPECT_LT(error(pose), 1e-3) << turn.z;
      EXPECT_LT(error(pose, 0.5), 0.15) << turn.z;
    }
  }
  // When all poses miss the landmarks by more, all landmarks together tell it.
  moduleE.maximalAverageNodeDeviationE = 1e-6;
  EXPECT_LT(error(ets_rotationMat({0.3, -0.5, 0.2}), 0.5), 0.15);
}

TEST_F(PoseEst, RefusesModelsThatDoNotFit) {
  const auto message = [this] { return ert_messageOf([this] { error(ets_Float3DMat::identity()); }); };
  moduleE.triangleArrE = {{0, 1, 6}};
  EXPECT_THAT(message(), HasSubstr("triangle of node 6, but the reference graph has 6"));
  moduleE.triangleArrE.clear();
  EXPECT_THAT(message(), HasSubstr("triangle array is empty"));
  moduleE.referenceGraphE.setFile("/nowhere");
  EXPECT_THAT(message(), HasSubstr("no reference graph specified, or file '/nowhere' not accessible"));
}

}  // namespace
