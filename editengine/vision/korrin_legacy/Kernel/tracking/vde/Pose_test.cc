#include "tracking/vde/Pose.h"

#include "foundation/ebs/ObjectTest.h"
#include "tracking/vde/Library.h"

namespace {

using testing::HasSubstr;

constexpr vde_EulerConvention kConventions[] = {vde_ROLL_PAN_TILT, vde_ROLL_TILT_PAN};

double difference(const ets_Float3DMat& aA, const ets_Float3DMat& bA) {
  double max = 0;
  for (int32 i = 0; i < 9; ++i) max = std::max<double>(max, std::abs(aA[i / 3][i % 3] - bA[i / 3][i % 3]));
  return max;
}

ets_Float3DMat rotation(const ets_Float3DVec& axisA, double degreesA) {
  return ets_rotationMat(axisA * (degreesA * std::acos(-1) / 180));
}

TEST(Pose, MatricesAreProductsOfRotations) {
  // By SciPy: Rotation.from_euler( 'ZYX', [ roll, -pan, -tilt ] ) and ( 'ZXY', [ roll, -tilt, -pan ] ).
  const ets_Float3DVec pose(20, 30, 40);
  EXPECT_LT(difference(vde_poseMat(pose, vde_ROLL_PAN_TILT),
                       {0.663414, -0.473021, -0.579769, 0.55667, 0.829769, -0.0400088, 0.5, -0.296198, 0.813798}),
            1e-6);
  EXPECT_LT(difference(vde_poseMat(pose, vde_ROLL_TILT_PAN),
                       {0.553491, -0.604023, -0.573415, 0.687672, 0.719846, -0.0944929, 0.469846, -0.34202, 0.813798}),
            1e-6);

  uint32 seed = 1;
  const auto random = [&seed](int32 rangeA) {
    seed = ebs_randomInt(seed);
    return static_cast<float>(int32(seed >> 8) % (20 * rangeA) - 10 * rangeA) / 10;
  };
  for (int32 i = 0; i < 5000; ++i) {
    const ets_Float3DVec angles(random(89), random(89), random(180));
    const ets_Float3DMat tilt = rotation({1, 0, 0}, -angles.x), pan = rotation({0, 1, 0}, -angles.y),
                         roll = rotation({0, 0, 1}, angles.z);
    for (const vde_EulerConvention convention : kConventions) {
      const ets_Float3DMat mat = vde_poseMat(angles, convention);
      ASSERT_LT(difference(mat, roll * (convention == vde_ROLL_PAN_TILT ? pan * tilt : tilt * pan)), 1e-6);
      ASSERT_LT((vde_poseVec(mat, convention) - angles).norm(), 0.01);
    }
  }
}

TEST(Pose, AnglesGiveTheirMatrixBackAlsoAtThePoles) {
  for (const vde_EulerConvention convention : kConventions) {
    for (int32 i = 0; i < 8 * 8 * 8; ++i) {
      const ets_Float3DMat mat =
          rotation({0, 0, 1}, i % 8 * 45) * rotation({0, 1, 0}, i / 8 % 8 * 45) * rotation({1, 0, 0}, i / 64 * 45);
      // The nudge away from 90 degrees is up to 0.01 degrees.
      ASSERT_LT(difference(vde_poseMat(vde_poseVec(mat, convention), convention), mat), 1e-3) << i;
    }
    const ets_FloatVec rigid{10, -20, 170, 2.5};
    EXPECT_TRUE(vde_rigidVec(vde_rigidMat(rigid, convention), convention).isApproxEqual(rigid));
    EXPECT_FLOAT_EQ(vde_rigidVec(ets_Float3DMat::identity() * -2, convention)[3], -2);  // mirrored
    ets_Float3DMat mirrored = vde_poseMat({10, -20, 170}, convention);
    vde_mirrorPose(mirrored, convention);
    EXPECT_LT(difference(mirrored, vde_poseMat({10, 20, 170}, convention)), 1e-6);
  }
  EXPECT_THAT(ert_messageOf([] { vde_rigidVec({}, vde_EulerConvention(2)); }), HasSubstr("unhandled convention '2'"));
  EXPECT_THAT(ert_messageOf([] { vde_rigidMat({1, 2, 3}, vde_ROLL_PAN_TILT); }), HasSubstr("rigidVecA.size() < 4"));
}

TEST(LinearPoseEstimator, FindsThePoseOfAPicture) {
  vde_initLib();
  egp_SpatialGraph model;
  for (const ets_Float3DVec& pos :
       {ets_Float3DVec(-30, -20, 0), {30, -20, 0}, {0, 5, 25}, {-20, 35, 8}, {20, 35, 8}, {0, 60, -5}}) {
    egp_SpatialNode& node = model.addNode();
    node.idE = model.nodeCount();
    node.posE = pos;
  }
  vde_LinearPoseEstimator estimator;
  egp_SpatialGraph picture;
  ets_Float3DMat pose;
  EXPECT_THAT(ert_messageOf([&] { estimator.process(picture, pose); }), HasSubstr("ref graph missing"));
  estimator.refGraphE = model;
  for (const ets_Float3DVec& angles : {ets_Float3DVec(0, 0, 0), {15, -35, 20}, {-25, 40, -150}}) {
    picture = model;
    picture.transform(ets_Float3DAlt(vde_poseMat(angles, vde_ROLL_TILT_PAN) * 1.7f, {100, 200, 0}));
    for (int32 i = 0; i < picture.nodeCount(); ++i) picture.node(i).posE.z = 0;
    estimator.process(picture, pose);
    EXPECT_LT((vde_poseVec(pose, vde_ROLL_TILT_PAN) - angles).norm(), 0.01);
  }
}

}  // namespace
