/*
 * Holds the color cascades against the grey ones of the library vlf. The same cascade text is
 * loaded twice, once as it is and once turned by vcf_featureText to look at a chosen sum, and both
 * then judge the same windows. This is done for luminance alone and for the three planes of a
 * color picture. The last test damages cascade texts, or puts a cascade where it does not belong,
 * and looks for the message.
 */
#include "patch_detectors/vcf/CascadeFeatures.h"

#include "images/eim/TestImages.h"
#include "patch_detectors/vcf/Library.h"
#include "patch_detectors/vcf/TestModel.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/test_model/PublishedCascade.h"

namespace {

// Compares without tolerance: both sides have to reckon with the same sums. A failed ASSERT leaves
// only this function, not the caller.
void expectSame(const vlf_Opinion& opinionA, const vlf_Opinion& expectedA) {
  ASSERT_EQ(opinionA.statusE, expectedA.statusE);
  ASSERT_EQ(opinionA.stageE, expectedA.stageE);
  ASSERT_EQ(opinionA.activityE, expectedA.activityE);
  ASSERT_EQ(opinionA.confidenceE, expectedA.confidenceE);
}

}  // namespace

class vcf_CascadeFeatures : public testing::Test {
 protected:
  void SetUp() override {
    vcf_initLib();
    vlf_initLib();
  }
};

TEST_F(vcf_CascadeFeatures, SeeInLuminanceWhatGreyFeaturesSee) {
  const ebs_ObjectPtr greyObject = ebs_objectFrom(vcf_greyCascade());
  const ebs_ObjectPtr colorObject = ebs_objectFrom(vcf_featureText(vcf_greyCascade(), 0));
  const auto& greyFeature = dynamic_cast<const vlf_AnyFeature&>(*greyObject);
  const auto& colorFeature = dynamic_cast<const vcf_Feature&>(*colorObject);

  vcf_Picture picture;
  int32 pictures = 0, accepted = 0;
  vlf_scanPortrait([&](const vlf_Patch& window, float) {
    // After a failure the scan still calls for the remaining windows; this keeps them from failing
    // one by one.
    if (testing::Test::HasFatalFailure()) return;
    // The window in the corner is taken as the start of a new picture, so the integral images are
    // built once per picture and serve its other windows.
    if (window.xE == 0 && window.yE == 0) {
      eim_ByteImage grey(window.imgWidthE, window.imgHeightE);
      std::copy_n(window.pixelPtrE, grey.size(), grey.begin());
      eim_SegmLCByteImage colors(grey);
      // In every second picture the colours are noise.
      if (++pictures % 2 == 0) colors.uvImage() = eim_testNoise<eim_UVByteImage>(grey.width(), grey.height());
      picture.imageE = colors;
      picture.prepare({20, 20});
    }
    vlf_Opinion expected, opinion;
    greyFeature.evaluate(window, expected);
    colorFeature.evaluate(picture.window(window.xE, window.yE), opinion);
    expectSame(opinion, expected);
    accepted += opinion.statusE == vlf_Opinion::PASSED;
  });
  // Without accepted windows, the comparison would cover little more than early rejections.
  EXPECT_GT(accepted, 30);
}

TEST_F(vcf_CascadeFeatures, SeeInEachColorWhatGreyFeaturesSeeInItsPlane) {
  constexpr int32 kSize = 30;
  const std::string
      specs =
          "specs = vlf_Specs 1.01 tilt = 0 pan = 0 roll = 0 tilt dev = 0 pan dev = 0 roll dev = 0 trans dev = 1 "
          "scale dev = 0 ref distance = vde_RefDistance 1.00 id1 = 0 id2 = 1 value = 0 active stages = 1\n",
      stage = "rej thr arr = ebs_FloatArr ( -1000 ) fpr arr = ebs_FloatArr ( ) " + specs,
      answers = "act arr = ( 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15 ) act shift = 16",
      table = "thr arr = ( 10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110, 120, 130, 140, 150 ) " + answers;
  // One cascade of a single stage for each kind of atom. The threshold of -1000 lets windows pass,
  // so that activities get compared. The inverse area is 1 / (20 * 24) = 0.00208333, and the 15
  // thresholds of the table part 16 activities.
  const std::string features[] = {
      "vlf_CompactRectFeature 1.01 patch width = 20 patch height = 24 inv area = 0.00208333 ground variance = 0 min "
      "variance = 0 stage size arr = ebs_ShortArr ( 1 ) " +
          stage + "x = 1 y = 2 w = 5 h = 7 type = 12\narg offset = 134217728 arg weight = 9 " + answers,
      "vlf_CompactQuadFeature 1.00 patch width = 20 patch height = 24 min variance = 0 stage size arr = ebs_ShortArr ( "
      "1 ) " +
          stage + "x = 3 y = 2 w = 4 h = 5 sig = 12345\narg weight = 80 arg offset = 1 " + table,
      "vlf_CompactWaveFeature 1.00 patch width = 20 patch height = 24 min variance = 0 cols = 5 stage size arr = "
      "ebs_ShortArr ( 1 ) acc thr arr = ebs_FloatArr ( ) " +
          stage +
          "x = 1 y = 2 w = 3 h = 4 kx = 31 ky = -20 gauss start = 68 gauss step = 30 arg weight = 2000 arg "
          "offset = 0 " +
          table};

  const eim_RGBByteImage photo = eim_testPicture(kSize, kSize);
  vcf_Picture picture;
  picture.imageE = photo;
  picture.prepare({20, 24});
  for (const std::string& text : features) {
    // The class names take up 22 characters in all three texts.
    SCOPED_TRACE(text.substr(0, 22));
    float sum = 0;
    for (int32 color = 0; color < 3; ++color) {
      vlf_Picture plane;
      // The planes count the other way round: sums 0, 1 and 2, which hold red, green and blue
      // here, belong to planes 3, 2 and 1.
      plane.pixelsE.import(photo, 3 - color);
      plane.prepare({20, 24});
      const ebs_ObjectPtr grey = ebs_objectFrom(text), colored = ebs_objectFrom(vcf_featureText(text, color));
      ebs_testStreams(*colored);
      // A window of 20 x 24 fits into 30 x 30 up to x = 10 and y = 6, so these loops stay inside.
      for (int32 y = 0; y < 6; ++y) {
        for (int32 x = 0; x < 10; ++x) {
          vlf_Opinion expected, opinion;
          dynamic_cast<const vlf_AnyFeature&>(*grey).evaluate(plane.window(x, y), 0.02f, expected);
          dynamic_cast<const vcf_Feature&>(*colored).evaluate(picture.window(x, y), 0.02f, opinion);
          expectSame(opinion, expected);
          sum += opinion.activityE;
        }
      }
    }
    // Shows that the opinions compared were not all zero.
    EXPECT_GT(sum, 0);
  }
}

TEST_F(vcf_CascadeFeatures, RefuseWhatWouldReadOutsideThePicture) {
  const std::string cascade = vcf_featureText(vcf_greyCascade(), 0);
  // Each case changes one value of a valid cascade: a color past the last sum 3, an unknown shape,
  // an atom pushed out of the patch, and one more active stage than there are.
  const struct {
    const char* from;
    const char* to;
    const char* message;
  } cases[] = {{"color = 0", "color = 4", "invalid color"},
               {"shape = 3", "shape = 19", "bool vcf_RectData::inside( int32 patchWidthA, int32 patchHeightA ) const"},
               {"x = 3", "x = 7", "void vcf_RectData::checkIntegrity("},
               {"active stages = 22", "active stages = 23", "activeStagesE > stageSizeArrE.size()"}};
  for (const auto& [from, to, message] : cases) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_changed(cascade, from, to)); }), testing::HasSubstr(message));
  }
  // Grey pictures have too few sums for them.
  const std::string sequence = "vlf_Sequence 1.00 arr = ebs_ObjectArr { " + cascade + " } active size = 1";
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(sequence); }),
              testing::HasSubstr("an object of class 'vcf_RectFeature' stands in place of 'vlf_Feature'"));
  // The message names the class of the object, not only the base class whose function was called.
  EXPECT_THAT(ert_messageOf([&] { vcf_RectFeature().fpr(1); }),
              testing::HasSubstr("float vcf_Feature::fpr( int32 stagesA ) const:\nfunction is not available in "
                                 "vcf_RectFeature"));
}
