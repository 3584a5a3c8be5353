#include "patch_detectors/vlf/HitLogger.h"

#include "foundation/ebs/ObjectTest.h"
#include "patch_detectors/vlf/Library.h"

namespace {

struct Cluster {
  float x, weight;
  bool operator==(const Cluster&) const = default;
};

std::vector<Cluster> clustersOf(vlf_HitLogger& loggerA, std::initializer_list<Cluster> hitsA) {
  for (const Cluster& hit : hitsA) loggerA.add(vlf_Hit(ets_Float2DVec(hit.x, 0), hit.weight));
  std::vector<Cluster> clusters;
  const int32 count = loggerA.cluster();
  EXPECT_EQ(loggerA.cluster(), count);
  for (int32 i = 0; i < count; ++i) {
    const vlf_Hit hit = loggerA.avgHit(i);
    clusters.push_back({hit.vecE[0], hit.weightE});
  }
  return clusters;
}

}  // namespace

TEST(HitLogger, GroupsHitsAroundTheStrongest) {
  vlf_initLib();
  using Clusters = std::vector<Cluster>;
  const struct {
    float collect, prune, minWeight;
    std::initializer_list<Cluster> hits;
    Clusters clusters;
  } cases[] = {
      {0, -1, -9, {{0, 1}, {0, 2}}, {{0, 2}, {0, 1}}},
      // A chain: each belongs to its stronger neighbour, and so all to the first.
      {1.5, -1, -9, {{2, 1}, {0, 4}, {1, 3}, {9, 1}}, {{0.625, 8}, {9, 1}}},
      {1.5, 1.5, -9, {{2, 1}, {0, 5}, {1, 3}}, {{0.375, 8}}},
      // Between two, to the nearer one.
      {5, -1, -9, {{0, 8}, {6, 9}, {4, 3}}, {{5.5, 12}, {0, 8}}},
      // Twins are one.
      {5, -1, -9, {{0, 2}, {1, 2}}, {{0.5, 4}}},
      {5, -1, 2, {{0, 2}, {1, 1}}, {{0, 2}}},
  };
  for (const auto& [collect, prune, minWeight, hits, clusters] : cases) {
    vlf_HitLogger logger;
    logger.collectDistanceE = collect;
    logger.pruneDistanceE = prune;
    logger.minWeightE = minWeight;
    EXPECT_EQ(clustersOf(logger, hits), clusters);
    // The next hit begins a new collection.
    EXPECT_EQ(clustersOf(logger, {{7, 3}}), (Clusters{{7, 3}}));
    EXPECT_THAT(ert_messageOf([&] { logger.avgHit(1); }), testing::HasSubstr("index out of range"));
  }
}
