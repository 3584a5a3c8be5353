#include "tracking/vde/DetectorModule.h"

#include <thread>

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/SegmLCByteImage.h"
#include "tracking/epi/ModuleList.h"
#include "tracking/epi/TestModule.h"
#include "tracking/vde/Library.h"
#include "tracking/vde/TestDetector.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

struct Place {
  int32 x, y;
  float scale;
  double weight;  // of the patch against the picture behind it
};

constexpr Place kPlaces[] = {
    {60, 20, 1.5, 1}, {5, 70, 1, 0.95}, {40, 75, 1.5, 0.75}, {95, 60, 2, 0.7}, {10, 10, 1, 0.6}};

eim_ByteImage photo(const eim_ByteImage& patchA) {
  eim_ByteImage image(eim_testPicture(140, 110));
  for (const Place& place : kPlaces) vde_paste(image, patchA, place.x, place.y, place.scale, place.weight);
  return image;
}

ert_TmplPtr<vde_DetectorModule> patchFinder(const eim_ByteImage& patchA) {
  const auto module = ert_make<vde_DetectorModule>();
  module->detectorE.share(ert_make<vde_TestDetector>(patchA));
  return module;
}

// As callers do: one image in, results out until one is not approved.
std::vector<epi_CommonDCR> resultsOf(const epi_Module& moduleA, const eim_Image& imageA) {
  epi_CommonDCR carrier;
  imageA >> carrier;
  moduleA.in(carrier);
  std::vector<epi_CommonDCR> results;
  for (carrier = moduleA.out(); carrier.approved(); carrier = moduleA.out()) results.push_back(carrier);
  return results;
}

void expectAllPlaces(const std::vector<epi_CommonDCR>& resultsA, const eim_ByteImage& patchA) {
  ASSERT_EQ(resultsA.size(), std::size(kPlaces));
  float confidence = 1;
  for (size_t i = 0; i < resultsA.size(); ++i) {
    SCOPED_TRACE(i);
    const Place& place = kPlaces[i];
    const ets_FloatRect box = resultsA[i].boundingBox();
    EXPECT_NEAR(box.vecMin.x, place.x, 1);
    EXPECT_NEAR(box.vecMin.y, place.y, 1);
    EXPECT_NEAR(box.width(), patchA.width() * place.scale, 1);
    EXPECT_LE(resultsA[i].confidence(), confidence);
    confidence = resultsA[i].confidence();
    for (const epi_DCRID id : {epi_MAIN_SPATIAL_GRAPH, epi_TOOLKIT_GRAPH}) {
      EXPECT_EQ(resultsA[i].spatialGraph(id).boundingBox(), box);
    }
    EXPECT_THAT(resultsA[i].object<ebs_FloatArr>(epi_POSE_INFO), ElementsAre(1, 2, 3));
  }
  EXPECT_GT(confidence, 0.5);
}

TEST(Libraries, CreateAllTheirClasses) {
  vde_initLib();
  ebs_testLibrary("vde");
}

TEST(DetectorModule, HandsOutWhatTheDetectorFinds) {
  vde_initLib();
  const eim_ByteImage patch = vde_testPatch(1, 12), image = photo(patch);
  expectAllPlaces(resultsOf(*patchFinder(patch), image), patch);

  // Also from within a list, with a converter behind it.
  epi_ModuleList list;
  list.insert(0, patchFinder(patch));
  list.insert(1, epi_TestModule::processor([](epi_CommonDCR& carrier) { carrier.set<ebs_IntObj>(epi_USER1); }));
  const std::vector<epi_CommonDCR> results = resultsOf(list, image);
  expectAllPlaces(results, patch);
  EXPECT_TRUE(results[4].contains(epi_USER1));

  // Nothing there: one result that says so.
  epi_CommonDCR carrier;
  eim_ByteImage(eim_testPicture(50, 50)) >> carrier;
  carrier = list.in(carrier).out();
  EXPECT_FALSE(carrier.approved());
  EXPECT_EQ(carrier.confidence(), 0);
  EXPECT_TRUE(carrier.contains(epi_TOOLKIT_GRAPH));

  // A detector that takes everything for an object keeps the modules behind it busy, but not for minutes.
  vde_Results many;
  many.set(vde_DetInfoArr(4000));
  EXPECT_EQ(many.infosE.size(), 3000);
}

TEST(DetectorModule, WorksOnSeveralThreadsAtOnce) {
  std::vector<std::thread> threads;
  for (int32 i = 0; i < 4; ++i) {
    threads.emplace_back([i] {
      vde_initLib();
      const eim_ByteImage patch = vde_testPatch(i, 12);
      eim_ByteImage image(eim_testPicture(60, 50));
      vde_paste(image, patch, 20 + i, 15);
      epi_ModuleList list;
      list.insert(0, patchFinder(patch));
      const std::vector<epi_CommonDCR> results = resultsOf(list, image);
      ASSERT_EQ(results.size(), 1u);
      EXPECT_EQ(results[0].boundingBox().vecMin, ets_Float2DVec(20 + i, 15));
    });
  }
  for (std::thread& thread : threads) thread.join();
}

// Writes down what it is asked.
class AskedDetector : public vde_Detector {
 public:
  int32 width() const override { return 1; }
  int32 height() const override { return 1; }
  int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const override {
    note(imageA.classId().name(), regionA.vecMin.x, regionA.vecMax.y);
    infoArrA.size(0);
    return 0;
  }
  bool changeRange(float aA, float bA) override { return note("range", aA, bA); }
  bool changeRollRange(float aA, float bA) override { return note("roll", aA, bA); }
  bool changePanRange(float aA, float bA) override { return note("pan", aA, bA); }
  bool changeTiltRange(float aA, float bA) override { return note("tilt", aA, bA); }
  bool changeSensitivity(float aA) override { return note("sensitivity", aA, 0); }
  bool changeMaxObjects(float aA) override { return note("objects", aA, 0); }

  mutable std::string noteE;

 private:
  bool note(const char* nameA, float aA, float bA) const {
    noteE = ebs_String::fromFormat("%s %g %g", nameA, aA, bA).string();
    return true;
  }
};

TEST(DetectorModule, PassesCommandsOn) {
  vde_initLib();
  vde_DetectorModule module;
  const float pair[] = {40, 20};
  EXPECT_THAT(ert_messageOf([&] { module.execute("set range", pair); }), HasSubstr("detector is missing"));
  const auto detector = ert_make<AskedDetector>();
  module.detectorE.share(detector);
  EXPECT_FALSE(module.canExecute("set roll"));
  EXPECT_THAT(ert_messageOf([&] { module.execute("set roll", pair); }), HasSubstr("no function matches command"));
  module.allowRollChangeE = module.allowPanChangeE = module.allowTiltChangeE = true;
  module.allowSensitivityChangeE = module.allowMaxObjectsChangeE = true;

  const struct {
    const char* command;
    float values[2];
    const char* note;
  } cases[] = {
      {"set range", {40, 20}, "range 40 40"},      {"set scale range", {20, 40}, "range 20 40"},
      {"set roll", {30}, "roll -30 60"},           {"set roll", {-30}, "roll 30 0"},
      {"set roll range", {-10, 5}, "roll -10 15"}, {"set roll range", {10, 5}, "roll 10 0"},
      {"set pan range", {-10, 20}, "pan -10 30"},  {"set tilt range", {1, 3}, "tilt 1 2"},
      {"set sensitivity", {2}, "sensitivity 2 0"}, {"set max objects", {5}, "objects 5 0"},
  };
  for (const auto& [command, values, note] : cases) {
    EXPECT_TRUE(module.canExecute(command));
    EXPECT_EQ(module.execute(command, values), nullptr);
    EXPECT_EQ(detector->noteE, note);
  }

  const int32 region[] = {3, 4, 5, 6}, reversed[] = {3, 4, 2, 6};
  module.execute("set region", region);
  EXPECT_THAT(ert_messageOf([&] { module.execute("set region", reversed); }),
              HasSubstr("xMin = 3, yMin = 4, xMax = 2"));
  EXPECT_EQ(resultsOf(module, eim_testPicture(8, 8)).size(), 0u);
  EXPECT_EQ(detector->noteE, "eim_ByteImage 3 6");
  module.passColorImageE = true;
  resultsOf(module, eim_testPicture(8, 8));
  EXPECT_EQ(detector->noteE, "eim_SegmLCByteImage 3 6");
  resultsOf(module, eim_ByteImage(8, 8));
  EXPECT_EQ(detector->noteE, "eim_ByteImage 3 6");
}

TEST(DetInfoArr, SuppressesAndGroupsOverlaps) {
  vde_initLib();
  // Boxes of 10 x 10 at scale 1. The second overlaps the first, the third only the second; the last lies in the first.
  const vde_DetInfo a({0, 0, 1}, 0.9, 0, 0, 0, 0, 2), b({6, 0, 1}, 0.8, 0, 5, 0, 0, 3), c({12, 0, 1}, 0.7),
      d({1, 1, 0.2}, 0.95, 0, 0, 7);
  const auto left = [](vde_DetInfoArr infos) {
    std::vector<std::pair<float, int32>> kept;
    for (const vde_DetInfo& info : infos) kept.emplace_back(info.actE, info.hitE);
    return kept;
  };
  using Kept = std::pair<float, int32>;
  vde_DetInfoArr infos{c, b, a};
  EXPECT_EQ(infos.suppressOverlaps(1, 10, 10), 3);
  EXPECT_EQ(infos[0].actE, c.actE);
  EXPECT_EQ(infos.suppressOverlapsSamePose(0.3, 10, 10), 3);
  EXPECT_EQ(infos.suppressOverlaps(0.3, 10, 10), 2);
  EXPECT_THAT(left(infos), ElementsAre(Kept(0.9f, 5), Kept(0.7f, 1)));
  vde_DetInfoArr rolled{a, d};
  rolled.suppressOverlaps(0.3, 10, 10);
  EXPECT_THAT(left(rolled), ElementsAre(Kept(0.95f, 1)));  // the hits of another roll are lost

  ebs_IntArr order, sizes;
  EXPECT_EQ((vde_DetInfoArr{c, b, a}.groupOverlaps(0.3, 10, 10, order, sizes)), 2);
  EXPECT_THAT(order, ElementsAre(2, 1, 0));
  EXPECT_THAT(sizes, ElementsAre(2, 1));
  vde_DetInfoArr hits{c, b, a};
  EXPECT_EQ(hits.removeBelowHits(2), 2);
  EXPECT_THAT(hits.sortIndex(ebs_ASCEND), ElementsAre(0, 1));

  ets_Float3DVecArr uls{c.ulsE, b.ulsE, a.ulsE};
  ebs_FloatArr acts{c.actE, b.actE, a.actE}, values{3, 2, 1};
  EXPECT_EQ(vde_suppressOverlaps(0.3, 10, 10, uls, acts, values), 2);
  EXPECT_THAT(values, ElementsAre(1, 3));
  EXPECT_EQ(uls[1], c.ulsE);

  // None of these removes another, as with a detector that takes everything for a head that is turned differently.
  vde_DetInfoArr everything(3100);
  for (int32 i = 0; i < everything.size(); ++i) everything[i].panE = everything[i].actE = i;
  EXPECT_EQ(everything.groupOverlaps(0.3, 10, 10, order, sizes), 3000);
  EXPECT_EQ(everything.suppressOverlapsSamePose(0.3, 10, 10), 3000);
  EXPECT_EQ(everything[2999].actE, 100);
}

}  // namespace
