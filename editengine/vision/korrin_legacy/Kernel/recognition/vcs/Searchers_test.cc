#include "recognition/vcs/Searchers.h"

#include "cues/evc/FloatCue.h"
#include "foundation/ebs/ObjectTest.h"
#include "foundation/ert/ErrorTest.h"
#include "recognition/vcs/Library.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

evc_FloatCue cueOf(float valueA) {
  evc_FloatCue cue;
  cue.vecE.append(valueA);
  cue.simMapE.factorE = 1;
  return cue;
}

TEST(Exhaustive, FindsTheMostAlikeInTheOrderOfTheGallery) {
  vcs_initLib();
  ebs_ObjectArr gallery;
  for (const float value : {2.f, 5.f, 1.f, 5.f, 3.f}) gallery.append(cueOf(value));
  const evc_FloatCue probe = cueOf(1);
  ebs_IntArr indices;
  ebs_FloatArr sims;
  vcs_Exhaustive searcher;
  EXPECT_THAT(ert_messageOf([&] { searcher.search(probe, 3, indices, sims); }), HasSubstr("Relator missing"));

  searcher.assign(gallery, evc_Relator());
  EXPECT_EQ(searcher.search(probe, 3, indices, sims), 3);
  EXPECT_THAT(indices, ElementsAre(1, 3, 4));
  EXPECT_THAT(sims, ElementsAre(probe.sim(cueOf(5)), probe.sim(cueOf(5)), probe.sim(cueOf(3))));
  EXPECT_EQ(searcher.search(probe, 9, indices, sims), 5);
  EXPECT_THAT(indices, ElementsAre(1, 3, 4, 0, 2));
  EXPECT_EQ(searcher.search(probe, 0, indices, sims), 0);
  EXPECT_EQ(sims.size(), 0);
}

TEST(RandomFlatCluster, KeepsItsSettingsAndSaysWhyItCannotSearch) {
  vcs_initLib();
  const ebs_ObjectPtr searcher =
      ebs_objectFrom("vcs_RandomFlatCluster 1.00\nrandom seed = 7\nclusters = 12\nsearch density = 0.25\n");
  const auto& cluster = dynamic_cast<vcs_RandomFlatCluster&>(*searcher);
  EXPECT_EQ(cluster.randomSeedE, 7u);
  EXPECT_EQ(cluster.clustersE, 12);
  EXPECT_EQ(cluster.searchDensityE, 0.25f);
  EXPECT_THAT(
      ert_messageOf([&] { ebs_objectFrom("vcs_RandomFlatCluster 1.00\nrandom seed = 7\nsearch density = 1\n"); }),
      HasSubstr("clusters ="));
  EXPECT_THAT(ert_messageOf([&] { vcs_RandomFlatCluster().assign(ebs_ObjectArr(), evc_Relator()); }),
              HasSubstr("uses the Threads library"));
}

}  // namespace
