/*
 * Checks relators that compare graphs and jets with an image, on a synthetic texture whose true
 * shift is known. The fixture takes jets at landmarks of the unmoved texture and keeps an image of
 * the moved one. The tests ask for the shift back, hold cached against uncached and whole-number
 * against floating results, and feed altered words to the comparison of exported templates. What
 * lies at p in the first texture lies at p + (2, -1) in the second.
 */
#include "cues/egc/CompactJets.h"
#include "cues/egc/DispRelators.h"
#include "cues/egc/GaborTest.h"
#include "cues/egc/Library.h"
#include "cues/egc/PyrCueImages.h"
#include "cues/egc/SpcCueImage.h"
#include "foundation/ebs/ObjectTest.h"

namespace {

using testing::HasSubstr;

// Landmarks in a texture, and an image where all of it has moved by (2, -1).
class GraphRelators : public testing::Test {
 protected:
  GraphRelators() {
    egc_initLib();
    clusterE.grid(20, 30, 3, 2, 17);
    beforeE.setImage(egc_testTexture(128), egc_testParam());
    beforeE.extractCues(clusterE, jetsE);
    imageE->setImage(egc_testTexture(128, 2, -1), egc_testParam());
  }

  // Moves a copy of the landmarks: jetsAt(2, -1) sees the same spots as jetsE, while jetsAt(4, -3)
  // is off by (2, -2).
  egc_APhHomCueArr jetsAt(float xA, float yA) const {
    ege_Cluster2D cluster = clusterE;
    cluster.translate({xA, yA});
    egc_APhHomCueArr jets;
    imageE->extractCues(cluster, jets);
    return jets;
  }

  // The first jet of each bunch is that of landmark 0 and the second that of the landmark itself,
  // so from landmark 1 on a good similarity needs the relator to pick the fitting jet.
  ert_TmplPtr<egc_APhBunchGraph> bunchGraph() const {
    egc_APhBunchCueArr bunches;
    for (int32 i = 0; i < jetsE.size(); ++i) {
      egc_APhBunchCue bunch;
      bunch.init(2, jetsE.gaborParam());
      bunch.cue(0, jetsE.cue(0));
      bunch.cue(1, jetsE.cue(i));
      bunches.append(bunch);
    }
    const auto graph = ert_make<egc_APhBunchGraph>();
    graph->clusterRefE = clusterE;
    graph->cueCollectionRefE = bunches;
    return graph;
  }

  ege_Cluster2D clusterE;
  egc_APhSpcCueImg beforeE;
  egc_APhHomCueArr jetsE;
  const ert_TmplPtr<egc_APhSpcCueImg> imageE = ert_make<egc_APhSpcCueImg>();
};

TEST_F(GraphRelators, FindWhereABunchGraphMoved) {
  egc_DispGraphImageRelator relator;
  relator.assign(bunchGraph());
  relator.assign(evc_CueImagePtr(imageE.ptr()));
  const struct {
    float fraction;
    int32 highLevels, lowLevels;
  } cases[] = {{1, 0, 0}, {0.5, 0, 0}, {1, 1, 0}, {0.5, 1, 1}};
  for (const auto& [fraction, highLevels, lowLevels] : cases) {
    relator.fastDispFractionE = fraction;
    relator.ignoreHighLevelsE = highLevels;
    relator.ignoreLowLevelsE = lowLevels;
    relator.assign(evc_CueImagePtr(imageE.ptr()));
    ets_Float2DVecArr dispArr, again;
    ebs_FloatArr simArr;
    const float similarity = relator.disp(dispArr, simArr);
    EXPECT_GT(similarity, 0.8);
    for (const ets_Float2DVec& displacement : dispArr) {
      EXPECT_NEAR(displacement.x, 2, 0.4);
      EXPECT_NEAR(displacement.y, -1, 0.4);
    }
    // Now from the cache.
    EXPECT_EQ(relator.disp(again, simArr), similarity);
    EXPECT_TRUE(again.isEqual(dispArr));
    EXPECT_EQ(relator.sim(2, clusterE[2]), simArr[2]);
  }
  EXPECT_THAT(ert_messageOf([&] { relator.assign(ert_make<evc_CueGraph>()); }), HasSubstr("cannot assign graph"));
}

TEST_F(GraphRelators, ScanAroundLandmarks) {
  const auto graph = ert_make<evc_CueGraph>();
  egc_AbsHomCueArr amplitudes;
  amplitudes.copy(jetsE);
  graph->clusterRefE = clusterE;
  graph->cueCollectionRefE = amplitudes;
  const auto image = ert_make<egc_AbsPyrCueImg>();
  egc_AbsPyrTrf trafo;
  trafo.setGaborParam(egc_testParam());
  trafo.transform(egc_testTexture(128, 2, -1), *image);

  evc_ScanDispGraphImageRelator cached;
  cached.scanWidthE = 8;
  cached.scanStepE = 1;
  // Copied before the cache is switched on, so the two differ in nothing else and must agree
  // exactly.
  evc_ScanDispGraphImageRelator relator = cached;
  cached.useCacheE = true;
  for (evc_ScanDispGraphImageRelator* each : {&relator, &cached}) {
    each->assign(evc_CueGraphPtr(graph));
    each->assign(evc_CueImagePtr(image.ptr()));
  }
  // The repeated (1, -2) asks twice for the same positions, which the cache must not change. For 9
  // only the agreement of the two relators is checked.
  for (const auto& [x, y] : {std::pair(0, 0), std::pair(1, -2), std::pair(1, -2), std::pair(9, 0)}) {
    ege_Cluster2D positions = clusterE;
    positions.translate({float(x), float(y)});
    ets_Float2DVecArr dispArr, cachedDispArr;
    ebs_FloatArr simArr;
    EXPECT_EQ(relator.disp(positions, dispArr, simArr), cached.disp(positions, cachedDispArr, simArr));
    EXPECT_TRUE(dispArr.isEqual(cachedDispArr));
    // Landmarks already moved by (1, -2) have 2 - 1 = 1 and -1 + 2 = 1 left to go.
    if (x < 9) {
      EXPECT_LE((dispArr[3] - ets_Float2DVec(2 - x, -1 - y)).norm(), 1);  // amplitudes change slowly
    }
  }
  relator.scanStepE = 0;
  ets_Float2DVec displacement;
  EXPECT_EQ(relator.disp(3, clusterE[3], displacement), relator.sim(3, clusterE[3]));
  EXPECT_EQ(displacement.norm(), 0);
  evc_ScanDispGraphImageRelator old;
  // Set beforehand so that the check proves something: a stream of version 1.00 names no cache,
  // and reading it must switch the cache off.
  old.useCacheE = true;
  old.fromString(
      "evc_ScanDispGraphImageRelator 1.00 evc_ScanDispGraphImageRelator version = 1.00 scan width = 3 scan "
      "step = 1");
  EXPECT_FALSE(old.useCacheE);
}

// In whole numbers as with floating ones, also where only the displacement explains the phases.
TEST_F(GraphRelators, AgreeInWholeNumbers) {
  egc_DispCueArrThrRelator relator;
  egc_APhCompactCueArrRelator compactRelator;
  compactRelator.copy(relator);
  egc_APhCompactCueArr compact;
  compact.copy(jetsE);
  for (const auto& [x, y] : {std::pair(2, -1), std::pair(1, 0), std::pair(0, 0), std::pair(4, -3)}) {
    const egc_APhHomCueArr jets = jetsAt(x, y);
    egc_APhCompactCueArr other;
    other.copy(jets);
    const float expected = relator.sim(jetsE, jets);
    EXPECT_NEAR(compactRelator.sim(compact, other), expected, 0.01) << x << ", " << y;
    egc_APhReducedCueArr reduced;
    reduced.absBitsE = 8;
    reduced.phsBitsE = 9;
    reduced.copy(other);
    EXPECT_NEAR(compactRelator.sim(compact, reduced), expected, 0.02) << x << ", " << y;
  }
  compactRelator.useDispSimE = false;
  EXPECT_NEAR(compactRelator.sim(compact, compact), 1, 1e-3);
  // No similarity reaches 1.1, so even identical jets, which gave 1 just before, fall below the
  // threshold and count as 0.
  compactRelator.thresholdE = relator.thresholdE = 1.1;
  EXPECT_EQ(compactRelator.sim(compact, compact), 0);
  EXPECT_EQ(relator.sim(jetsE, jetsE), 0);
  egc_DispCueArrThrWgtRelator weighted;
  // With every weight zero there is nothing to average, and 0.5 is expected even for identical
  // jets.
  weighted.nodeWeightArrE = {0, 0, 0};
  EXPECT_NEAR(weighted.sim(jetsE, jetsE), 0.5, 1e-5);
}

std::vector<uint32> exported(const evc_Cue& cueA) {
  std::vector<uint32> words(cueA.exportArrSize());
  cueA.exportArr(words.data(), int32(words.size()));
  return words;
}

TEST_F(GraphRelators, ReadDamagedTemplatesSafely) {
  egc_APhCompactCueArr compact;
  compact.copy(jetsE);
  // With its default bits the reduced form must lose nothing: expanded again, it has to export the
  // very same words.
  egc_APhReducedCueArr reduced;
  reduced.copy(compact);
  egc_APhCompactCueArr expanded;
  expanded.copy(reduced);
  EXPECT_EQ(exported(expanded), exported(compact));
  ebs_testStreams(compact);
  ebs_testStreams(reduced);

  evc_CueArr arr;
  arr.append(reduced);
  arr.append(compact);
  const std::vector<uint32> intact[] = {exported(compact), exported(reduced), exported(arr)};
  egc_APhCompactCueArrRelator relator;
  const auto sim = [&](const std::vector<uint32>& wordsA) {
    return relator.sim(wordsA.data(), int32(wordsA.size()), intact[0].data(), int32(intact[0].size()));
  };
  for (const std::vector<uint32>& words : intact) EXPECT_NEAR(sim(words), 1, 1e-3);

  relator.useDispSimE = true;
  uint32 seed = 1;
  // The seed is fixed, so each run meets the same damage. The limit must not be 0, as it is a
  // divisor.
  const auto random = [&seed](uint32 limitA) { return (seed = ebs_randomInt(seed)) / 8 % limitA; };
  int32 compared = 0;
  for (int32 i = 0; i < 5000; ++i) {
    std::vector<uint32> words = intact[random(3)];
    if (random(8) == 0) words.resize(random(uint32(words.size())));
    // Gives back the spare capacity after a cut, so that a read past the end leaves the
    // allocation, where a memory checker can notice it.
    words.shrink_to_fit();
    const uint32 values[] = {random(200), 1u << random(32), ~random(200), 0x16020, 0x16022};
    // About half of the changes fall in the first 20 words, the others anywhere in the first 2000.
    if (!words.empty()) words[random(std::min(random(2) ? 20u : 2000u, uint32(words.size())))] = values[random(5)];
    try {
      // Altered words may give a finite similarity or an ert_Error; another exception fails the
      // test.
      EXPECT_TRUE(std::isfinite(sim(words)));
      ++compared;
    } catch (const ert_Error&) {
    }
  }
  // Keeps the test from passing merely because nearly everything was refused.
  EXPECT_GT(compared, 500);
}

}  // namespace
