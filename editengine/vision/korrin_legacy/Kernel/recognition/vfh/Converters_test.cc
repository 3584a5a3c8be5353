#include "recognition/vfh/Converters.h"

#include "foundation/ebs/BoxedValues.h"
#include "recognition/vfh/BitRelators.h"
#include "recognition/vfh/Library.h"
#include "recognition/vfh/Twins.h"
#include "recognition/vfr/SivCue.h"
#include "recognition/vfr/TestFace.h"

namespace {

vfh_Converter frequencies(int32 bitsA) {
  vfh_Converter converter;
  converter.refGraphE = vfr_testReference();
  converter.eyeDistanceE = 42;
  converter.patchWidthE = 32;
  converter.patchBitE = -1;
  converter.fMaxE = ebs_FloatObj(1.5f);
  converter.cueBitsE = bitsA;
  converter.cueFormatIdE = 6;
  return converter;
}

TEST(Converters, MakeTemplatesOfFrequencies) {
  vfh_initLib();
  vfh_Converter converter = frequencies(32);
  for (const int32 bits : {32, 8, 1}) {
    for (const bool warp : {true, false}) {
      converter.warpImageE = warp;
      converter.cueBitsE = bits;
      converter.zeroAvgE = bits == 1;  // otherwise most bits are the same for everybody
      const ebs_ObjectRef cueRef = vfr_expectTemplatesToKnowTheFace(converter, 0.05f);
      const auto& cue = cueRef.object<vfr_SivCue>();
      EXPECT_EQ(cue.vecArrE.size(), 5);
      EXPECT_EQ(cue.idE, 6);
    }
  }
  converter.createBitVecArrCueE = true;
  converter.eerE = ebs_FloatArr{0.2f, 0.2f, 0.4f, 0.3f, 0.1f};
  converter.cueVectorsE = 3;  // the eyes and a corner of the mouth
  EXPECT_EQ(vfr_expectTemplatesToKnowTheFace(converter, 0.05f).object<vfh_BitVecArrCue>().size(), 3);

  epi_CommonDCR carrier = vfr_testCarrier(vfr_TestFace("astronaut"));
  carrier = converter.in(carrier).out();
  EXPECT_TRUE(carrier.contains(epi_MAIN_VISUAL_CUE));
  converter.minEyeDistanceE = 50;  // the face is too small: not even the template from before is left
  EXPECT_FALSE(converter.in(carrier).out().contains(epi_MAIN_VISUAL_CUE));
}

TEST(Converters, MakeTemplatesOfPixels) {
  vfh_initLib();
  vfh_AdvancedConverter pixels;
  pixels.refGraphE = vfr_testReference();
  pixels.eyeDistanceE = 42;
  pixels.patchWidthE = 24;
  for (const bool warp : {true, false}) {
    pixels.warpImageE = warp;
    vfr_expectTemplatesToKnowTheFace(pixels, 0.25f);
  }

  // The corners of the picture and the places of the patches join the landmarks.
  egp_SpatialGraph reference = vfr_testReference();
  const auto addNode = [&reference](int32 idA, float xA, float yA, int32 groupsA) {
    egp_SpatialNode& node = reference.addNode();
    node.idE = idA;
    node.posE = {xA, yA, 0};
    node.groupsE = groupsA;
  };
  addNode(10, -65, -60, 1);
  addNode(11, 65, 70, 1);
  for (int32 i = 0; i < 16; ++i) addNode(20 + i, i % 4 * 12 - 18.0f, i / 4 * 12 - 16.0f, 1 << 12);
  vfh_BitImgConverter bits;
  bits.refGraphE = reference;
  bits.eyeDistanceE = 63;
  bits.ulcIdE = 10;
  bits.llcIdE = 11;
  bits.filterRadiusE = 6;
  vfh_BitImgRelator relator;
  relator.refGraphE = reference;
  relator.patchWidthE = 32;
  relator.searchWidthE = 24;
  relator.colsE = 4;
  relator.maxDevE = 4;
  for (const bool warp : {true, false}) {
    bits.warpImageE = warp;
    const ebs_ObjectRef cueRef = vfr_expectTemplatesToKnowTheFace(bits, 0.3f, &relator);
    const auto& cue = cueRef.object<vfh_BitImgCue>();
    EXPECT_NEAR(cue.width(), 195, 2);
  }
}

TEST(Converters, MakeTwins) {
  vfh_initLib();
  vfh_TwinConverter twins;
  twins.cnv1RefE = frequencies(32);
  vfh_Converter second = frequencies(8);
  twins.cnv2RefE = second;
  EXPECT_TRUE(vfr_expectTemplatesToKnowTheFace(twins, 0.05f).object<vfh_TwinCue>().cue2RefE);
  second.minEyeDistanceE = 1000;
  twins.cnv2RefE = second;
  EXPECT_FALSE(vfr_expectTemplatesToKnowTheFace(twins, 0.05f).object<vfh_TwinCue>().cue2RefE);
  twins.cnv1RefE = second;
  EXPECT_FALSE(twins.in(vfr_testCarrier(vfr_TestFace("astronaut"))).out().contains(epi_MAIN_VISUAL_CUE));
}

}  // namespace
