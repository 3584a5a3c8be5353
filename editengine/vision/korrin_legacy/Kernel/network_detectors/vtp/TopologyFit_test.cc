#include "network_detectors/vtp/TopologyFit.h"

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ObjectTest.h"
#include "network_detectors/vtp/Library.h"

namespace {

using testing::HasSubstr;

class TopologyFit : public testing::Test {
 protected:
  // A face of ten landmarks with the ids 100, 101, ..., whose pairs are firm to different degrees in each direction.
  TopologyFit() {
    vtp_initLib();
    constexpr int32 kNodes = 10;
    for (int32 i = 0; i < kNodes; ++i) {
      topologyE.idArrE.append(100 + i);
      for (const float range : {40, 50, 25}) topologyE.posVecE.append(random(range));
    }
    for (int32 pair = 0; pair < kNodes * (kNodes - 1) / 2; ++pair) {
      // Greater on the diagonal than beside it, so that no displacement costs less than nothing.
      for (const float base : {3, 0, 0, 3, 0, 3}) topologyE.precVecE.append(base + random(1));
    }
    topologyE.checkIntegrity();
    fitE.topologyE = topologyE;
  }

  float random(float rangeA) {
    seedE = ebs_randomInt(seedE);
    return rangeA * (int32(seedE >> 8) % 2001 - 1000) / 1000;
  }
  ets_FloatVec randomVec(int32 sizeA, float rangeA) {
    ets_FloatVec vec(sizeA);
    for (float& element : vec) element = random(rangeA);
    return vec;
  }

  // The landmarks as a picture shows them after the given turn.
  egp_SpatialGraph picture(const ets_Float3DMat& poseA) const {
    egp_SpatialGraph graph = topologyE.meanGraph();
    graph.transform(ets_Float3DAlt(poseA, {3200, 2400, 0}));
    for (int32 i = 0; i < graph.nodeCount(); ++i) graph.node(i).posE.z = 0;
    return graph;
  }

  vtp_Topology topologyE;
  vtp_TopologyFit fitE;
  uint32 seedE = 1;
};

double difference(const ets_Float3DMat& aA, const ets_Float3DMat& bA) {
  double max = 0;
  for (int32 i = 0; i < 9; ++i) max = std::max<double>(max, std::abs(aA[i / 3][i % 3] - bA[i / 3][i % 3]));
  return max;
}

TEST_F(TopologyFit, FindsThePoseOfAPictureAndTheLandmarksThatItLacks) {
  for (int32 i = 0; i < 200; ++i) {
    const ets_Float3DVec angles(random(40), random(50), random(180));
    SCOPED_TRACE(testing::Message() << angles.x << ", " << angles.y << ", " << angles.z);
    const ets_Float3DMat rotation = vde_poseMat(angles, vde_ROLL_TILT_PAN);
    const float scale = 1.5f + random(1);
    const egp_SpatialGraph graph = picture(rotation * scale);
    ets_Float3DMat pose;
    fitE.process(graph, pose);
    ASSERT_LT(difference(pose, rotation), 2e-3);

    vtp_Detection detection;
    detection.init(topologyE.idArrE, graph, 1);
    detection.remove(103);
    detection.remove(107);
    for (const bool isotropic : {false, true}) {
      fitE.isotropicFitE = isotropic;
      egp_SpatialGraph found;
      const float error = fitE.fitGraph(detection, pose, found);
      ASSERT_LT(error, isotropic ? 1e30 : 1e-2);  // the isotropic fit flattens the depth
      ASSERT_LT(difference(pose, rotation * scale), 5e-3);
      for (int32 k = 0; k < graph.nodeCount(); ++k) {
        ASSERT_EQ(found.node(k).idE, graph.node(k).idE);
        ASSERT_LT((found.node(k).posE.xy() - graph.node(k).posE.xy()).norm(), 0.2) << k;
      }
    }
  }
}

TEST_F(TopologyFit, IsNotMisledByScatterNorByFewLandmarks) {
  const ets_Float3DMat pose = vde_poseMat({10, 20, 30}, vde_ROLL_TILT_PAN) * 1.5f;
  const egp_SpatialGraph graph = picture(pose);
  vtp_Detection detection;
  detection.setIds(topologyE.idArrE);
  for (int32 k = 0; k < graph.nodeCount(); ++k) {
    const ets_Float3DVec& position = graph.node(k).posE;
    for (const float scatter : {-3, 3}) detection.add(k, position.x + scatter, position.y - scatter, 50, 0, 50);
  }
  EXPECT_LT(difference(fitE.rigidMat(detection), pose), 5e-3);

  // Two landmarks tell a turn in the image plane.
  const ets_Float3DMat roll = vde_poseMat({0, 0, 30}, vde_ROLL_TILT_PAN) * 1.5f;
  detection.init({100, 101}, picture(roll), 1);
  vtp_Detection few;
  few.setIds(topologyE.idArrE);
  few.merge(detection);
  EXPECT_LT(difference(fitE.rigidMat(few), roll), 5e-3);
}

TEST_F(TopologyFit, RefusesOtherLandmarksAndKeepsItsOutputsWithoutASolution) {
  ets_Float3DMat pose;
  vtp_Detection detection;
  egp_SpatialGraph graph = picture(ets_Float3DMat::identity());
  detection.init({100, 101}, graph, 1);
  EXPECT_THAT(ert_messageOf([&] { fitE.rigidMat(detection); }), HasSubstr("id arrays do not match"));
  EXPECT_THAT(ert_messageOf([&] { vtp_TopologyFit().process(graph, pose); }), HasSubstr("invalid topology"));
  EXPECT_THAT(ert_messageOf([&] { vtp_TopologyFit::fit(vtp_Topology(), vtp_Detection(), 1, pose); }),
              HasSubstr("id array is empty"));

  detection.setIds(topologyE.idArrE);
  const egp_SpatialGraph old = graph;
  EXPECT_EQ(fitE.fitGraph(detection, pose, graph), vtp_TopologyFit::kNoFit);  // nothing was seen: there is no pose
  EXPECT_TRUE(graph.hasSameFields(old));
  ets_FloatVec positions;
  EXPECT_LT(vtp_TopologyFit::fit(topologyE, detection, positions), 1e-2);  // but the mean shape
}

TEST_F(TopologyFit, TakesTheSizeOfAFace) {
  fitE.setTopology(topologyE, picture(vde_poseMat({10, 20, 30}, vde_ROLL_TILT_PAN) * 2.5));
  EXPECT_NEAR((fitE.topologyE->position(0) - topologyE.position(0) * 2.5).norm(), 0, 0.05);
}

// The equations are those of the least error: error( p ) = p * A * p - 2 b * p + error( 0 ).
TEST_F(TopologyFit, EquationsOfATopologyAreThoseOfItsError) {
  const int32 size = topologyE.posVecE.size();
  const ets_FloatVec p = randomVec(size, 50);
  const double expected = ebs_dotProduct(p.data(), (topologyE.systemMatrix() * p).data(), size) -
                          2 * ebs_dotProduct(p.data(), topologyE.systemRhs().data(), size) +
                          topologyE.error(ets_FloatVec(size));
  EXPECT_NEAR(topologyE.error(p) / expected, 1, 1e-4);
  EXPECT_EQ(topologyE.error(topologyE.posVecE), 0);

  // A turned topology finds the same error in positions that are turned alike.
  const ets_Float3DMat mat(2, 0.5, 0, -0.3, 1, 0.2, 0.1, 0, 1.5);
  vtp_Topology turned = topologyE, other = topologyE;
  other.posVecE = p;
  turned.transform(mat);
  other.transform(mat);
  EXPECT_NEAR(turned.error(other.posVecE) / topologyE.error(p), 1, 1e-4);

  turned.scale({100, 105, 80});
  EXPECT_NEAR((turned.position(0) - turned.position(5)).norm(), 80, 1e-3);
  EXPECT_THAT(ert_messageOf([&] { turned.scale({100, 7, 80}); }), HasSubstr("refernce nodes (100,7) not found"));
  EXPECT_THAT(ert_messageOf([&] { turned.scale({100, 105, 0}); }), HasSubstr("(100,105) is 0"));
}

TEST_F(TopologyFit, DetectionsAreMirroredAndMerged) {
  vtp_Detection seen;
  seen.setIds({1, 2, 3});
  seen.add(0, 30, 40, 4, 1, 2);
  seen.addCovariance(0, 31, 41, 2, 1, 2);
  seen.addCovariance(1, 50, 60, 2, 2, 2);  // singular
  EXPECT_EQ(seen.detections(), 2);
  EXPECT_EQ(seen.positions(), 1);

  // What a mirrored image shows of landmark 1 belongs to landmark 3.
  ebs_ObjectISet partners;
  partners.create<ebs_IntObj>(1).valueE = 3;
  partners.create<ebs_IntObj>(3).valueE = 1;
  vtp_Detection mirrored = seen;
  mirrored.mirror(200);
  mirrored.mapIds(partners);
  EXPECT_TRUE(mirrored.idArrE.isEqual(ebs_IntArr{3, 2, 1}));
  seen.merge(mirrored);
  EXPECT_EQ(seen.detections(), 4);
  EXPECT_EQ(seen.positions(), 2);
  ets_FloatVec normal(9);
  seen.addNormalVector(normal);
  // 4 * 30 + 1 * 40 and 2 / 3 * 31 - 1 / 3 * 41; mirrored 4 * 170 - 1 * 40 and 2 / 3 * 169 + 1 / 3 * 41.
  EXPECT_NEAR(normal[0], 160 + 7, 1e-3);
  EXPECT_NEAR(normal[6], 640 + 379 / 3.0, 1e-3);

  vtp_Detection back = mirrored;
  back.mirror(200);
  back.mapIds(partners);
  seen.remove(3);
  seen.remove(9);
  EXPECT_TRUE(back.hasSameFields(seen));
}

TEST_F(TopologyFit, SurviveTheirStreamsButNotWrongSizes) {
  ebs_testStreams(topologyE);
  ebs_testStreams(fitE);
  vtp_Detection detection;
  detection.init(topologyE.idArrE, picture(ets_Float3DMat::identity()), 2);
  ebs_testStreams(detection);
  detection.idArrE.append(7);
  EXPECT_THROW(ebs_objectFrom(ebs_streamOf(detection, esm_IO_BINARY)), ert_Error);
  topologyE.precVecE.append(1);
  EXPECT_THROW(ebs_objectFrom(ebs_streamOf(topologyE, esm_IO_BINARY)), ert_Error);
}

}  // namespace
