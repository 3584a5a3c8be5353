#include <random>

#include "cues/est/Kernels.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/TestGraph.h"
#include "mathematics/vop/Library.h"
#include "mathematics/vop/SclOps.h"
#include "recognition/vfs/Library.h"
#include "recognition/vfs/Relators.h"
#include "recognition/vfs/SclMaps.h"
#include "recognition/vfs/VecMaps.h"

namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

// An answer that does not depend on the vector.
vop_LinSclMap constant(float valueA, int32 sizeA) {
  vop_LinSclMap map;
  map.vecE.size(sizeA);
  map.offsE = valueA;
  return map;
}

TEST(SimNormers, Rescale) {
  vfs_initLib();
  vfs_StdDevSimNormer deviation;
  vfs_WindowSimNormer window;
  window.minSimE = 0.5;
  window.simNormerE = vfs_AvgSimNormer();
  vfs_SimNormerArr twice;
  twice.arrE.append(vfs_AvgSimNormer());
  twice.arrE.append(vfs_L1SimNormer());
  ebs_FloatArr equal(10);
  equal.fill(0.3f);
  const struct {
    const vfs_SimNormer& normer;
    ebs_FloatArr sims, normed;
  } kCases[] = {
      {vfs_AvgSimNormer(), {0.2f, 0.4f, 0.6f}, {0.4f, 0.5f, 0.6f}},
      {vfs_MaxQSimNormer(), {0.9f, 0.1f, 0.2f}, {0.9f, 0.1f, 0.2f}},
      {vfs_MaxQSimNormer(), {0.9f, 0.1f, 0.2f, 0.3f}, {0.5f, 0.1f, 0.15f, 0.2f}},
      {vfs_L1SimNormer(), {1, -1}, {0.25f, -0.25f}},
      {vfs_L2SimNormer(), {1, -1}, {0.25f, -0.25f}},
      {vfs_L2SimNormer(), {0, 0}, {0, 0}},
      {deviation, equal, equal},
      {deviation, {0, 2}, {0, 0.2f}},
      {window, {0.2f, 0.6f, 1, 0.8f}, {0.2f, 0.7f, 1, 0.8f}},
      {twice, {0.2f, 0.4f, 0.6f}, {0.2f, 0.25f, 0.3f}},
  };
  for (const auto& test : kCases) {
    ebs_FloatArr sims = test.sims;
    test.normer.norm(sims);
    EXPECT_THAT(sims, Pointwise(FloatNear(1e-6), test.normed)) << test.normer.classId().name();
  }
}

TEST(PolarMap, IsTurnedBack) {
  vfs_initLib();
  vfs_PolarMap to, from;
  from.toPolarE = false;
  std::mt19937 random(1);
  std::normal_distribution<float> number;
  for (int32 i = 0; i < 1000; ++i) {
    ets_FloatVec vec(1 + random() % 40);
    for (float& element : vec) element = random() % 4 ? number(random) : 0;
    if (vec.size() == 1) vec[0] = std::fabs(vec[0]);
    ASSERT_THAT(from.map(to.map(vec)), Pointwise(FloatNear(1e-5), vec)) << i;
  }
  const float pi = M_PI;
  EXPECT_THAT(to.map({0, -1}), Pointwise(FloatNear(1e-6), {pi, 1.0f}));
  EXPECT_THAT(to.map({0, 1, 1}), Pointwise(FloatNear(1e-6), {0.0f, pi / 4, std::sqrt(2.0f)}));
}

// The rows are unit vectors at right angles.
TEST(Projections, SplitAVectorInTwo) {
  vfs_initLib();
  vfs_Projector projector;
  projector.altE = ets_FloatMat(4, 2);
  vfs_LdpMap rest;
  rest.complementaryE = true;
  constexpr float kRows[2][4] = {{0.6f, 0, 0.8f, 0}, {0, 1, 0, 0}};
  for (int32 i = 0; i < 2; ++i) {
    ets_FloatVec row(4);
    std::copy_n(kRows[i], 4, row.begin());
    std::copy_n(kRows[i], 4, &projector.altE[i][0]);
    rest.vecArrE.append(row);
  }
  const ets_FloatVec vec{1, 2, 3, 4}, inside = projector.map(vec), outside = rest.map(vec);
  EXPECT_THAT(projector.map(inside), Pointwise(FloatNear(1e-6), inside));
  EXPECT_THAT(inside + outside, Pointwise(FloatNear(1e-6), vec));
  EXPECT_NEAR(ebs_dotProduct(inside.data(), outside.data(), 4), 0, 1e-6);
  rest.complementaryE = false;
  rest.bijectiveE = true;
  rest.diagArrE = {2, 2};
  EXPECT_THAT(rest.map(vec), Pointwise(FloatNear(1e-6), vec + inside));
  EXPECT_THAT(ert_messageOf([&] { rest.map({1, 2}); }), HasSubstr("inVecA.size() (2) != inDimL (4)"));
}

TEST(CompositeMaps, JoinAndMix) {
  vfs_initLib();
  vop_initLib();
  const ets_FloatVec vec{1, 2, 3, 4, 5};
  vfs_SplitMap split;
  split.size1E = 2;
  split.offs2E = 2;
  split.size2E = 3;
  split.map2E = vfs_IdentityMap();
  EXPECT_THAT(split.map(vec), ElementsAre(3, 4, 5));
  split.size2E = 4;
  EXPECT_THAT(ert_messageOf([&] { split.map(vec); }), HasSubstr("input vector size too small"));

  vfs_LocalMapArr local;
  local.sizeArrE = {2, 3};
  local.mapArrE.append(vfs_IdentityMap());
  local.mapArrE.size(2);
  EXPECT_THAT(local.map(vec), ElementsAre(1, 2));

  vop_ScaleVecMap twice;
  twice.factorE = 2;
  vfs_BiMap blend;
  blend.scalarMapE = constant(0.25, 5);
  blend.mapQE = twice;
  blend.mapRE = vfs_IdentityMap();
  EXPECT_THAT(blend.map(vec), Pointwise(FloatNear(1e-6), vec * 1.25f));

  // A weight of 1 for the map, and 1 for the vector itself.
  vfs_KernelMap mix;
  mix.vecArrE.append(vec);
  mix.kernelArrE.append(est_GaussianKernel());
  mix.mapArrE.append(twice);
  mix.bypassWeightE = 1;
  EXPECT_THAT(mix.map(vec), Pointwise(FloatNear(1e-6), vec * 1.5f));
  mix.additiveE = false;
  EXPECT_EQ(mix.map(vec).size(), 10);
}

TEST(ScalarMaps, Score) {
  vfs_initLib();
  vop_initLib();
  vfs_CascadeMap cascade;
  EXPECT_EQ(cascade.map({0}), 1);
  const auto score = [&cascade](float firstA, float secondA) {
    cascade.mapArrE.clear();
    cascade.mapArrE.append(constant(firstA, 1));
    cascade.mapArrE.append(constant(secondA, 1));
    cascade.thrArrE = {0, 0};
    return cascade.map({0});
  };
  EXPECT_FLOAT_EQ(score(0.4, 0.2), 0.15);
  EXPECT_FLOAT_EQ(score(-0.2, 0.9), -1);
  EXPECT_FLOAT_EQ(score(0.4, -0.2), -0.9);

  vfs_Hist2DScalarMap histogram;
  histogram.vxE = {1, 0};
  histogram.vyE = {0, 1};
  histogram.confImageE.size(3, 2);
  for (int32 i = 0; i < 6; ++i) histogram.confImageE.begin()[i] = 32 * i;
  EXPECT_EQ(histogram.map({-2, -2}), 0);
  EXPECT_EQ(histogram.map({0, 5}), 0.5);
  EXPECT_EQ(histogram.map({5, 5}), 0.625);
}

// The face is turned and larger than the reference; its bright eye comes to the same pixels.
TEST(ImageProjector, BringsFacesToTheReference) {
  vfs_initLib();
  vfs_ImageProjector projector;
  projector.graphE = egp_testGraph({{20, 20, 0}, {44, 20, 0}, {32, 44, 0}});
  projector.vectorMapE = vfs_IdentityMap();
  egp_SpatialGraph face = projector.graphE;
  face.rotateXY(0.4, {});
  face.scale(2, {});
  face.translate(ets_Float3DVec(60, 20, 0));
  eim_ByteImage image(200, 200);
  for (int32 y = 0; y < 200; ++y) {
    for (int32 x = 0; x < 200; ++x) {
      image.row(y)[x] = ebs_clampToByte(int32(255 - 12 * (ets_Float2DVec(x, y) - face.node(1).posE.xy()).norm()));
    }
  }
  for (const bool normalize : {false, true}) {
    projector.normalizeLandmarksE = normalize;
    const ets_FloatVec vec = projector.project(image, face);
    EXPECT_EQ(vec.maxIndex(), 20 * 64 + 44) << normalize;
    EXPECT_NEAR(vec.norm2(), 1, 1e-4);
    EXPECT_NEAR(vec.sum(), 0, 1e-4);
  }
}

}  // namespace
