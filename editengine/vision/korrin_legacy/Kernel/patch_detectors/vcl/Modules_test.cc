#include "foundation/ebs/IntAssoc.h"
#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/TestGraph.h"
#include "mathematics/vop/SclOps.h"
#include "patch_detectors/vcl/BinClassifier.h"
#include "patch_detectors/vcl/ClassifierModules.h"
#include "patch_detectors/vcl/Library.h"
#include "patch_detectors/vcl/MultiClassifier.h"
#include "patch_detectors/vcl/ScorerModule.h"
#include "patch_detectors/vcl/Switch.h"

namespace {

using testing::HasSubstr;

// How bright the image is at the first landmark, from 0 to 1.
class Brightness : public vcl_BinClassifier {
 public:
  const char* tag() const override { return "bright"; }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const override {
    const ets_Int2DVec at(graphA.node(0).posE.xy());
    return dynamic_cast<const eim_ByteImage&>(imageA).row(at.y)[at.x] / 255.0f;
  }
};

// Whether it is dark or bright, and the brightness as a value.
class DarkOrBright : public vcl_MultiClassifier {
 public:
  int32 numberOfClasses() const override { return 2; }
  const char* classTag(int32 classIdxA) const override { return classIdxA == 0 ? "dark" : "bright"; }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ebs_FloatArr& scoresA, int32* classIdxPtrA,
                float* classValPtrA) const override {
    const float brightness = Brightness().process(imageA, graphA);
    scoresA = {1 - brightness, brightness};
    *classIdxPtrA = scoresA.maxIndex();
    *classValPtrA = brightness * 100;
    return scoresA.max();
  }
};

// One landmark, at a place of this brightness.
epi_CommonDCR carrierWith(uint8 brightnessA) {
  eim_ByteImage image(20, 20);
  image.fill(0);
  image.row(6)[5] = brightnessA;
  epi_CommonDCR carrier;
  image >> carrier;
  carrier.set(epi_MAIN_SPATIAL_GRAPH, egp_testGraph({{5, 6, 0}}));
  return carrier;
}

ebs_ObjectSSet selection(const char* typeA) {
  ebs_ObjectSSet set;
  set.put("type", ebs_StringObj(typeA));
  return set;
}

}  // namespace

TEST(ClassifierModules, LeaveWhatTheyFindInTheCarrier) {
  vcl_initLib();
  vcl_BinClassifierModule binary;
  EXPECT_STREQ(static_cast<const char*>(binary.execute("get class tag", nullptr)), "");
  EXPECT_THAT(ert_messageOf([&] { binary.in(carrierWith(204)); }), HasSubstr("classifier is missing"));
  binary.classifierE.share(ert_make<Brightness>());
  EXPECT_STREQ(static_cast<const char*>(binary.execute("get class tag", nullptr)), "bright");
  epi_CommonDCR carrier = binary.in(carrierWith(204)).out();
  EXPECT_FLOAT_EQ(carrier.confidence(), 0.8f);
  EXPECT_FLOAT_EQ(carrier.object<ebs_ObjectSSet>(epi_ATTRIBUTES).toFloat("bright"), 0.8f);

  vcl_MultiClassifierModule classes;
  const int32 second = 1, third = 2;
  EXPECT_EQ(classes.execute("get class type", &second), nullptr);
  classes.classifierE.share(ert_make<DarkOrBright>());
  classes.classValueDcrIdE = epi_AGE;
  const auto number = [&](const char* commandA, const int32* indexA) {
    return *static_cast<const int32*>(classes.execute(commandA, indexA));
  };
  EXPECT_EQ(number("get number of classes", nullptr), 2);
  EXPECT_EQ(number("get class type", &second), 0x8001);
  ebs_IntAssoc types;
  types.add("bright", 7);
  classes.classTypeAssocE = types;
  EXPECT_EQ(number("get class type", &second), 7);
  EXPECT_THAT(ert_messageOf([&] { classes.execute("get class tag", &third); }),
              HasSubstr("index (2) out of range [0,1]"));
  carrier = classes.in(carrier).out();
  EXPECT_FLOAT_EQ(carrier.confidence(), 0.8f);
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_CLASS_TYPE).valueE, 7);
  EXPECT_FLOAT_EQ(carrier.object<ebs_FloatObj>(epi_AGE).valueE, 80);
  const auto& scores = carrier.object<ebs_ObjectSet>(epi_CLASS_INFO);
  EXPECT_FLOAT_EQ(scores.objectRef(0x8000).object<ebs_FloatObj>().valueE, 0.2f);

  epi_CommonDCR empty;
  empty.setApproved(true);
  EXPECT_THAT(ert_messageOf([&] { classes.in(empty); }), HasSubstr("does not contain the required input data"));
}

TEST(ScorerModule, MakesAScoreOfWhatIsKnown) {
  vcl_initLib();
  epi_CommonDCR carrier = carrierWith(0);
  egp_SpatialGraph graph = egp_testGraph({{0, 0, 0}, {3, 0, 4}});
  graph.node(0).idE = 0;
  graph.node(1).idE = 1;
  graph.principalMatE = vde_poseMat({0, 10, 20}, vde_ROLL_PAN_TILT);
  carrier.set(epi_MAIN_SPATIAL_GRAPH, graph);
  carrier.set(epi_LIGHT_INFO, ets_FloatVec{1, 2, 3, 4});
  vcl_setAttribute(carrier, "joy", 0.5);

  ebs_ObjectArr selections;
  for (const char* const type : {"pan", "roll", "eye-dist", "light-a"}) selections.append(selection(type));
  ebs_ObjectSSet scripted = selection("joy");
  scripted.put("map", ebs_StringObj("x * 100"));
  selections.append(scripted);
  ebs_ObjectSSet missing = selection("glasses");
  selections.append(missing);
  vop_LinSclMap sum;
  sum.vecE = {1, 1, 1, 1, 1, 1};
  vcl_ScorerModule module;
  module.attrSelectionE = selections;
  module.scalarMapE = sum;
  module.scoreTagE = "quality";
  EXPECT_THAT(ert_messageOf([&] { module.in(carrier); }), HasSubstr("Required attribute 'glasses' not found"));
  missing.put("default", ebs_FloatObj(1000));
  selections.put(5, missing);
  module.attrSelectionE = selections;
  carrier = module.in(carrier).out();
  EXPECT_NEAR(carrier.confidence(), 10 + 20 + 5 + 4 + 50 + 1000, 1e-3);
  EXPECT_EQ(carrier.object<ebs_ObjectSSet>(epi_ATTRIBUTES).toFloat("quality"), carrier.confidence());

  vcl_setAttribute(carrier, "<joy>", 1);
  EXPECT_THAT(ert_messageOf([&] { module.in(carrier); }), HasSubstr("BCLjoy_100.emd"));
}

TEST(Switch, SaysYesOrNo) {
  vcl_initLib();
  epi_CommonDCR carrier = carrierWith(51);
  const eim_Image& image = carrier.image(epi_MAIN_BYTE_IMAGE);
  const egp_SpatialGraph& graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  const auto inner = ert_make<vcl_BinSwitch>();
  EXPECT_THAT(ert_messageOf([&] { inner->process(image, graph); }), HasSubstr("processor is missing"));
  inner->processorE.share(ert_make<Brightness>());
  inner->decisionE = 0.2f;
  EXPECT_EQ(inner->process(image, graph), 1);
  EXPECT_THAT(ert_messageOf([&] { inner->process(graph); }), HasSubstr("unhandled processor"));
  vcl_BinSwitch outer;
  outer.processorE.share(inner);
  outer.decisionE = 0.6f;
  EXPECT_EQ(outer.process(image, graph), 1);
  outer.decisionE = 0.5f;
  EXPECT_EQ(outer.process(image, graph), 0);
}

TEST(MultiBinClassifier, TakesModulesForTheirClassifiers) {
  vcl_initLib();
  const ebs_ObjectPtr object = ebs_objectFrom(R"(vcl_MultiBinClassifier 1.00 {
    classifier arr = ebs_ObjectArr {
      vcl_BinClassifierModule vcl_BinClassifierModule version = 1.00
        classifier = vcl_MultiBinClassifier 1.00 { class tag = "inner" }
    }
    class tag = "outer"
  })");
  auto& classifier = dynamic_cast<vcl_MultiBinClassifier&>(*object);
  EXPECT_STREQ(classifier.classifierArrE[0].object<vcl_BinClassifier>().tag(), "inner");

  vop_LinSclMap map;
  map.vecE = {2, 3};
  classifier.scalarMapE = map;
  classifier.classifierArrE.clear();
  for (int32 i = 0; i < 2; ++i) classifier.classifierArrE.append().share(ert_make<Brightness>());
  epi_CommonDCR carrier = carrierWith(51);
  EXPECT_FLOAT_EQ(classifier.process(carrier.image(epi_MAIN_BYTE_IMAGE), carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH)),
                  1);
}

TEST(vcl_Library, CreatesObjectsThatSurviveStreams) {
  vcl_initLib();
  ebs_testLibrary("vcl");
}
