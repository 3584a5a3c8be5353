/*
 * Checks the clusterers against groups planted in TestFaces and against a small hand-made table.
 * The Clusterers tests run once per class name, on an object made afresh for each test. The
 * Clusterer tests compare runs with unlimited, little and no cache memory, and the distributed
 * clusterer, by their results. Several tests feed the clusters of one call into the next, so the
 * order of the calls matters.
 */
#include "recognition/vcr/Clusterer.h"

#include "foundation/ebs/ObjectTest.h"
#include "recognition/vcr/DistributedClusterer.h"
#include "recognition/vcr/Library.h"
#include "recognition/vcr/TestFaces.h"

namespace {

// What must hold for any clusterer of the library.
class Clusterers : public testing::TestWithParam<const char*> {
 protected:
  Clusterers() {
    vcr_initLib();
    objectE.create(ebs_classId(GetParam()));
  }
  evc_Clusterer& clusterer() { return dynamic_cast<evc_Clusterer&>(*objectE); }

 private:
  ebs_ObjectPtr objectE;
};

INSTANTIATE_TEST_SUITE_P(All, Clusterers, testing::Values("vcr_Clusterer", "vcr_DistributedClusterer"));

TEST_P(Clusterers, FindThePlantedGroups) {
  TestFaces faces(300, 20, 0.2f);
  EXPECT_EQ(clusterer().createClusters(faces.relator(), 0.5f, faces.infosE), 20);
  faces.expectPlantedGroups();
}

TEST_P(Clusterers, NeverJoinFacesThatRepelEachOther) {
  for (uint32 seed = 1; seed <= 5; ++seed) {
    SCOPED_TRACE(seed);
    TestFaces faces(300, 20, seed % 2 ? 0.2f : 1.f, seed);
    faces.repel(50, 2);
    EXPECT_GT(clusterer().createClusters(faces.relator(), 0.5f, faces.infosE), 15);
    EXPECT_EQ(faces.repelledTogether(), 0);
    faces.keepClusters();
    clusterer().mergeClusters(faces.relator(), 0.3f, faces.infosE);
    EXPECT_EQ(faces.repelledTogether(), 0);
    clusterer().assignClusters(faces.relator(), 0.3f, faces.infosE);
    EXPECT_EQ(faces.repelledTogether(), 0);
  }
}

// Of ten persons with ten faces each, the first five have two clusters with three faces in each. The ids leave gaps.
TEST_P(Clusterers, ExtendAndMergeTheClustersThatThereAre) {
  TestFaces faces(100, 10, 0.2f);
  for (int32 i = 0; i < 60; ++i) {
    // Person 3 gets cluster 130 for the faces before 30 and 135 for those up to 59; persons 5 to 9
    // get none.
    if (faces.person(i) < 5) faces.infosE[i].inClusterIdE = 100 + 10 * faces.person(i) + (i < 30 ? 0 : 5);
  }
  // Six of the ten faces of each of the first five persons have a cluster already, which leaves 5
  // * 4 = 20 to assign.
  EXPECT_EQ(clusterer().assignClusters(faces.relator(), 0.5f, faces.infosE), 20);
  for (int32 i = 0; i < 100; ++i) {
    const int64 id = faces.infosE[i].outClusterIdE;
    // 130 and 135 both give 3, so either cluster of a person will do. The id 0 counts as 5, and so
    // do persons 5 to 9, who have no cluster to join.
    EXPECT_EQ(id == 0 ? 5 : (id - 100) / 10, std::min(faces.person(i), 5)) << i;
  }
  faces.keepClusters();

  // Two faces that must stay apart keep the clusters of person 0 apart.
  faces.infosE[0].inRepelIdE = faces.infosE[30].inRepelIdE = 1;
  // Persons 1 to 4 lose one of their two clusters each.
  EXPECT_EQ(clusterer().mergeClusters(faces.relator(), 0.5f, faces.infosE), 4);
  EXPECT_NE(faces.infosE[0].outClusterIdE, faces.infosE[30].outClusterIdE);
  faces.infosE[0].inRepelIdE = 0;
  // Face 30 is left alone with its repel id, which then binds nobody. The ids going in are still
  // those from before the first merge, hence 5 clusters go and not 1.
  EXPECT_EQ(clusterer().mergeClusters(faces.relator(), 0.5f, faces.infosE), 5);
  EXPECT_EQ(faces.infosE[31].outClusterIdE, 110);
  faces.keepClusters();

  // Only persons 5 to 9 need new clusters; the merged ones stay and keep their ids.
  EXPECT_EQ(clusterer().createClusters(faces.relator(), 0.5f, faces.infosE), 5);
  faces.expectPlantedGroups();
  EXPECT_EQ(faces.infosE[31].outClusterIdE, 110);
}

TEST_P(Clusterers, JoinFacesThatAttractEachOther) {
  TestFaces faces(10, 10, 0);
  // The shared attract id outweighs the shared repel id and adds 1 to the similarity, which lifts
  // this pair alone above the threshold of 1.
  for (const int32 i : {2, 5}) {
    faces.infosE[i].inAttractIdE = 7;
    faces.infosE[i].inRepelIdE = 3;
  }
  EXPECT_EQ(clusterer().createClusters(faces.relator(), 1, faces.infosE), 1);
  for (int32 i = 0; i < 10; ++i) EXPECT_EQ(faces.infosE[i].outClusterIdE, i == 2 || i == 5) << i;

  // So do clusters, whichever of their faces it is.
  for (int32 i = 0; i < 10; ++i) {
    faces.infosE[i].inClusterIdE = 1 + i / 5;
    faces.infosE[i].inRepelIdE = 0;
    // Faces 4 and 9 get the attract id 1, one in each of the two clusters.
    faces.infosE[i].inAttractIdE = i % 5 == 4;
  }
  EXPECT_EQ(clusterer().mergeClusters(faces.relator(), 1, faces.infosE), 1);
}

// Cues that are nothing but their positions in this table.
class TableRelator : public evc_Relator {
 public:
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override {
    return simsE[cue1A.formatId()][cue2A.formatId()];
  }
  void set(int32 aA, int32 bA, float simA) { simsE[aA][bA] = simsE[bA][aA] = simA; }

 private:
  float simsE[7][7] = {};
};

// Faces 4, 5 and 6 repel each other. Once 6 has left for its best neighbour, two faces could take its place.
TEST_P(Clusterers, KeepRepelledFacesApartThatFollowTheirNeighbours) {
  TableRelator relator;
  // The pairs not listed stay at 0, below the threshold. Face 1 is a neighbour of 4, 5 and 6, but
  // can share a cluster with only one of them.
  const std::tuple<int32, int32, float> sims[] = {{0, 2, 0.85f}, {0, 3, 0.3f}, {0, 6, 0.7f},
                                                  {1, 3, 0.45f}, {1, 4, 0.4f}, {1, 5, 0.55f},
                                                  {1, 6, 0.7f},  {3, 4, 0.3f}, {3, 6, 0.25f}};
  for (const auto& [a, b, sim] : sims) relator.set(a, b, sim);
  evc_FloatCue cues[7];
  evc_CueInfoArr infos;
  infos.size(7);
  for (int32 i = 0; i < 7; ++i) {
    cues[i].formatIdE = i;
    infos[i].cuePtrE = &cues[i];
    infos[i].inRepelIdE = i >= 4;
  }
  EXPECT_EQ(clusterer().createClusters(relator, 0.2f, infos), 2);
  // With two clusters for three faces that repel each other, one has to stay at id 0. These checks
  // would fail if two did.
  EXPECT_NE(infos[4].outClusterIdE, infos[5].outClusterIdE);
  EXPECT_NE(infos[5].outClusterIdE, infos[6].outClusterIdE);
  EXPECT_NE(infos[6].outClusterIdE, infos[4].outClusterIdE);
}

// The faces are hard to tell apart, so that each difference in rounding or order shows.
TEST(Clusterer, FindsTheSameWithLittleMemoryAndByTheMatrix) {
  vcr_initLib();
  using Function = int32 (vcr_BaseClusterer::*)(const evc_Relator&, float, evc_CueInfoArr&) const;
  for (uint32 seed = 1; seed <= 6; ++seed) {
    SCOPED_TRACE(seed);
    TestFaces faces(200, 12, 0.5f, seed);
    if (seed % 2) faces.repel(20, 2);
    vcr_Clusterer clusterer;
    for (const Function function :
         {Function(&vcr_BaseClusterer::createClusters), Function(&vcr_BaseClusterer::assignClusters),
          Function(&vcr_BaseClusterer::mergeClusters)}) {
      clusterer.setMemoryLimit(-1);
      (clusterer.*function)(faces.relator(), 0.3f, faces.infosE);
      const std::string expected = faces.result();
      // The list is made before the loop starts, so the tenth is one of the run without a limit.
      for (const int64 limit : {clusterer.lastCacheBytes() / 10, int64(0)}) {
        clusterer.setMemoryLimit(limit);
        (clusterer.*function)(faces.relator(), 0.3f, faces.infosE);
        EXPECT_EQ(faces.result(), expected);
        // Less than 8 bytes for each of the 200 records may come on top of the limit.
        EXPECT_LT(clusterer.lastCacheBytes(), limit + 8 * 200);
      }
      (vcr_DistributedClusterer().*function)(faces.relator(), 0.3f, faces.infosE);
      EXPECT_EQ(faces.result(), expected);
      faces.keepClusters();
      for (int32 i = 0; i < 50; ++i) faces.infosE[i].inClusterIdE = 0;  // for assignClusters
    }
  }
}

TEST(Clusterer, DoesNothingWhenTooLittleFits) {
  vcr_initLib();
  TestFaces faces(100, 5, 0.2f);
  vcr_Clusterer clusterer;
  clusterer.setMinEfficiency(0.5f);
  EXPECT_EQ(clusterer.createClusters(faces.relator(), 0.5f, faces.infosE), 5);
  // A quarter of the bytes is to hold less than half of the rows, so that the run is refused. The
  // id must then be 0, whatever the first run gave.
  clusterer.setMemoryLimit(clusterer.lastCacheBytes() / 4);
  EXPECT_EQ(clusterer.createClusters(faces.relator(), 0.5f, faces.infosE), -1);
  EXPECT_EQ(faces.infosE[0].outClusterIdE, 0);
}

TEST(CueInfoBase, FindsIdsThatNobodyHas) {
  vcr_initLib();
  const struct {
    std::vector<int64> used;
    int32 maxId;
    int64 first;
  } cases[] = {{{}, 0, 1}, {{1, 2}, 2, 3}, {{1, 2, 9}, 3, 3}, {{1, 2, 9}, 7, 10}, {{-5}, 0, 1}};
  // With 1, 2 and 9 in use, a maxId of 3 needs four ids in a row and finds them from 3 on; one of
  // 7 needs eight and has to start at 10. Negative ids do not lower the start.
  for (const auto& [used, maxId, first] : cases) {
    evc_CueInfoArr infos;
    infos.size(int32(used.size()));
    const evc_FloatCue cue;
    for (size_t i = 0; i < used.size(); ++i) {
      infos[i].inClusterIdE = used[i];
      infos[i].cuePtrE = &cue;
    }
    const evc_Relator relator;
    vcr_CueInfoBase base;
    base.relatorPtrE = &relator;
    // The cues all have a cluster, so none becomes a record, yet their ids are counted.
    base.create(infos, vcr_UNCLUSTERED);
    EXPECT_EQ(base.firstFreeId(maxId), first);
  }
}

}  // namespace
