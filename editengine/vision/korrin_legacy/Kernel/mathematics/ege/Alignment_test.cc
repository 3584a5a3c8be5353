#include <numbers>
#include <random>

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/ege/Library.h"
#include "mathematics/ege/RBFMap.h"

namespace {

using testing::HasSubstr;

class Random {
 public:
  explicit Random(uint32 seedA = 1) : engineE(seedA) {}
  // The same on every machine, unlike the distributions of the standard library.
  float between(float minA, float maxA) { return minA + (maxA - minA) * (engineE() >> 8) / (1 << 24); }
  float angle() { return between(-std::numbers::pi, std::numbers::pi); }
  ets_Float3DVec vec(float extentA = 1) {
    return {between(-extentA, extentA), between(-extentA, extentA), between(-extentA, extentA)};
  }
  ege_Cluster3D cluster(int32 sizeA) {
    ege_Cluster3D cluster;
    for (int32 i = 0; i < sizeA; ++i) cluster.add(vec(50) + ets_Float3DVec(200, 100, 0));
    return cluster;
  }

 private:
  std::mt19937 engineE;
};

template <class Cluster, class Map>
Cluster mapped(const Cluster& clusterA, const Map& mapA) {
  Cluster cluster = clusterA;
  cluster.transform(mapA);
  return cluster;
}

// The greatest distance between the points and their partners.
template <class Cluster>
double distance(const Cluster& aA, const Cluster& bA) {
  double max = 0;
  for (int32 i = 0; i < aA.size(); ++i) {
    const double length = (aA[i] - bA[i]).norm();
    if (!(length <= max)) max = length;  // also when it is no number
  }
  return max;
}

void expectNear(const ets_Float3DMat& matA, const ets_Float3DMat& expectedA, double toleranceA) {
  for (int32 i = 0; i < 3; ++i) {
    for (int32 j = 0; j < 3; ++j) EXPECT_NEAR(matA[i][j], expectedA[i][j], toleranceA) << i << ", " << j;
  }
}

TEST(RigidAlt, FindsThePoseFromAPicture) {
  for (uint32 seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    const ets_Float3DMat rotation = ets_rotationMat(random.vec(2));
    const float scale = random.between(0.5, 3);
    const ets_Float3DAlt pose(rotation * scale, {random.between(-99, 99), random.between(-99, 99), 0});
    ege_Cluster3D model = random.cluster(20);
    // Every other model is flat and tilted, and faces the viewer.
    if (seed % 2) {
      for (ets_Float3DVec& point : model) point.z = 0;
      model.transform(rotation.transposed());
    }
    const ets_Float3DAlt found = ege_rigidAlt(model, ege_Cluster2D(mapped(model, pose)));
    // The rounding of a picture tilts a plane that faces the viewer by its square root.
    expectNear(found.matE, pose.matE, seed % 2 ? 3e-3 : 1e-3);
    const ege_Cluster2D picture(mapped(model, found)), expected(mapped(model, pose));
    EXPECT_LT(distance(picture, expected), 1e-3);
  }
  EXPECT_EQ(ert_messageOf([] { ege_rigidAlt(Random().cluster(3), {}); }),
            "ert_Error ets_Float3DAlt ege_rigidAlt( const ege_Cluster3D& srcA, const ege_Cluster2D& dstA ):\n"
            "cluster-sizes differ");
}

TEST(RigidAlt, FindsThePoseFromThreeLandmarks) {
  constexpr double kTenthOfADegree = 0.1 * std::numbers::pi / 180;
  ege_Cluster3D face;  // eyes and mouth
  for (const ets_Float2DVec& point : {ets_Float2DVec(-32, -20), {32, -20}, {0, 45}}) face.add(ets_Float3DVec(point));
  const ets_Float3DVec nod(1, 0, 0), shake(0, 1, 0);
  for (const ets_Float3DVec& axis : {nod, shake, nod + shake}) {
    for (const float tilt : {0.1f, 0.3f, 0.5f}) {
      const ege_Cluster3D model = mapped(face, ets_rotationMat(axis * tilt));
      for (const float turn : {0.0f, 0.1f, 0.2f, 0.3f}) {
        for (const ets_Float3DVec& turnAxis : {axis, ets_Float3DVec(axis.y, -axis.x, 0)}) {
          SCOPED_TRACE(testing::Message() << "plane tilted by " << tilt << ", head turned by " << turn);
          const ets_Float3DMat pose = ets_rotationMat(turnAxis.normalized() * turn);
          const ege_Cluster2D picture(mapped(model, ets_Float3DAlt(pose * 2, {300, 200, 0})));
          expectNear(ege_rigidAlt(model, picture).matE * 0.5, pose, kTenthOfADegree);
        }
      }
    }
  }
  ege_Cluster3D line;
  for (const int32 size : {0, 1, 2, 5}) {
    line.grid(0, 0, 0, 1, size, 1, 1, 1, 1);
    EXPECT_THAT(ert_messageOf([&] { ege_rigidAlt(line, ege_Cluster2D(line)); }), HasSubstr("in one line tell no pose"));
  }
}

TEST(Alt2D, FindsEachKindOfTransform) {
  Random random;
  const ege_Cluster2D src(random.cluster(12));
  const ets_Float2DMat rotation(0.6, -0.8, 0.8, 0.6), mirrored(0.6, 0.8, 0.8, -0.6);
  const struct {
    ets_Float2DMat mat;
    std::vector<ets_AltType> types;  // that can be this transform
  } cases[] = {
      {{1, 0, 0, 1}, {ets_TRANS, ets_TRANS_SCALE, ets_RIGID, ets_RIGID_MIRROR, ets_RIGID_L2, ets_RIGID_MIRROR_L2}},
      {{2, 0, 0, 2}, {ets_TRANS_SCALE, ets_RIGID, ets_LINEAR, ets_RIGID_MIRROR, ets_RIGID_L2, ets_RIGID_MIRROR_L2}},
      {{0, -2, 2, 0}, {ets_RIGID, ets_LINEAR, ets_RIGID_MIRROR, ets_RIGID_L2, ets_RIGID_MIRROR_L2}},
      {rotation, {ets_RIGID, ets_LINEAR, ets_RIGID_MIRROR, ets_RIGID_L2, ets_RIGID_MIRROR_L2}},
      {mirrored, {ets_LINEAR, ets_RIGID_MIRROR, ets_RIGID_MIRROR_L2}},
      {{1, 2, 3, 4}, {ets_LINEAR}},
  };
  for (const auto& [mat, types] : cases) {
    const ege_Cluster2D dst = mapped(src, ets_Float2DAlt(mat, {-300, 7}));
    for (const ets_AltType type : types) {
      const ets_Float2DAlt alt = src.alt(dst, type);
      EXPECT_LT(distance(mapped(src, alt), dst), 1e-3) << type;
      EXPECT_NEAR(alt.matE.det(), mat.det(), 1e-4) << type;
    }
  }
}

// Where no transform of the kind fits, none that is turned, or also mirrored, otherwise may fit better.
TEST(Alt2D, FindsTheBestRotation) {
  Random random;
  for (int32 n = 0; n < 50; ++n) {
    const ege_Cluster2D src(random.cluster(3 + n % 5)), dst(random.cluster(3 + n % 5));
    const auto error = [&](const ets_Float2DAlt& altA) {
      const ege_Cluster2D image = mapped(src, altA);
      double sum = 0;
      for (int32 i = 0; i < src.size(); ++i) sum += (image[i] - dst[i]).sqrNorm();
      return sum;
    };
    for (const ets_AltType type : {ets_RIGID, ets_RIGID_MIRROR, ets_RIGID_L2, ets_RIGID_MIRROR_L2}) {
      const ets_Float2DAlt alt = src.alt(dst, type);
      const double best = error(alt) - 0.01;
      const bool mayMirror = type == ets_RIGID_MIRROR || type == ets_RIGID_MIRROR_L2;
      const bool isL2 = type == ets_RIGID_L2 || type == ets_RIGID_MIRROR_L2;
      for (int32 i = 0; i < 360 * (1 + mayMirror); ++i) {
        ets_Float2DMat turn;
        turn.setRotation(i * std::numbers::pi / 180);
        if (i >= 360) turn = turn * ets_Float2DMat(1, 0, 0, -1);
        for (const float factor : {0.8f, 1.0f, 1.2f}) {
          if (!isL2 && factor != 1) continue;  // their scale follows from the extents
          ets_Float2DMat other = turn;
          other *= std::sqrt(std::fabs(alt.matE.det())) * factor;
          ASSERT_LE(best, error({other, dst.center() - other.map(src.center())})) << type << " " << i;
        }
      }
    }
  }
}

TEST(Alt3D, FindsEachKindOfTransform) {
  Random random;
  const ege_Cluster3D src = random.cluster(12);
  const ets_Float3DMat rotation = ets_rotationMat({1, 2, -1});
  const ets_Float3DMat mirror(1, 0, 0, 0, 1, 0, 0, 0, -1), xyz(2, 0, 0, 0, 0.5, 0, 0, 0, 3);
  const std::pair<ets_AltType, ets_Float3DMat> cases[] = {
      {ets_TRANS, ets_Float3DMat::identity()},
      {ets_TRANS_SCALE, ets_Float3DMat::identity() * 3},
      {ets_RIGID, rotation * 2},
      {ets_RIGID, rotation * mirror},
      {ets_LINEAR, rotation * xyz},
      {ets_TRANS_SCALE_XYZ, xyz},
  };
  for (const auto& [type, mat] : cases) {
    const ege_Cluster3D dst = mapped(src, ets_Float3DAlt(mat, {-5, 3, 40}));
    const ets_Float3DAlt alt = src.alt(dst, type);
    expectNear(alt.matE, mat, 1e-5);
    EXPECT_LT(distance(mapped(src, alt), dst), 1e-3) << type;
  }
  // A flat set has no linear map of its own.
  ege_Cluster3D flat = src;
  flat.transform(ets_Float3DMat(1, 0, 0, 0, 1, 0, 1, 1, 0));
  testing::internal::CaptureStdout();
  expectNear(flat.alt(mapped(flat, rotation * 2), ets_LINEAR).matE, ets_Float3DMat::identity() * 2, 1e-5);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "no success\n");
}

TEST(Alt, FewPointsDetermineLittle) {
  const ege_Cluster3D src = Random().cluster(3), dst = mapped(src, ets_rotationMat({0, 0, 1}) * 2);
  constexpr struct {
    int32 size;
    ets_AltType type, type2D, type3D;  // those that it comes to
  } kCases[] = {{0, ets_RIGID_MIRROR, ets_IDENTITY, ets_IDENTITY},
                {0, ets_LINEAR, ets_IDENTITY, ets_IDENTITY},
                {1, ets_LINEAR, ets_TRANS, ets_TRANS},
                {1, ets_TRANS_SCALE, ets_TRANS, ets_TRANS},
                {2, ets_LINEAR, ets_RIGID, ets_TRANS_SCALE},
                {2, ets_RIGID, ets_RIGID, ets_TRANS_SCALE},
                {3, ets_LINEAR, ets_LINEAR, ets_RIGID}};
  for (const auto& [size, type, type2D, type3D] : kCases) {
    ege_Cluster3D a = src, b = dst;
    a.size(size);
    b.size(size);
    EXPECT_TRUE(a.alt(b, type) == a.alt(b, type3D)) << size << ", " << type;
    EXPECT_TRUE(ege_Cluster2D(a).alt(ege_Cluster2D(b), type) == ege_Cluster2D(a).alt(ege_Cluster2D(b), type2D))
        << size << ", " << type;
  }
  const ege_Cluster2D src2D(src);
  EXPECT_THAT(ert_messageOf([&] { src2D.alt({}, ets_RIGID); }),
              HasSubstr("ets_Float2DAlt ege_Cluster2D::alt( const ege_Cluster2D& clusterA, ets_AltType altTypeA ) "
                        "const: clusterA.size() = '0' differs from size() = '3' "));
  EXPECT_THAT(ert_messageOf([&] { src2D.alt(src2D, ets_TRANS_SCALE_XYZ); }), HasSubstr("is not handled"));
  for (const ets_AltType type : {ets_RIGID_MIRROR, ets_RIGID_L2, ets_RIGID_MIRROR_L2}) {
    EXPECT_THAT(ert_messageOf([&] { src.alt(src, type); }), HasSubstr("is not handled"));
  }
}

template <class Warp, class Cluster>
void testWarp(const Cluster& srcA, const Cluster& dstA) {
  for (int32 type = ege_RBF_LINEAR; type <= ege_RBF_HAIRY_AUTO_LOCAL; ++type) {
    SCOPED_TRACE(type);
    Warp warp;
    warp.setType(ege_RBFType(type));
    warp.setSigma(30);
    warp.setSrcCluster(srcA);
    warp.setDstCluster(dstA);
    EXPECT_LT(distance(mapped(srcA, warp), dstA), 0.01);
    // Near a control point the warp is near its partner.
    auto point = srcA[0];
    point.x += 0.01;
    EXPECT_LT((warp.map(point) - dstA[0]).norm(), 2);
    ebs_testStreams(warp);

    // A landmark that parts from another at the same place leaves the others where they are.
    Cluster src = srcA, dst = dstA;
    src.add(src[1]);
    dst.add(dst[2]);
    warp.setSrcCluster(src);
    warp.setDstCluster(dst);
    EXPECT_LT(std::min((warp.map(src[1]) - dst[1]).norm(), (warp.map(src[1]) - dst[2]).norm()), 0.01);
    for (int32 i = 2; i < srcA.size(); ++i) EXPECT_LT((warp.map(src[i]) - dst[i]).norm(), 0.01) << i;
    warp.setSrcCluster(srcA);
    warp.setDstCluster(dstA);

    warp.setType(ege_RBF_IDENTITY);
    EXPECT_LT(distance(mapped(srcA, warp), mapped(srcA, srcA.alt(dstA, ets_LINEAR))), 1e-3);
  }
}

TEST(RBFMap, CarriesControlPointsOntoTheirPartners) {
  ege_initLib();
  Random random;
  for (const int32 size : {5, 20}) {
    const ege_Cluster3D src = random.cluster(size);
    ege_Cluster3D dst = src;
    for (ets_Float3DVec& point : dst) point += random.vec(10);
    testWarp<ege_RBFMap3D>(src, dst);
    testWarp<ege_RBFMap2D>(ege_Cluster2D(src), ege_Cluster2D(dst));
    // Two landmarks at one place.
    ege_Cluster2D src2D(src), dst2D(dst);
    src2D.add(src2D[0]);
    dst2D.add(dst2D[0]);
    testWarp<ege_RBFMap2D>(src2D, dst2D);
  }
}

TEST(RBFMap, ChoosesSigmaAndFollowsItsSettings) {
  ege_Cluster2D points;
  points.grid(0, 0, 3, 3, 5, 2);
  ege_RBFMap2D warp;
  EXPECT_THAT(ebs_streamOf(warp, esm_IO_TEXT), HasSubstr("type = ege_RBF_LINEAR\nalt type = ets_LINEAR\nsigma = 1\n"));
  warp.setType(ege_RBF_GAUSSIAN_AUTO);
  warp.setSrcCluster(points);
  EXPECT_EQ(
      ert_messageOf([&] {
        warp.map({0, 0});
      }),
      "ert_Error void ege_RBFMap2D::init() const: source and destination clusters have incompatible size '9' '0'");
  warp.setDstCluster(points);
  warp.init();
  EXPECT_EQ(warp.sigma(), 2);
  ege_Cluster2D moved = points;
  moved.translate({7, 0});
  warp.setDstCluster(moved);
  EXPECT_NEAR(warp.map({1, 1}).x, 8, 1e-3);
  EXPECT_NEAR(warp.alt().vecE.x, 7, 1e-3);

  // The weights of a few thousand would take hours.
  points.grid(0, 0, 40, 30, 1);
  warp.setSrcCluster(points);
  warp.setDstCluster(points);
  EXPECT_THAT(ert_messageOf([&] { warp.init(); }), HasSubstr("1200 points are too many"));
}

}  // namespace
