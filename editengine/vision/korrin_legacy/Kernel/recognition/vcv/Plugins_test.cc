#include <cstring>
#include <numeric>
#include <random>

#include "cues/evc/CueCollection.h"
#include "foundation/ebs/ObjectTest.h"
#include "images/eim/ByteImage.h"
#include "mathematics/egp/TestGraph.h"
#include "recognition/vcv/ConverterModules.h"
#include "recognition/vcv/Library.h"
#include "recognition/vcv/Model.h"
#include "tracking/epi/ModuleList.h"

namespace {

using testing::HasSubstr;

// A maker of templates outside the kernel: the mean brightness of 8 strips of the picture.
struct StripMaker {
  static void in(void* contextA, const epi_CommonDCR& carrierA) {
    auto& self = *static_cast<StripMaker*>(contextA);
    const auto& image = carrierA.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
    for (int32 strip = 0; strip < 8; ++strip) {
      const uint8* const first = image.row(strip * image.height() / 8);
      const uint8* const last = image.row((strip + 1) * image.height() / 8);
      self.stripsE[strip] = float(std::accumulate(first, last, 0.0) / (last - first)) / 255;
    }
  }
  static float cue(void* contextA, int32* templateIdA, ebs_ByteArr* bodyA) {
    auto& self = *static_cast<StripMaker*>(contextA);
    *templateIdA = 77;
    bodyA->size(sizeof self.stripsE);
    std::memcpy(bodyA->data(), self.stripsE, sizeof self.stripsE);
    return 0.6f;
  }
  static float sim(void*, uint32 templateIdA, const void* body1A, int32 size1A, const void* body2A, int32 size2A) {
    EXPECT_EQ(templateIdA, 77);
    float strips1[8], strips2[8], distance = 0;
    if (size1A != sizeof strips1 || size2A != sizeof strips2) throw ert_Error("no strips");
    std::memcpy(strips1, body1A, sizeof strips1);
    std::memcpy(strips2, body2A, sizeof strips2);
    for (int32 i = 0; i < 8; ++i) distance += std::fabs(strips1[i] - strips2[i]);
    return 1 - distance / 8;
  }

  float stripsE[8] = {};
};

class Plugins : public testing::TestWithParam<bool> {
 protected:
  Plugins() {
    vcv_initLib();
    vcv_ConverterPluginModule module;
    module.compactHeaderE = GetParam();
    module.pluginE = {&makerE, StripMaker::in, StripMaker::cue};
    listE.insert(0, module);
    relatorE.compactHeaderE = GetParam();
    relatorE.pluginE = {&makerE, StripMaker::sim};
  }

  // The exported template of a picture that gets brighter to the bottom.
  ebs_IntArr templateOf(int32 slopeA) {
    eim_ByteImage image(16, 64);
    for (int32 y = 0; y < 64; ++y) std::fill(image.row(y), image.row(y) + 16, uint8(y * slopeA));
    epi_CommonDCR carrier;
    image >> carrier;
    const epi_CommonDCR result = listE.in(carrier).out();
    EXPECT_TRUE(result.approved());
    EXPECT_FLOAT_EQ(result.confidence(), 0.6);
    EXPECT_FALSE(listE.out().approved());
    const auto& cue = result.object<evc_Cue>(epi_MAIN_VISUAL_CUE);
    ebs_IntArr words(cue.exportArrSize());
    cue.exportArr(reinterpret_cast<uint32*>(words.data()), words.size());
    return words;
  }

  float sim(const ebs_IntArr& words1A, const ebs_IntArr& words2A) {
    // Copies of just their size, so that the sanitizer sees what lies behind.
    const std::vector<uint32> words1(words1A.begin(), words1A.end()), words2(words2A.begin(), words2A.end());
    return relatorE.sim(words1.data(), int32(words1.size()), words2.data(), int32(words2.size()));
  }

  StripMaker makerE;
  epi_ModuleList listE;
  vcv_RelatorPluginRelator relatorE;
};

TEST_P(Plugins, MakeAndCompareTemplates) {
  const ebs_IntArr dark = templateOf(1), light = templateOf(3), lighter = templateOf(4);
  EXPECT_TRUE(evc_testChecksum(reinterpret_cast<const uint32*>(dark.data())));
  EXPECT_FLOAT_EQ(sim(dark, dark), 1);
  EXPECT_GT(sim(light, lighter), sim(dark, lighter));

  vcv_SdkCue cue;
  EXPECT_EQ(cue.importArr(reinterpret_cast<const uint32*>(light.data()), light.size()), light.size());
  EXPECT_EQ(cue.formatId(), 77);
  EXPECT_FLOAT_EQ(vcv_SdkCueRelator(relatorE).sim(cue, cue), 1);
  vcv_RelatorPluginRelator child;
  EXPECT_TRUE(child.needsParent());
  child.compactHeaderE = GetParam();
  child.setParent(&relatorE);
  EXPECT_FLOAT_EQ(child.sim(cue, cue), 1);

  // Whatever the sizes in a template say, there are no more words than given.
  std::mt19937 random(3);
  for (int32 i = 0; i < 2000; ++i) {
    ebs_IntArr damaged = light;
    damaged[random() % 5] = random() % 3 ? random() % 64 : random();
    damaged.size(random() % (light.size() + 1));
    ert_messageOf([&] { sim(damaged, light); });
    ert_messageOf([&] { sim(light, damaged); });
  }
}

INSTANTIATE_TEST_SUITE_P(Headers, Plugins, testing::Bool());

// Its template is the brightness of the first pixel and the score.
class TestCreator : public vcv_CueCreator {
 public:
  const ebs_ClassId& cueClass() const override { return vcv_ScoredCue::staticClassId(); }
  const ebs_ClassId& imageClass() const override { return eim_ByteImage::staticClassId(); }
  int32 templateId() const override { return 5; }
  void process(const eim_Image&, const egp_SpatialGraph& graphA, float scoreA, evc_Cue& cueA) const override {
    cueA.score(scoreA + graphA.nodeCount());
  }
};

// A member that takes no words would come again and again.
TEST(SdkCue, TakesItsPlaceInAnArrayOfTemplates) {
  vcv_initLib();
  const uint32 size = 24;
  const uint32 words[] = {size, evc_CueArr::staticClassId().id(), 1000, 0, 0, vcv_SdkCue::staticClassId().id()};
  evc_CueArr arr;
  EXPECT_THAT(ert_messageOf([&] { arr.importArr(words, size / 4); }), HasSubstr("Data Corrupt"));
}

TEST(ConverterModule, MakesTemplatesInOneStepOrTwo) {
  vcv_initLib();
  vcv_ConverterModule module;
  epi_CommonDCR carrier;
  eim_ByteImage(8, 8) >> carrier;
  const auto message = [&] { return ert_messageOf([&] { module.in(carrier); }); };
  EXPECT_THAT(message(), HasSubstr("data carrier contains no useful information for this module"));
  carrier.set(epi_MAIN_SPATIAL_GRAPH, egp_testGraph({{1, 2, 0}, {3, 4, 0}}));
  EXPECT_THAT(message(), HasSubstr("cue creator missing"));
  EXPECT_THAT(ert_messageOf([&] { module.execute("set pretemplate mode", "out"); }), HasSubstr("not supported"));
  EXPECT_THAT(message(), HasSubstr("cue creator missing"));  // the mode is as before

  module.cueCreatorE.share(ert_make<TestCreator>());
  EXPECT_EQ(*static_cast<const int32*>(module.execute("get template id", nullptr)), 5);
  EXPECT_FLOAT_EQ(module.in(carrier).out().object<evc_Cue>(epi_MAIN_VISUAL_CUE).score(), 2.7);
  module.scoreTagE = "sharp";
  carrier.set<ebs_ObjectSSet>(epi_ATTRIBUTES).create<ebs_FloatObj>("sharp").valueE = 0.25;
  EXPECT_FLOAT_EQ(module.in(carrier).out().confidence(), 0.25);

  module.execute("set pretemplate mode", "IN");
  EXPECT_THAT(message(), HasSubstr("pretemplate expected"));
}

TEST(Model, HasKeysOfVisibleCharacters) {
  EXPECT_NO_THROW(vcv_Model::validateKey("a-Z_09"));
  EXPECT_THAT(ert_messageOf([] { vcv_Model::validateKey("a b"); }), HasSubstr("contains space"));
  EXPECT_THAT(ert_messageOf([] { vcv_Model::validateKey("a\tb"); }), HasSubstr("(value 9)"));
  EXPECT_THAT(ert_messageOf([] { vcv_Model::validateKey("a\\"); }), HasSubstr("backslash"));
}

}  // namespace
