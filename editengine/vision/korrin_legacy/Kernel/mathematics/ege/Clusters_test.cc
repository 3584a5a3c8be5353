#include "mathematics/ege/Clusters.h"

#include <numbers>

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/ege/Library.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(Clusters, WriteWhatTheyRead) {
  ege_initLib();
  ebs_testLibrary("ege");
  constexpr const char* kTexts[] = {
      "ege_Cluster2D 1.00 size = 2\n( 1, 2 )\n( 3, 4 )\n",
      "ege_Cluster3D ege_Object3D version = 1.00\nversion nr. of ege_Cluster3D = 1.00\nsize = 1\n( 1, 2, 3 )\n",
      "ege_BallCluster2D 1.00 size = 1\n( 1, 2 )\nege_BallCluster2D version = 1.00\n"
      "radius arr = ets_FloatVec size = 1 ( 5 )\n",
      "ege_Cluster2DArr ege_Cluster2DArr version = 1.00\nsize = 0 (  )",
      "ege_Cluster2DArr ege_Cluster2DArr version = 1.00\n"
      "size = 2 ( ege_Cluster2D 1.00 size = 0\n, ege_Cluster2D 1.00 size = 1\n( 1, 2 )\n )",
  };
  for (const char* const text : kTexts) {
    const ebs_ObjectPtr object = ebs_objectFrom(text);
    EXPECT_EQ(ebs_streamOf(*object, esm_IO_TEXT), text);
    ebs_testStreams(*object);
  }
  constexpr std::pair<const char*, const char*> kFaults[] = {
      {"ege_Cluster2D 1.01 size = 0", "higher version number '1.01'"},
      {"ege_Cluster2D 99999999.00 size = 0", "higher version number '21474836.47'"},
      {"ege_BallCluster2D 1.00 size = 2 (1,2) (3,4) ege_BallCluster2D version = 1.00 radius arr = ets_FloatVec ( 5 )",
       "2 points cannot have 1 radii"},
  };
  for (const auto& [text, message] : kFaults) {
    EXPECT_THAT(ert_messageOf([text = text] { ebs_objectFrom(text); }), HasSubstr(message));
  }
}

TEST(Clusters, MoveTheirPoints) {
  ege_Cluster2D cluster;
  EXPECT_TRUE(cluster.center() == ets_Float2DVec());
  EXPECT_TRUE(cluster.boundingBox() == ets_FloatRect());
  cluster.grid(3, 2, {0, 0, 10, 5});
  EXPECT_THAT(cluster, ElementsAre(ets_Float2DVec(0, 0), ets_Float2DVec(5, 0), ets_Float2DVec(10, 0),
                                   ets_Float2DVec(0, 5), ets_Float2DVec(5, 5), ets_Float2DVec(10, 5)));
  EXPECT_TRUE(cluster.center() == ets_Float2DVec(5, 2.5));
  EXPECT_TRUE(cluster.boundingBox() == ets_FloatRect(0, 0, 10, 5));
  EXPECT_FLOAT_EQ(cluster.rmsRadius(), std::sqrt(4 * 25 / 6.0 + 2.5 * 2.5));

  ege_Cluster2D other;
  other.rescale(cluster, {5, 0, 10, 10}, 100, 20);
  EXPECT_TRUE(other[5] == ets_Float2DVec(100, 10));
  other.invRescale(other, {5, 0, 10, 10}, 100, 20);
  EXPECT_TRUE(other == cluster);
  other.rotate(std::numbers::pi / 2, {5, 0});
  EXPECT_LT((other[2] - ets_Float2DVec(5, 5)).norm(), 1e-5);
  EXPECT_FALSE(other == cluster);

  ege_Cluster3D solid;
  solid.grid(0, 0, 0, 2, 2, 2, 1, 1, 1);
  EXPECT_TRUE(solid[3] == ets_Float3DVec(1, 1, 0));
  EXPECT_TRUE(solid[4] == ets_Float3DVec(0, 0, 1));
  solid.copy(cluster);
  EXPECT_TRUE(solid[5] == ets_Float3DVec(10, 5, 0));
  EXPECT_THROW(cluster.grid(0, 0, 1 << 20, 1 << 20, 1), ert_Error);
}

TEST(Clusters, RadiiFollowTheScale) {
  ege_BallCluster2D balls;
  balls.add({1, 1});
  balls.radiusArrE[0] = 3;
  balls.add(balls);
  balls.add({5, 5});
  EXPECT_THAT(balls.radiusArrE, ElementsAre(3, 3, 0));
  balls.set(2, balls, 0);
  balls.scale(2);
  balls.transform(ets_Float2DMat(2, 0, 0, -2));  // also mirrored
  EXPECT_THAT(balls.radiusArrE, ElementsAre(12, 12, 12));
  ege_BallCluster2D half;
  half.rescale(balls, {0, 0, 10, 10}, 5, 5);
  EXPECT_THAT(half.radiusArrE, ElementsAre(6, 6, 6));
  ege_Cluster2D plain;
  plain.grid(0, 0, 5, 1, 1);
  half.copy(plain);
  EXPECT_THAT(half.radiusArrE, ElementsAre(0, 0, 0, 0, 0));
  EXPECT_THROW(half.copy(ege_Cluster3D()), ert_Error);
}

}  // namespace
