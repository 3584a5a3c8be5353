#include "tracking/vtr/Filter.h"

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/TestGraph.h"
#include "tracking/vde/Pose.h"
#include "tracking/vtr/Library.h"
#include "tracking/vtr/Range.h"

namespace {

using testing::HasSubstr;

vtr_KalmanScalarFilter kalmanFilter() {
  vtr_KalmanScalarFilter filter;
  filter.pInitE = {4, 900, 5};
  filter.qE = {0.25, 16, 0.5};
  filter.rE = 2;
  return filter;
}

TEST(KalmanScalarFilter, FollowsTheTextbook) {
  vtr_initLib();
  // Computed with the matrices F = ( 1 dt; 0 1 ), H = ( 1 0 ), Q and R.
  const struct {
    double time;
    float measured, weight, filtered, soon;
  } kSteps[] = {
      {0.5, 129.62f, 2, 129.6200f, 129.6200f},    {0.54, 133.17f, 0.5f, 132.6693f, 137.8641f},
      {0.58, 134.46f, 2, 133.8832f, 140.2776f},   {0.66, 139.99f, 0.5f, 139.5576f, 152.6883f},
      {0.7, 141.48f, 0.5f, 141.5421f, 154.4843f}, {1, 160.23f, 0.5f, 159.9779f, 174.9169f},
      {1.04, 164.4f, 2, 162.8987f, 178.2185f},    {1.08, 164.11f, 2, 164.9962f, 180.0365f},
      {1.38, 186.51f, 2, 185.3612f, 201.7760f},   {1.46, 191.83f, 1, 191.4357f, 208.3289f},
  };
  const vtr_KalmanScalarFilter filter = kalmanFilter();
  for (int32 run = 0; run < 2; ++run) {
    for (const auto& [time, measured, weight, filtered, soon] : kSteps) {
      EXPECT_NEAR(filter.update(time, measured, weight), filtered, 1e-4);
      EXPECT_NEAR(filter.predict(time + 0.25), soon, 1e-4);
    }
    filter.reset();
  }
}

// A face of four landmarks, one of them in front of the others when it has depth.
egp_SpatialGraph face(float depthA) {
  return egp_testGraph({{100, 100, 0}, {140, 100, 0}, {120, 120, depthA}, {120, 145, 0}});
}

// The face in another pose, its centre at a position.
egp_SpatialGraph posed(egp_SpatialGraph graphA, const ets_Float3DVec& anglesA, float scaleA,
                       const ets_Float3DVec& atA) {
  graphA.transform(vde_poseMat(anglesA, vde_ROLL_TILT_PAN) * scaleA, graphA.center());
  graphA.translate(atA - graphA.center());
  return graphA;
}

void expectNear(const egp_SpatialGraph& graphA, const egp_SpatialGraph& expectedA, double toleranceA) {
  ASSERT_EQ(graphA.nodeCount(), expectedA.nodeCount());
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    EXPECT_LT((graphA.node(i).posE - expectedA.node(i).posE).norm(), toleranceA) << i;
  }
}

TEST(PoseFilters, GiveTheReferenceInThePoseOfEachImage) {
  vtr_initLib();
  vtr_RigidFilter rigid;
  vtr_RigidPlanarFilter planar;
  egp_SpatialGraph out;
  EXPECT_THAT(ert_messageOf([&] { rigid.process(1, 0, face(0), out); }),
              HasSubstr("float vtr_RigidFilter::process( float confidenceA, double timeStampA, const egp_SpatialGraph& "
                        "inGraphA, egp_SpatialGraph& outGraphA ) const:\nreference graph missing"));
  const struct {
    vtr_PoseFilter& filter;
    float depth;
    ets_Float3DVec angles;
  } kCases[] = {{rigid, 15, {10, 20, 30}}, {rigid, 0, {0, 0, 170}}, {rigid, 0, {0, 0, 0}}, {planar, 0, {0, 0, -100}}};
  for (const auto& [filter, depth, angles] : kCases) {
    SCOPED_TRACE(filter.classId().name());
    filter.refGraphE = face(depth);
    filter.reset();
    EXPECT_EQ(filter.predict(3, out), 0);
    expectNear(out, posed(face(depth), {}, 1, {}), 1e-4);
    const egp_SpatialGraph seen = posed(face(depth), angles, 1.5, {200, 90, 0});
    EXPECT_EQ(filter.process(0.5, 3, seen, out), 0.5);
    expectNear(out, seen, 0.2);
    EXPECT_NEAR(out.principalAngle(), seen.principalAngle(), 1e-3);
    EXPECT_EQ(filter.predict(4, out), 0.5);
    expectNear(out, seen, 0.2);

    egp_SpatialGraph point = face(0);
    point.scale(0, {});
    filter.process(0.5, 4, point, out);
    expectNear(out, point, 1e-6);
  }
}

TEST(PoseFilters, DoNotMirrorTheFace) {
  vtr_initLib();
  vtr_RigidFilter filter;
  filter.refGraphE = face(15);
  egp_SpatialGraph out;
  filter.process(1, 0, face(-15), out);  // a depth on the wrong side
  EXPECT_GT(out.principalMatE.det(), 0);
  for (int32 i = 0; i < out.nodeCount(); ++i) {
    EXPECT_LT((out.node(i).posE.xy() - face(0).node(i).posE.xy()).norm(), 2) << i;
  }
}

TEST(PoseFilters, SmoothOverTheEndOfTheCircle) {
  vtr_initLib();
  vtr_RigidFilter rigid;
  vtr_RigidPlanarFilter planar;
  for (vtr_PoseFilter* const filter : {static_cast<vtr_PoseFilter*>(&rigid), static_cast<vtr_PoseFilter*>(&planar)}) {
    SCOPED_TRACE(filter->classId().name());
    filter->refGraphE = face(0);
    for (const vtr_PoseFilter::Parameter parameter : {vtr_PoseFilter::X, vtr_PoseFilter::ROLL}) {
      filter->filtersE[parameter] = kalmanFilter();
    }
    filter->smoothness(20);
    egp_SpatialGraph out;
    double error = 0;
    for (int32 i = 0; i < 40; ++i) {
      const float noise = i % 2 ? 3 : -3;
      const egp_SpatialGraph seen = posed(face(0), {0, 0, 180 + noise}, 1, {200 + noise, 90, 0});
      filter->process(1, 0.04 * i, seen, out);
      if (i >= 20) error = std::max(error, (out.center() - ets_Float3DVec(200, 90, 0)).norm());
      EXPECT_LT(std::cos(out.principalAngle()), -0.99) << i;
    }
    EXPECT_LT(error, 1.5);
  }
}

TEST(Library, CreatesAllItsClasses) {
  vtr_initLib();
  ebs_testLibrary("vtr");

  const ebs_ObjectPtr range = ebs_objectFrom("vtr_Range 1.00 min = 3 max = 4");
  range->fromString("[ 0.5, 0.9 ]");
  EXPECT_EQ(dynamic_cast<vtr_Range&>(*range).minE, 0.5f);
  EXPECT_EQ(dynamic_cast<vtr_Range&>(*range).maxE, 0.9f);

  // The first version of rigid filters has its number twice.
  vtr_RigidFilter filter;
  filter.smoothnessE = 7;
  std::string stream = ebs_streamOf(filter, esm_IO_BINARY);
  const std::string present("\x65\0\0\0", 4), first("\x64\0\0\0", 4);
  const size_t place = stream.find(present);
  ASSERT_NE(place, std::string::npos);
  EXPECT_EQ(dynamic_cast<vtr_RigidFilter&>(*ebs_objectFrom(stream.replace(place, 4, first + first))).smoothnessE, 7);
}

}  // namespace
