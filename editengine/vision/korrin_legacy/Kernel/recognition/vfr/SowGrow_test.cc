#include <set>

#include "cues/evc/FloatCue.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/ets/Matrices.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfr/SowGrowClusterers.h"
#include "recognition/vfr/SowGrowRelators.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Cues whose format is their number, with a table of similarities and their pictures.
class TableRelator : public evc_Relator {
 public:
  using evc_Relator::imageStamp;
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override {
    return simsE[cue1A.formatId()][cue2A.formatId()];
  }
  uint32 imageStamp(const evc_Cue& cueA) const override { return stampsE[cueA.formatId()]; }

  ets_FloatMat simsE;
  ebs_IntArr stampsE;
};

class SowGrow : public testing::Test {
 protected:
  SowGrow() { vfr_initLib(); }

  void makeCues(int32 countA) {
    relatorE.simsE.size(countA, countA);
    relatorE.simsE.fill(0);
    relatorE.stampsE = ebs_IntArr(countA);
    evc_FloatCue cue;
    for (cue.formatIdE = 0; cue.formatIdE < countA; ++cue.formatIdE) cuesE.append(cue);
  }
  void setSim(int32 aA, int32 bA, float simA) { relatorE.simsE[aA][bA] = relatorE.simsE[bA][aA] = simA; }

  TableRelator relatorE;
  ebs_ObjectArr cuesE;
};

// 20 persons with 15 unit vectors each, about a random centre.
class PlantedGroups : public SowGrow {
 protected:
  static constexpr int32 kPersons = 20, kCues = 300, kSize = 64;

  PlantedGroups() {
    makeCues(kCues);
    ert_TmplArr<ets_FloatVec> vecs(kCues);
    ets_FloatVec center;
    for (int32 i = 0; i < kCues; ++i) {
      if (i % 15 == 0) center = randomVec();
      vecs[i] = (center + randomVec() * 0.4f).normalized();
      personsE.append(i / 15);
      for (int32 j = 0; j <= i; ++j) setSim(i, j, ebs_dotProduct(vecs[i].data(), vecs[j].data(), kSize));
    }
  }

  int32 random() { return int32((seedE = ebs_randomInt(seedE)) >> 8); }
  ets_FloatVec randomVec() {
    ets_FloatVec vec(kSize);
    for (float& value : vec) value = float(random() % 2001 - 1000);
    return vec.normalized();
  }
  // One cue of each person has its cluster already.
  ebs_IntArr founders() const {
    ebs_IntArr ids(kCues);
    for (int32 i = 0; i < kCues; ++i) ids[i] = i % 15 == i / 15 % 15 ? personsE[i] : -1;
    return ids;
  }

  uint32 seedE = 1;
  ebs_IntArr personsE;
};

// Whether two arrays of ids describe the same groups.
bool areSameGroups(const ebs_IntArr& ids1A, const ebs_IntArr& ids2A) {
  std::set<std::pair<int32, int32>> pairs;
  for (int32 i = 0; i < ids1A.size(); ++i) pairs.emplace(ids1A[i], ids2A[i]);
  return int32(pairs.size()) == ids1A.max() + 1 && int32(pairs.size()) == ids2A.max() + 1 && ids1A.min() >= 0;
}

TEST_F(PlantedGroups, ComeBack) {
  vfr_SowGrowClusterer plain;
  vfr_SowGrowStampClusterer stamp;
  vfr_AdvancedSowGrowRelator advanced;
  const auto test = [&](const auto& groupingA) {
    ebs_IntArr ids(kCues);
    ids.fill(-1);
    EXPECT_EQ(groupingA.createClusters(cuesE, relatorE, ids, -1, -1), kPersons);
    EXPECT_TRUE(areSameGroups(ids, personsE));
    ids = founders();
    EXPECT_EQ(groupingA.assignClusters(cuesE, relatorE, ids, -1), kCues - kPersons);
    EXPECT_EQ(ids, personsE);
  };
  test(vfr_SowGrowClusterRelator());
  for (const int32 cap : {25000000, 3600, 0}) {  // in one block, in 5, and without a limit
    SCOPED_TRACE(cap);
    plain.sowGrowE.createClustersPairsCapE = plain.sowGrowE.assignClustersPairsCapE = cap;
    advanced.sowGrowE = plain.sowGrowE;
    stamp.sowGrowE.createClustersPairsCapE = stamp.sowGrowE.assignClustersPairsCapE = cap;
    test(plain);
    test(stamp);
    test(advanced);
  }
}

// Of the faces that one person seems to have in a picture, a cluster takes one.
TEST_F(PlantedGroups, HaveOneFaceOfEachPicture) {
  for (int32& picture : relatorE.stampsE) picture = 1 + random() % 60;
  std::set<std::pair<int32, int32>> faces;
  for (int32 i = 0; i < kCues; ++i) faces.emplace(personsE[i], relatorE.stampsE[i]);
  ASSERT_LT(faces.size(), kCues - 10);
  vfr_SowGrowStampClusterer clusterer;
  for (const int32 cap : {-1, 3600}) {
    clusterer.sowGrowE.createClustersPairsCapE = clusterer.sowGrowE.assignClustersPairsCapE = cap;
    ebs_IntArr created(kCues), assigned = founders();
    created.fill(-1);
    clusterer.createClusters(cuesE, relatorE, created, -1, -1);
    clusterer.assignClusters(cuesE, relatorE, assigned, -1);
    for (const ebs_IntArr& ids : {created, assigned}) {
      std::set<std::pair<int32, int32>> found;
      for (int32 i = 0; i < kCues; ++i) {
        if (ids[i] < 0) continue;
        EXPECT_TRUE(found.emplace(ids[i], relatorE.stampsE[i]).second) << i << " with cap " << cap;
      }
      EXPECT_EQ(found.size(), faces.size());
    }
  }
}

// The first cue has neighbours in two groups and is sown before them, but stays alone.
TEST_F(SowGrow, ASingleCueJoinsItsClosestNeighbour) {
  makeCues(7);
  for (const int32 i : {1, 2, 4, 5}) setSim(i, i + 1, 0.985f);
  setSim(0, 1, 0.86f);
  setSim(0, 4, 0.85f);
  ebs_IntArr ids(7), stampIds(7);
  ids.fill(-1);
  stampIds.fill(-1);
  EXPECT_EQ(vfr_SowGrowClusterer().createClusters(cuesE, relatorE, ids), 2);
  EXPECT_THAT(ids, ElementsAre(0, 0, 0, 0, 1, 1, 1));
  EXPECT_EQ(vfr_SowGrowStampClusterer().createClusters(cuesE, relatorE, stampIds), 2);
  EXPECT_EQ(stampIds, ids);
}

TEST_F(SowGrow, FusesAndDividesClusters) {
  makeCues(9);
  for (int32 i = 0; i < 9; ++i) {
    for (int32 j = 0; j < i; ++j) setSim(i, j, i < 4 || j >= 4 ? 0.9f : 0);
  }
  for (const int32 i : {4, 5, 6}) setSim(i, i - 3, 0.75f);
  vfr_SowGrowClusterer clusterer;
  ebs_IntArr ids{7, -1, -1, -1, -1, -1, -1, -1, -1};
  EXPECT_EQ(clusterer.createClusters(cuesE, relatorE, ids), 2);
  EXPECT_THAT(ids, ElementsAre(7, 9, 9, 9, 8, 8, 8, 8, 8));
  clusterer.sowGrowE.fuseThrE = 0.9f;
  ids = ebs_IntArr{7, -1, -1, -1, -1, -1, -1, -1, -1};
  EXPECT_EQ(clusterer.createClusters(cuesE, relatorE, ids, -1, 3), 3);
  EXPECT_THAT(ids, ElementsAre(7, 8, 9, 10, 8, 9, 10, 8, 9));
  EXPECT_THAT(ert_messageOf([&] { clusterer.createClusters(ebs_ObjectArr(), relatorE, ids); }),
              HasSubstr("vfr_SowGrowClusterer::createClusters"));
}

TEST_F(SowGrow, ASubSetStandsForAll) {
  makeCues(4);
  setSim(0, 1, 0.9f);
  setSim(0, 2, 0.8f);
  setSim(0, 3, 0.1f);
  setSim(1, 2, 0.7f);
  const auto subSet = [&](int32 sizeA) {
    ebs_IntArr indices;
    const int32 count = vfr_SowGrowClusterer().createClusterSubSet(cuesE, relatorE, sizeA, indices);
    EXPECT_EQ(count, indices.size());
    return indices;
  };
  EXPECT_THAT(subSet(0), ElementsAre());
  EXPECT_THAT(subSet(1), ElementsAre(0));
  EXPECT_THAT(subSet(2), ElementsAre(0, 2));
  EXPECT_THAT(subSet(5), ElementsAre(0, 1, 2, 3));
}

TEST_F(SowGrow, ClustersAreComparedByTheirPairs) {
  makeCues(10);
  for (int32 i = 0; i < 10; ++i) {
    for (int32 j = 0; j < 10; ++j) relatorE.simsE[i][j] = float(10 * i + j) / 100;
  }
  vfr_StdClusterRelator relator;
  const auto compare = [&](vfr_SimNorm normA, int32 capA) {
    relator.compareClustersNormE = normA;
    relator.compareClustersPairsCapE = capA;
    return relator.compareClusters(relatorE, cuesE, cuesE);
  };
  for (const int32 cap : {0, -1, 101}) EXPECT_FLOAT_EQ(compare(vfr_SIM_NORM_AVG, cap), 0.495f);
  EXPECT_FLOAT_EQ(compare(vfr_SIM_NORM_RMS, -1), std::sqrt(0.32835f));
  EXPECT_FLOAT_EQ(compare(vfr_SIM_NORM_MAX, -1), 0.99f);
  // The generator begins with 16807 and 282475249, which is 0.13 of its range.
  EXPECT_FLOAT_EQ(compare(vfr_SIM_NORM_AVG, 1), 0.01f);
  EXPECT_NEAR(compare(vfr_SIM_NORM_AVG, 100), 0.495, 0.1);
  EXPECT_NE(compare(vfr_SIM_NORM_AVG, 100), 0.495f);
  EXPECT_FLOAT_EQ(relator.compareToCluster(relatorE, evc_FloatCue(), cuesE), 0.09f);
  EXPECT_EQ(relator.compareClusters(relatorE, cuesE, ebs_ObjectArr()), 0);

  vfr_SimMapClusterRelator mapped;
  EXPECT_THAT(ert_messageOf([&] { mapped.compareClusters(relatorE, cuesE, cuesE); }), HasSubstr("clusterRelatorE"));
  mapped.clusterRelatorE = relator;
  mapped.mapE.aE = 0.3f;
  mapped.mapE.bE = 0.1f;
  const float plain = mapped.compareClusters(relatorE, cuesE, cuesE);
  EXPECT_EQ(plain, relator.compareClusters(relatorE, cuesE, cuesE));
  mapped.applyToCompareClustersE = mapped.applyToCompareToClusterE = true;
  EXPECT_FLOAT_EQ(mapped.compareClusters(relatorE, cuesE, cuesE), plain + 0.1f);
  EXPECT_FLOAT_EQ(mapped.compareToCluster(relatorE, evc_FloatCue(), cuesE), 0.29f);
}

TEST_F(SowGrow, OldRelatorsAreNoLongerRead) {
  EXPECT_THAT(ert_messageOf([] { ebs_objectFrom(ebs_streamOf(vfr_AdvancedSowGrowRelator(), esm_IO_TEXT)); }),
              HasSubstr("module RELstd_101, please switch\nto RELstd_102."));
  EXPECT_THROW(ebs_objectFrom(ebs_streamOf(vfr_SowGrowClusterRelator(), esm_IO_BINARY)), ert_NotImplementedError);
}

}  // namespace
