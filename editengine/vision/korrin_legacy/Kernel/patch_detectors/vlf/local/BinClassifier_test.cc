#include "patch_detectors/vlf/local/BinClassifier.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/FilterWarp.h"
#include "mathematics/egp/TestGraph.h"
#include "mathematics/vop/SclOps.h"
#include "patch_detectors/vcl/Switch.h"
#include "patch_detectors/vlf/CompactRectFeature.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/local/MultiClassifier.h"
#include "patch_detectors/vlf/local/PatchImageTrafo.h"
#include "patch_detectors/vlf/test_model/Photos.h"

namespace {

using testing::HasSubstr;

// The corners of a crop.
egp_SpatialGraph cropGraph() { return egp_testGraph({{0, 0, 0}, {24, 0, 0}, {0, 24, 0}, {24, 24, 0}}); }

}  // namespace

class vlf_Classifiers : public testing::Test {
 protected:
  void SetUp() override {
    vlf_initLib();
    featureE.readFile(FACE_TEST_DATA "/cascades/frontalface_default.txt");
    // Brings a crop to 28 x 28 pixels.
    const ebs_ObjectRef trafo(vlf_PatchImageTrafo(ebs_ObjectRef(cropGraph()), false, -1, -1,
                                                  vde_RefDistance(1, 2, 24 * 1.12f), {-0.5f, -0.5f}));
    votingE.patchSizeE = {24, 24};
    votingE.borderE = 2;
    votingE.trafoE = trafo;
    classifierE.votingE = votingE;
    classifierE.featureE = featureE;
  }

  vlf_CompactRectFeature featureE;
  vlf_PatchVoting votingE;
  vlf_BinClassifier classifierE;
};

TEST_F(vlf_Classifiers, TellFacesFromOtherThingsHoweverTheyLie) {
  const std::vector<eim_ByteImage> crops = vlf_testCrops();
  int32 faces = 0, others = 0;
  for (size_t i = 0; i < crops.size(); ++i) {
    if (classifierE.process(crops[i], cropGraph()) > 0) ++(i < 100 ? faces : others);
  }
  EXPECT_GE(faces, 88);
  EXPECT_LE(others, 2);

  // A face of 28 pixels in an image that is turned, scaled and moved.
  eim_ByteImage portrait;
  portrait.rescale(eim_ByteImage(vlf_testPhoto("astronaut")), 128, 128);
  egp_SpatialGraph graph = cropGraph();
  graph.scale(28 / 24.0f, {});
  graph.translate(ets_Float3DVec(42.5, 15.5, 0));
  const float score = classifierE.process(portrait, graph);
  EXPECT_GT(score, 0);
  for (const float angle : {0.5f, 1.5707963f, 3.0f}) {
    ets_Float2DAlt alt;
    alt.rotation(angle, {56, 30});
    alt = ets_Float2DAlt(ets_Float2DMat(2, 0, 0, 2), {100, 150}) * alt;
    eim_ByteImage turned;
    eim_filterWarp(turned, portrait, alt, 512, 512, 2.0f, true);
    egp_SpatialGraph turnedGraph = graph;
    turnedGraph.transform(alt);
    EXPECT_NEAR(classifierE.process(turned, turnedGraph), score, 0.03f * score) << angle;
  }
}

TEST_F(vlf_Classifiers, CombineTheirCascades) {
  const eim_ByteImage face = vlf_testCrops()[0];
  const float score = classifierE.process(face, cropGraph());
  ASSERT_GT(score, 0);

  vlf_BinSymClassifier symmetric;
  symmetric.votingE = votingE;
  symmetric.posFeatureE = symmetric.negFeatureE = featureE;
  EXPECT_EQ(symmetric.process(face, cropGraph()), 0);

  // Two cascades, of which the second is shorter and so less sure.
  ebs_ObjectArr features;
  features.append(featureE);
  dynamic_cast<vlf_Feature&>(*features.append(featureE)).activeStages(5);
  vlf_MultiClassifier classes;
  classes.votingE = votingE;
  classes.featureArrE = features;
  classes.confFactorE = 1 / score;
  classes.tagListE.append("face");
  ebs_FloatArr scores;
  int32 best = -1;
  float value = 7;
  EXPECT_THAT(ert_messageOf([&] { classes.process(face, cropGraph(), scores, &best, &value); }),
              HasSubstr("number of tags mismatch"));
  classes.tagListE.append("perhaps a face");
  EXPECT_FLOAT_EQ(classes.process(face, cropGraph(), scores, &best, &value), std::tanh(0.5f));
  EXPECT_EQ(best, 0);
  EXPECT_EQ(value, 7);
  EXPECT_LT(scores[1], scores[0]);

  // What the first takes for a face is the second's to judge.
  vcl_BinSwitch isFace;
  isFace.processorE = classifierE;
  isFace.decisionE = 1;
  vlf_BinClassifier switched = classifierE;
  switched.switchE = isFace;
  switched.featureE = features;
  const float second = switched.process(face, cropGraph());
  EXPECT_GT(second, 0);
  EXPECT_LT(second, score);
  EXPECT_EQ(switched.process(vlf_testCrops()[150], cropGraph()), 0);
  features.size(1);
  switched.featureE = features;
  EXPECT_THAT(ert_messageOf([&] { switched.process(face, cropGraph()); }), HasSubstr("index 1 out of range"));
}

TEST_F(vlf_Classifiers, RefuseWhatWouldLeaveThePatch) {
  const eim_ByteImage face = vlf_testCrops()[0];
  const auto refusal = [&](auto changeA) {
    vlf_BinClassifier classifier = classifierE;
    changeA(classifier);
    return ert_messageOf([&] { classifier.process(face, cropGraph()); });
  };
  EXPECT_THAT(refusal([](auto& classifier) { classifier.votingE.borderE = -1; }), HasSubstr("border (-1)"));
  EXPECT_THAT(refusal([](auto& classifier) { classifier.votingE.borderE = 501; }), HasSubstr("border (501)"));
  EXPECT_THAT(refusal([](auto& classifier) {
                classifier.votingE.patchSizeE = {5000, 5000};
              }),
              HasSubstr("invalid patch size (5000 x 5000)"));
  EXPECT_THAT(refusal([](auto& classifier) {
                classifier.votingE.patchSizeE = {30, 30};
              }),
              HasSubstr("feature is made for patches of 24 x 24 pixels"));
  EXPECT_THAT(
      refusal([](auto& classifier) { classifier.votingE.trafoE.template object<vlf_PatchImageTrafo>().widthE = 24; }),
      HasSubstr("patch trafo gives 24 x 28 pixels in place of 28 x 28"));
}

// The scores of streams that have numbers in place of the transform and the operator.
TEST_F(vlf_Classifiers, ReadOldStreams) {
  ebs_String refGraph;
  cropGraph().toString(refGraph);
  const std::string fields =
      std::string("patch size = ( 24, 24 ) border = 2 ref graph = ") + refGraph.c_str() + " ref distance = 26 ";
  const ebs_ObjectPtr binary = ebs_objectFrom("vlf_BinClassifier 1.00 tag = \"a\" " + fields +
                                              "feature = NULL stage base = 0 conf factor = 2 conf offset = 3 ");
  const ebs_ObjectPtr symmetric =
      ebs_objectFrom("vlf_BinSymClassifier 1.00 tag = \"a\" " + fields +
                     "pos feature = NULL neg feature = NULL stage base = 0 conf factor = 2 conf offset = 3 ");
  const auto& old = dynamic_cast<const vlf_BinClassifier&>(*binary);
  EXPECT_EQ(old.votingE.trafoE.object<vlf_PatchImageTrafo>().refDistanceE.valueE, 26);
  EXPECT_EQ(old.confOperatorE.object<vop_LogitSclOp>().offsetE, 2);
  EXPECT_EQ(dynamic_cast<const vlf_BinSymClassifier&>(*symmetric).confOperatorE.object<vop_LogitSclOp>().offsetE, 3);
}
