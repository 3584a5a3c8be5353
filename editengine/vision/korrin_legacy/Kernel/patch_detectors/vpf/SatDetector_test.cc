#include "patch_detectors/vpf/SatDetector.h"

#include "images/eim/RGBByteImage.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vpf/Library.h"
#include "patch_detectors/vpf/PoseFeature.h"
#include "patch_detectors/vpf/TestModels.h"
#include "tracking/epi/CommonDCR.h"
#include "tracking/vde/DetectorModule.h"

namespace {

using namespace vpf_models;
using testing::HasSubstr;

// Rejects every window.
const std::string kNothing =
    "vpf_RectFeature 1.01 patch width = 20 patch height = 20 tbl size = 1 idx arr = ebs_ShortArr ( 0, 1, 21, 22 ) "
    "cnt arr = ebs_ShortArr ( 1 ) wgt arr = ebs_FloatArr ( 1 ) thr arr = ebs_FloatArr ( 0 ) "
    "act arr = ebs_FloatArr ( -1 ) rej arr = ebs_FloatArr ( 0 ) "
    "prp trn fpr = 1 prp trn fnr = 0 prp tst fpr = 1 prp tst fnr = 0 ";

std::string satFeature(const std::string& mainA, const std::string& preA = "NULL") {
  return "vpf_SatFeature 1.01 pre scan stride = " + std::string(preA == "NULL" ? "1" : "3") +
         " pre scan activity = -2 graph ref = NULL pre feature ref = " + preA + " main feature ref = " + mainA +
         " roll estimator ref = NULL ";
}

template <class Class>
ert_TmplPtr<Class> make(const std::string& textA) {
  return ert_TmplPtr<Class>(&dynamic_cast<Class&>(*ebs_objectFrom(textA)));
}

}  // namespace

class vpf_SatDetectors : public testing::Test {
 protected:
  void SetUp() override { vpf_initLib(); }

  // The detections in the part of the portrait that shows the face.
  vde_DetInfoArr detect(const vde_Detector& detectorA) const {
    vde_DetInfoArr infos;
    detectorA.process(photoE, ets_IntRect(130, 30, 330, 230), infos);
    return infos;
  }
  // The same with the detector's first channel, in the upper left corner of another picture.
  static vde_DetInfoArr detect(const vpf_PyramidSatDetector& detectorA, const eim_ByteImage& imageA) {
    vde_DetInfoArr infos;
    detectorA.pyramidProcess(0, imageA, {}, infos);
    return infos;
  }

  static void expectFace(const vde_DetInfoArr& infosA, const ets_Float3DVec& boxA = {175, 65, 104}, float rollA = 0) {
    ASSERT_EQ(infosA.size(), 1);
    EXPECT_GT(infosA[0].actE, 0);
    EXPECT_EQ(infosA[0].rollE, rollA);
    const ets_FloatRect box = infosA[0].box(20, 20);
    EXPECT_NEAR(box.vecMin.x, boxA.x, 8);
    EXPECT_NEAR(box.vecMin.y, boxA.y, 8);
    EXPECT_NEAR(box.width(), boxA.z, 12);
  }

  const eim_ByteImage photoE{vlf_testPhoto("astronaut")};
};

TEST_F(vpf_SatDetectors, FindTheFaceOfAPortraitAndNoneElsewhere) {
  const auto module = make<epi_Module>(
      "vde_DetectorModule epi_Module version = 2.01 module id = 0 process approved only = true "
      "vde_DetectorModule version = 1.02 detector = " +
      detector(satFeature(kFace)) +
      " pass color image = false allow roll change = false allow pan change = false allow tilt change = false "
      "allow sensitivity change = false allow max objects change = false ");
  for (const char* photo : {"astronaut", "chelsea", "coins", "motorcycle_left"}) {
    SCOPED_TRACE(photo);
    epi_CommonDCR carrier;
    eim_ByteImage(vlf_testPhoto(photo)) >> carrier;
    int32 faces = 0;
    for (module->in(carrier); (carrier = module->out()).approved(); ++faces) {
      const auto& graph = carrier.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH);
      EXPECT_LT((graph.node(0).posE - ets_Float3DVec(203.6f, 101.1f, 0)).norm(), 8);
      EXPECT_LT((graph.node(1).posE - ets_Float3DVec(246.4f, 103.6f, 0)).norm(), 8);
    }
    EXPECT_EQ(faces, photo == std::string("astronaut"));
  }
}

TEST_F(vpf_SatDetectors, AgreeHoweverTheyAreBuilt) {
  const auto plain = make<vde_Detector>(detector(kFace));
  const vde_DetInfoArr faces = detect(*plain);
  expectFace(faces);
  for (const std::string& model :
       {detector(satFeature(kFace)), detector(satFeature(kFace, kFace)), detector(satFeature(detector(kFace)))}) {
    EXPECT_TRUE(detect(*make<vde_Detector>(model))[0].hasSameFields(faces[0]));
  }
  expectFace(
      detect(*make<vde_Detector>(ebs_changed(detector(satFeature(kFace)), "features = false", "features = true"))));

  // Each feature may have landmarks of its own, which a copy knows before its first search.
  const std::string withEyes = ebs_changed(satFeature(kFace), "graph ref = NULL", "graph ref = " + kEyes);
  const ebs_ObjectPtr copy = ebs_objectFrom(detector("ebs_ObjectArr { " + kFace + withEyes + "}"))->clone();
  EXPECT_EQ(dynamic_cast<const vde_Detector&>(*copy).refGraph(1).nodeCount(), 2);
  // The others have the detector's.
  const auto several = make<vde_Detector>(detector("ebs_ObjectArr { " + kNothing + kFace + "}"));
  const vde_DetInfoArr found = detect(*several);
  expectFace(found);
  egp_SpatialGraph eyes;
  EXPECT_TRUE(several->graph(found[0], eyes));
  EXPECT_EQ(eyes.nodeCount(), 2);

  // A region outside the image stands for the whole image.
  vde_DetInfoArr outside, whole;
  plain->process(photoE, ets_IntRect(600, 10, 700, 90), outside);
  plain->process(photoE, {}, whole);
  EXPECT_TRUE(outside.hasSameFields(whole));
  // One without room for a window has no face.
  EXPECT_EQ(plain->process(photoE, ets_IntRect(0, 0, 15, 15), outside), 1);
  EXPECT_EQ(outside[0].actE, -1);
}

TEST_F(vpf_SatDetectors, TellHowTheFaceIsTurned) {
  const auto detector =
      make<vpf_PyramidSatDetector>(vpf_models::detector(poseFeature(pyramidFeature(kFace)), "vpf_PyramidSatDetector"));
  EXPECT_NEAR(detector->setChannelParameter(0, 30, 1000), 8.7, 1e-3);
  EXPECT_TRUE(detector->changeRollRange(-180, 360));
  eim_ByteImage upright, turned(256, 256);
  upright.copy(photoE, {96, 0, 352, 256});
  for (int32 y = 0; y < 256; ++y) {
    for (int32 x = 0; x < 256; ++x) turned.row(y)[x] = upright.row(255 - x)[y];
  }
  expectFace(detect(*detector, upright), {79, 65, 104});
  // Around 90 degrees, as a tracker counts that has seen the face turn the other way.
  EXPECT_TRUE(detector->changeRollRange(-300, 60));
  const vde_DetInfoArr faces = detect(*detector, turned);
  expectFace(faces, {87, 79, 104}, 90);

  // The cascade itself serves as estimator: it only likes upright faces.
  vpf_RollEstimator estimator;
  estimator = *ebs_objectFrom("vpf_RollEstimator 1.00 feature arr = ebs_ObjectArr { " + kFace + " }");
  vpf_SatScanner scanner;
  scanner.patchWidthE = scanner.patchHeightE = 20;
  scanner.assign(turned, {});
  ASSERT_TRUE(scanner.goTo(faces[0].ulsE));
  const int32 x = scanner.window().xE, y = scanner.window().yE;
  EXPECT_EQ(scanner.angDeg(estimator, x, y, 0, 360), 90);
  EXPECT_EQ(scanner.angDeg(estimator, x, y, -100, 360), 90);
  EXPECT_EQ(scanner.angDeg(estimator, x, y, 45, 90), 45);  // knows no angle between 0 and 90
}

TEST_F(vpf_SatDetectors, FindUprightFacesWithAPatchThatCannotLieAcross) {
  std::string variants = ebs_streamOf(*ebs_objectFrom("ebs_ObjectArr { " + kFace + " }"), esm_IO_TEXT);
  while (variants.find("height = 20") != std::string::npos) {
    variants = ebs_changed(variants, "height = 20", "height = 24");
  }
  const auto detector = make<vpf_SatDetector>(vpf_models::detector(satFeature(variants)));
  EXPECT_TRUE(detector->changeRollRange(-180, 360));
  expectFace(detect(*detector));
  detector->fromString(vpf_models::detector(satFeature(kFace)));  // knows no rolls
  expectFace(detect(*detector));
}

// Of variants for 0, 22.5, 45 and 67.5 degrees, all but the second are blind. Mirrored, the face must come from the
// same one, with the opposite roll.
TEST_F(vpf_SatDetectors, MirrorTheirRolls) {
  eim_ByteImage mirroredPhoto = photoE;
  mirroredPhoto.mirrorX();
  const ets_Float3DVec box(169, 63, 109), mirroredBox(512 - 169 - 109, 63, 109);

  const auto feature = make<vpf_SatFeature>(
      ebs_changed(satFeature("ebs_ObjectArr { " + kNothing + kFace + kNothing + kNothing + " }"), "graph ref = NULL",
                  "graph ref = " + vpf_models::detector(kNothing)));  // which stands for its landmarks
  const auto facesOf = [&](const eim_ByteImage& imageA) {
    const auto detector = make<vpf_SatDetector>(vpf_models::detector(ebs_streamOf(*feature, esm_IO_TEXT)));
    EXPECT_TRUE(detector->changeRollRange(-45, 90));
    vde_DetInfoArr infos;
    detector->process(imageA, {}, infos);
    return infos;
  };
  expectFace(facesOf(photoE), box, 22.5f);
  feature->mirrorX();
  expectFace(facesOf(mirroredPhoto), mirroredBox, -22.5f);
  EXPECT_NEAR(feature->graph().node(1).posE.x, 20 - 14.2f, 1e-3);
  EXPECT_EQ(feature->graph().node(1).idE, 0);

  const std::string blind = pyramidFeature(kNothing);
  const auto detector = make<vpf_PyramidSatDetector>(vpf_models::detector(
      ebs_changed(poseFeature(blind + pyramidFeature(kFace) + blind + blind), "X flag = false", "X flag = true"),
      "vpf_PyramidSatDetector"));
  detector->changeRollRange(-45, 90);
  ASSERT_EQ(detector->channels(), 2);
  ebs_ObjectList graphs;
  for (const int32 channel : {0, 1}) {
    detector->setGraphId(channel, graphs);
    ASSERT_EQ(graphs.size(), 4 * (channel + 1));
    detector->setChannelParameter(channel, 30, 1000);
    vde_DetInfoArr infos;
    detector->pyramidProcess(channel, channel == 0 ? photoE : mirroredPhoto, {}, infos);
    expectFace(infos, channel == 0 ? box : mirroredBox, channel == 0 ? 22.5f : -22.5f);
    // The eyes change names, so that 0 is the left one again.
    const auto& graph = graphs[infos[0].gdxE].object<egp_SpatialGraph>();
    EXPECT_NEAR(graph.node(channel).posE.x, channel == 0 ? 5.5f : 20 - 14.2f, 1e-3);
    EXPECT_EQ(graph.node(channel).idE, 0);
  }
}

TEST_F(vpf_SatDetectors, ReadOlderModels) {
  const std::string text = detector(kNothing);
  const std::string now = ebs_streamOf(*ebs_objectFrom(ebs_changed(text, "limit = 10", "limit = 1")), esm_IO_TEXT);
  const std::string preScan = "pre scan stride = 1 pre scan activity = 0 ",
                    end = "compact features = false min contrast = 5";
  const struct {
    const char* version;
    std::string beforeFeature, behind;
  } cases[] = {{"1.00", "pre filter = false " + preScan + "pre feature = NULL ", ""},
               {"1.01", "pre filter = false " + preScan + "hit limit = 1 pre feature = NULL ", ""},
               {"1.02", "pre filter = false hit limit = 1 ", ""},
               {"1.03", "pre filter = false hit limit = 1 ", "feature r45 = NULL"},
               {"1.05", "pre filter = false hit limit = 1 ", end}};
  for (const auto& [version, beforeFeature, behind] : cases) {
    SCOPED_TRACE(version);
    std::string older = ebs_changed(ebs_changed(text, "1.06", version), "hit limit = 10 ", beforeFeature);
    older = ebs_changed(older, end, behind);
    const std::string expected = behind == end ? now : ebs_changed(now, "min contrast = 5", "min contrast = 0");
    EXPECT_EQ(ebs_streamOf(*ebs_objectFrom(older), esm_IO_TEXT), expected);
    older = ebs_changed(older, "pre filter = false", "pre filter = true");
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(older); }), HasSubstr("deprecated functionality"));
  }
}

TEST_F(vpf_SatDetectors, RefuseWhatDoesNotFit) {
  const std::string small =
      ebs_changed(ebs_changed(kNothing, "width = 20", "width = 10"), "0, 1, 21, 22", "0, 1, 11, 12");
  const struct {
    std::string model;
    const char* message;
  } cases[] = {
      {ebs_changed(detector(kNothing), "patch width = -1", "patch width = 24"), "patch width inconsistent"},
      {ebs_changed(detector(kNothing), "features = false min contrast = 5", "features = true min contrast = 0"),
       "keep the contrast limit at or above 1.0"},
      {satFeature(kNothing, small), "pre feature of another patch size"},
      {satFeature("ebs_ObjectArr { " + kNothing + small + " }"), "features of different patch sizes"},
      {satFeature("ebs_ObjectArr { " + kNothing + kNothing + " }", kNothing), "1 pre features for 2 main features"},
      {ebs_changed(satFeature(kNothing), "estimator ref = NULL",
                   "estimator ref = vpf_RollEstimator 1.00 feature arr = ebs_ObjectArr { " + small + " }"),
       "patches of the same size"},
      {satFeature(kEyes), "reading feature object (egp_SpatialGraph)"},
      {ebs_changed(satFeature(kNothing), "stride = 1", "stride = 2"), "preScanStrideE > 1 but no pre feature attached"},
      {ebs_changed(pyramidFeature(kNothing), "( ( 0, 0, 0 ) )", "( ( 0, 0, 0 ), ( 0, 1, 0 ) )"),
       "mismatch in main feature size"},
      {poseFeature(satFeature(kNothing)), "only vpf_PyramidSatFeature is supported"},
  };
  for (const auto& [model, message] : cases) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(model); }), HasSubstr(message));
  }
  const auto detector =
      make<vpf_SatDetector>(ebs_changed(vpf_models::detector(kNothing), "ref id 2 = 1", "ref id 2 = 0"));
  EXPECT_THAT(ert_messageOf([&] { detector->setRange(30, 100); }), HasSubstr("Could not determine reference distance"));

  // Only when it is to be mirrored, this patch must be turned. Asking again does not help.
  const std::string tall = pyramidFeature(ebs_changed(kNothing, "height = 20", "height = 24"));
  vpf_PyramidSatDetector mirroring;
  mirroring.copy(
      *ebs_objectFrom(vpf_models::detector(ebs_changed(poseFeature(tall + tall), "X flag = false", "X flag = true"))));
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_THAT(ert_messageOf([&] { mirroring.channels(); }), HasSubstr("cannot be turned"));
  }

  const std::string everything = ebs_changed(kNothing, "( -1 )", "( 1 )");
  const auto accepting =
      make<vpf_SatDetector>(ebs_changed(vpf_models::detector(everything), "scale = 3.4", "scale = 1"));
  vde_DetInfoArr infos;
  EXPECT_THAT(ert_messageOf([&] { accepting->process(photoE, {}, infos); }), HasSubstr("takes too many windows"));
}

// It may be of any width, as long as a small picture does not become an endless one.
TEST_F(vpf_SatDetectors, FindTheSameWithAWideBorder) {
  const std::string wide = ebs_changed(detector(kFace), "border width = 0", "border width = 1000");
  expectFace(detect(*make<vde_Detector>(wide)));
  const auto endless = make<vde_Detector>(ebs_changed(
      ebs_changed(wide, "= 1000 border height = 0", "= 32767 border height = 31"), "scale = 3.4", "scale = 1"));
  vde_DetInfoArr infos;
  EXPECT_THAT(ert_messageOf([&] { endless->process(eim_ByteImage(2, 30), {}, infos); }),
              HasSubstr("each pixel too often"));
}
