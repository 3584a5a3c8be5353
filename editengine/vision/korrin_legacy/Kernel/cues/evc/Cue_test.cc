/*
 * Checks how cues, collections, graphs, relators and clusterers behave, mostly with a small cue
 * that holds one number, so that each expected similarity can be worked out by hand. Error cases
 * compare a part of the message. Tests that need the classes of the library call evc_initLib
 * first.
 */
#include "cues/evc/Clusterer.h"
#include "cues/evc/CueGraph.h"
#include "cues/evc/ExtCue.h"
#include "cues/evc/IdCue.h"
#include "cues/evc/Library.h"
#include "foundation/ebs/ObjectTest.h"

namespace {

using testing::HasSubstr;

// Cues are as alike as their numbers.
class NumberCue : public evc_Cue {
 public:
  explicit NumberCue(float numberA) : numberE(numberA) {}
  int32 formatId() const override { return 7; }

 protected:
  // Numbers 0.5 and 0.25 give 1 - 0.25 = 0.75. The cast to a reference throws for a cue of another
  // class.
  float similarity(const evc_Cue& cueA) const override {
    return 1 - std::abs(numberE - dynamic_cast<const NumberCue&>(cueA).numberE);
  }

 private:
  float numberE;
};

TEST(IdCue, LetsTheCueInsideAnswer) {
  evc_initLib();
  ebs_testLibrary("evc");
  evc_IdCue a, b;
  // An empty reference must throw rather than give some default format.
  EXPECT_THAT(ert_messageOf([&] { a.formatId(); }), HasSubstr("no object is referenced"));
  a.cueRefE.share(ert_make<NumberCue>(0.5));
  b.cueRefE.share(ert_make<NumberCue>(0.25));
  EXPECT_EQ(a.formatId(), 7);
  EXPECT_EQ(a.sim(b), 0.75);
  // Only one side is wrapped here: 1 - |0.5 - 1| = 0.5.
  EXPECT_EQ(evc_Relator().sim(a, NumberCue(1)), 0.5);
  ets_Float2DVec displacement;
  // NumberCue has no disp of its own, so the call ends in the base class, whose message comes
  // through the wrapper.
  EXPECT_THAT(ert_messageOf([&] { a.disp(b, displacement); }),
              HasSubstr("ert_NotImplementedError float evc_Cue::disp( const evc_Cue& cueA"));
}

TEST(CueCollection, IsComparedMemberByMember) {
  evc_initLib();
  evc_CueArr three, two;
  // Two empty collections have no pairs to average and give 0.
  EXPECT_EQ(three.sim(two), 0);
  for (const float number : {0.0f, 0.5f, 1.0f}) three.share(ert_make<NumberCue>(number));
  for (const float number : {0.25f, 0.25f}) two.share(ert_make<NumberCue>(number));
  // The pairs are 0 with 0.25 and 0.5 with 0.25, each 0.75. The third member has no partner and
  // does not count, whichever side is asked.
  EXPECT_EQ(three.sim(two), 0.75);
  EXPECT_EQ(two.sim(three), 0.75);
  // A single cue meets each member: 0, 0.5 and 1 have the mean 0.5.
  EXPECT_EQ(three.sim(NumberCue(1)), 0.5);
}

TEST(CueGraph, ReadsOlderStreams) {
  evc_initLib();
  // Version 1.00 has neither tag nor integrator, so the text goes without both.
  const std::string old =
      "evc_CueGraph 1.00 cluster ref = NULL cue collection ref = NULL id arr = ebs_IntArr size = 1 ( 3 ) group bit "
      "field arr = ebs_IntArr size = 0 ( ) connection arr = ebs_IntArr size = 0 ( ) cue image width = 5 cue image "
      "height = 6";
  evc_CueGraph graph;
  graph.spatialTagE = "tag";
  graph.fromString(old.c_str());
  EXPECT_STREQ(graph.spatialTagE.c_str(), "tag");
  EXPECT_EQ(graph.cueImageHeightE, 6);
  // No cue but one point: writing accepts this, and the check strikes when the graph is read back.
  graph.cueCollectionRefE = evc_CueArr();
  ege_Cluster2D cluster;
  cluster.size(1);
  graph.clusterRefE = cluster;
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(graph, esm_IO_BINARY)); }),
              HasSubstr("there are 0 cues for 1 points"));
}

TEST(Relator, TellsWhatIsWrongWithATemplate) {
  const evc_Relator relator;
  // 32769 words are 131076 bytes, just enough for the largest case below.
  std::vector<uint32> words(32769);
  const struct {
    uint32 size;
    const char* report;
  } cases[] = {{508, "Suspect corruption: Template header contains incorrect size value.\n"},
               {512, ""},
               {131072, ""},
               {131076, "Suspect corruption: Template header contains incorrect size value.\n"}};
  for (const auto& [size, report] : cases) {
    std::fill(words.begin(), words.end(), 0);
    words[0] = size;
    // Word 1 is the complement of the size, for 512 that is 0xFFFFFDFF, so that only the size
    // itself can be at fault.
    words[1] = 0xFFFFFFFF - size;
    ebs_String text;
    EXPECT_EQ(relator.isConsistent(words.data(), &text), *report == 0);
    EXPECT_STREQ(text.c_str(), report);
    EXPECT_EQ(relator.repair(words.data(), size), 0);
    // A size one word below the stated one gives 10, and so does a word 5 other than 0 when no
    // size is passed.
    EXPECT_EQ(relator.repair(words.data(), size - 4), 10);
    words[5] = 1;
    EXPECT_EQ(relator.repair(words.data()), 10);
  }
}

// Puts each cue into a cluster of its own, the first into none.
class Clusterer : public evc_Clusterer {
 public:
  using evc_Clusterer::createClusters;
  // Inside, cluster 0 stands for none, so the ids 0, 1 and 2 leave the first cue without a
  // cluster.
  int32 createClusters(const evc_Relator&, float, evc_CueInfoArr& infosA) const override {
    for (int32 i = 0; i < infosA.size(); ++i) infosA[i].outClusterIdE = i;
    return infosA.countNewlyAssigned();
  }
  int32 createClusterSubSet(const ebs_ObjectCollection&, const evc_Relator&, int32, ebs_IntArr&) const override {
    return 0;
  }
};

TEST(Clusterer, CountsClustersFromZeroOutside) {
  evc_initLib();
  evc_CueArr cues;
  for (int32 i = 0; i < 3; ++i) cues.share(ert_make<NumberCue>(i));
  // Outside, -1 stands for none. The second cue has its cluster already and the first gets none,
  // so only the third counts as new.
  ebs_IntArr ids = {-1, 0, -1};
  EXPECT_EQ(Clusterer().createClusters(cues.objects(), evc_Relator(), ids), 1);
  EXPECT_THAT(ids, testing::ElementsAre(-1, 0, 1));

  Clusterer clusterer;
  clusterer.setThreads(1);
  clusterer.setMemoryLimit(-1);
  EXPECT_THAT(ert_messageOf([&] { clusterer.setThreads(2); }), HasSubstr("evc_Clusterer only supports one thread"));
  EXPECT_THAT(ert_messageOf([&] { clusterer.setMemoryLimit(0); }), HasSubstr("memory limit is not supported"));
  EXPECT_THAT(ert_messageOf([&] { clusterer.assignClusters(cues.objects(), evc_Relator(), ids, 0); }),
              HasSubstr("not supported by the current clusterer module"));
}

TEST(ExtRelator, NeedsTemplates) {
  evc_initLib();
  evc_ExtRelator relator;
  const evc_Relator inner;
  // With neither function nor relator, the cues compare themselves, and no template is needed.
  EXPECT_EQ(relator.sim(NumberCue(1), NumberCue(0.5)), 0.5);
  relator.simRelatorPtrE = &inner;
  EXPECT_THAT(ert_messageOf([&] { relator.imageStamp(NumberCue(1)); }), HasSubstr("must be evc_ExtCue"));
  // The class is right this time, so the check goes on to the null template.
  EXPECT_THAT(ert_messageOf([&] { relator.sim(evc_ExtCue(), evc_ExtCue()); }), HasSubstr("has no template"));
}

}  // namespace
