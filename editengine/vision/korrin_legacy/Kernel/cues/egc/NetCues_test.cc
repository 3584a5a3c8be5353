#include "cues/egc/NetCues.h"

#include "cues/egc/GraphTrainParam.h"
#include "cues/egc/HomCueImages.h"
#include "cues/egc/Library.h"
#include "foundation/ebs/ObjectTest.h"

namespace {

using testing::HasSubstr;

// Answers to two inputs with 1 / (1 + exp( -(a x + b y) )), and with something else as its second activity.
enn_MlpNet netOf(float aA, float bA) {
  ert_TmplArr<enn_MlpNode> nodes(2);
  nodes[0].weightArrE = {aA, bA};
  nodes[1].weightArrE = {9, 9};
  enn_MlpNet net(2, {});
  net.append(enn_MlpLayer(2, nodes));
  return net;
}

constexpr double kTolerance = 0.005;  // the networks draw the logistic function in straight lines
double logistic(double sumA) { return 1 / (1 + std::exp(-sumA)); }

struct NetCues : testing::Test {
  NetCues() {
    egc_initLib();
    param.init(1, 2, 1.5, 0.5, 6, 1);
    jets.init(2, param);
    jets.jet(0)[0] = {0.6f, ebs_Phase(1, 2)};
    jets.jet(0)[1] = {0.8f, ebs_Phase(-1, 0)};
    jets.jet(1)[0] = {1, ebs_Phase(0, 1)};
    jets.jet(1)[1] = {0, ebs_Phase(0, 1)};
    nets.gaborParamE = param;
    nets.netArrE.append(netOf(1, 2));
    nets.netArrE.append(netOf(-3, 0));
  }

  egc_GaborParam param;
  egc_APhHomCueArr jets;
  egc_AbsNetCueArr nets;
};

TEST_F(NetCues, AnswerWithTheirNetworks) {
  const double expected[] = {logistic(0.6 + 2 * 0.8), logistic(-3)};
  egc_AbsCue amplitudes;
  amplitudes.copy(jets.cue(0));
  EXPECT_NEAR(nets.cue(0).sim(jets.cue(0)), expected[0], kTolerance);
  EXPECT_EQ(nets.cue(0).sim(amplitudes), nets.cue(0).sim(jets.cue(0)));
  EXPECT_NEAR(nets.sim(jets), (expected[0] + expected[1]) / 2, kTolerance);

  egc_NetIntegrator integrator;
  EXPECT_THROW(integrator.integrate({0.5f, 1}), ert_Error);
  integrator.netRefE = netOf(1, 2);
  EXPECT_NEAR(integrator.integrate({0.5f, 1}), logistic(2.5), kTolerance);
  ebs_testStreams(integrator);

  EXPECT_THROW(egc_AbsNetCue().sim(amplitudes), ert_Error);
  EXPECT_THAT(ert_messageOf([&] { nets.cue(0).sim(nets); }),
              HasSubstr("cannot compare egc_AbsNetCue to egc_AbsNetCueArr"));
  EXPECT_THAT(ert_messageOf([&] { nets.cue(2); }), HasSubstr("there is no network 2 among 2"));
}

TEST_F(NetCues, MakeGraphs) {
  ebs_testStreams(nets.cue(1));
  egc_AbsNetGraph graph;
  graph.cueCollectionRefE = nets;
  ebs_testStreams(graph);
  EXPECT_TRUE(graph.gaborParam() == param);
  for (const evc_Cue* const cue : {static_cast<const evc_Cue*>(&graph), static_cast<const evc_Cue*>(&nets),
                                   static_cast<const evc_Cue*>(&nets.cue(0))}) {
    EXPECT_STREQ(cue->createTrafo(1)->classId().name(), "egc_AbsHomTrf");
  }
  graph.cueCollectionRefE = jets;
  EXPECT_THAT(ert_messageOf([&] { graph.gaborParam(); }),
              HasSubstr("egc_AbsNetGraph::gaborParam() const: cannot extract gabor parameter form cue data collection "
                        "'egc_APhHomCueArr'"));
}

TEST_F(NetCues, KeepHowTheyWereTrained) {
  egc_NetGraphTrainParam trained;
  trained.trainDataParamE.gaborParamE = param;
  trained.rawNodeNetE = netOf(1, 2);
  ebs_testStreams(trained);
  egc_NetGraphTrainParam other = trained;
  EXPECT_TRUE(other == trained);
  other.learnParamE.momentumFactorE = 0.5f;
  EXPECT_FALSE(other == trained);
  other = trained;
  other.rawNodeNetE = netOf(1, 3);
  EXPECT_FALSE(other == trained);

  const std::string text = ebs_streamOf(egc_TrainDataParam(), esm_IO_TEXT);
  EXPECT_THAT(text, HasSubstr("image width =  128\nimage height = 128\ngt alt type =  ets_RIGID_MIRROR\npg alt type =  "
                              "ets_RIGID_MIRROR\npg rbf type =  ege_RBF_LINEAR\nscale factor = 1"));
}

}  // namespace
