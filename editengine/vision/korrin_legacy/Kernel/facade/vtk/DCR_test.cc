#include "facade/vtk/DCR.h"

#include "cues/evc/IdCue.h"
#include "facade/vtk/Library.h"
#include "foundation/ert/ErrorTest.h"
#include "images/eim/TestImages.h"
#include "images/eim/UVByteImage.h"
#include "tracking/vde/Pose.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

TEST(DCR, TakesImages) {
  vtk_initLibraries();
  const eim_RGBByteImage picture = eim_testPicture(64, 48);
  vtk_DCR carrier;
  carrier.putImage(picture.data(), 64, 48, vtk_RGB_BYTE);
  EXPECT_TRUE(carrier.approved());
  const auto& luminance = carrier.dcr().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  ASSERT_EQ(luminance.size(), picture.size());
  for (int32 i = 0; i < picture.size(); ++i) {
    ASSERT_NEAR(luminance[i], 0.299 * picture[i].rE + 0.587 * picture[i].gE + 0.114 * picture[i].bE, 1) << i;
  }

  const uint8 redAndBlue[] = {255, 0, 0, 0, 0, 255};
  carrier.putImage(redAndBlue, 2, 1, vtk_RGB_BYTE);
  EXPECT_THAT(carrier.dcr().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE), ElementsAre(76, 29));
  EXPECT_THAT(carrier.dcr().object<eim_UVByteImage>(epi_MAIN_UV_IMAGE),
              ElementsAre(ebs_UVByte{91, 255}, ebs_UVByte{239, 102}));

  carrier.putImage(redAndBlue, 3, 2, vtk_GRAY_BYTE);
  EXPECT_THAT(carrier.dcr().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE), ElementsAre(255, 0, 0, 0, 0, 255));
  EXPECT_FALSE(carrier.dcr().contains(epi_MAIN_UV_IMAGE));

  constexpr char kSignature[] = "vtk_Error void vtk_DCR::putImage(";
  EXPECT_THAT(ert_messageOf([&] { carrier.putImage(redAndBlue, 46341, 46341, vtk_GRAY_BYTE); }),
              AllOf(StartsWith(kSignature), HasSubstr("bigger than 2 Gigabytes")));
  EXPECT_THAT(ert_messageOf([&] { carrier.putImage(redAndBlue, 2, 1, vtk_ImageType(3)); }),
              AllOf(StartsWith(kSignature), HasSubstr("invalid type value '3'")));
}

// A template of two words.
class Template : public evc_Cue {
 public:
  int32 exportArrSize() const override { return 2; }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override {
    for (int32 i = 0; i < arrSizeA; ++i) arrA[i] = 0x01010101 * (i + 1);
    return arrSizeA;
  }
};

TEST(DCR, TellsWhatModulesFound) {
  vtk_initLibraries();
  epi_CommonDCR found;
  vtk_DCR carrier(found);
  float x = -1, y = -1, xMax = -1, yMax = -1;
  EXPECT_FALSE(carrier.approved());
  EXPECT_EQ(carrier.numberOfNodes(), 0);
  EXPECT_FALSE(carrier.getNodePosition(7, &x, &y, nullptr));
  EXPECT_FALSE(carrier.getPoseAngles(&x, &y, nullptr));
  EXPECT_EQ(x, -1);
  // Signatures are part of the texts, whose first words stand here with their reasons.
  const struct {
    std::function<void()> ask;
    const char *signature, *reason;
  } missing[] = {
      {[&] { carrier.trackID(); }, "int32 vtk_DCR::trackID() const:\n", "no track id"},
      {[&] { carrier.confidence(); }, "float vtk_DCR::confidence() const:\n", "no image info"},
      {[&] { carrier.age(); }, "float vtk_DCR::age() const:\n", "does not contain an age value"},
      {[&] { carrier.boundingBox(x, y, xMax, yMax); }, "void vtk_DCR::boundingBox( ", "No bounding box information"},
      {[&] { carrier.nodeID(0); }, "int32 vtk_DCR::nodeID( int32 indexA ) const: ", "no node ID information"},
      {[&] { carrier.nodeXPosition(0); }, "float vtk_DCR::nodeXPosition( ", "no position information"},
      {[&] { carrier.templateSize(); }, "uint32 vtk_DCR::templateSize() const:\n", "No template available."},
  };
  for (const auto& [ask, signature, reason] : missing) {
    EXPECT_THAT(ert_messageOf(ask), AllOf(StartsWith(std::string("vtk_Error ") + signature), HasSubstr(reason)));
  }

  // The carriers share what they hold.
  egp_SpatialGraph graph;
  graph.addNode().idE = 3;
  egp_SpatialNode& node = graph.addNode();
  node.idE = 7;
  node.posE = {10, 20, 30};
  graph.principalMatE = vde_poseMat({10, 20, 30}, vde_ROLL_TILT_PAN);
  found.set(epi_TOOLKIT_GRAPH, graph);
  found.set(epi_MAIN_SPATIAL_GRAPH, graph);
  found.set(epi_TOOLKIT_BOUNDING_BOX, ets_IntRect(1, 2, 30, 40));
  found.set<ebs_FloatObj>(epi_AGE).valueE = 33;
  EXPECT_EQ(carrier.age(), 33);
  carrier.boundingBox(x, y, xMax, yMax);
  EXPECT_THAT((std::array{x, y, xMax, yMax}), ElementsAre(1, 2, 30, 40));
  EXPECT_EQ(carrier.numberOfNodes(), 2);
  EXPECT_EQ(carrier.nodeID(1), 7);
  EXPECT_EQ(carrier.nodeYPosition(1), 20);
  for (const int32 index : {-1, 2}) EXPECT_THROW(carrier.nodeXPosition(index), vtk_Error);
  EXPECT_FALSE(carrier.getNodePosition(4, &x, &y, nullptr));
  EXPECT_TRUE(carrier.getNodePosition(7, &x, nullptr, &y));
  EXPECT_THAT((std::array{x, y}), ElementsAre(10, 30));

  // The pose stands in an entry of its own, or else in the landmarks.
  float tilt, pan, roll;
  ASSERT_TRUE(carrier.getPoseAngles(&tilt, &pan, &roll));
  EXPECT_NEAR(tilt, 10, 0.01);
  EXPECT_NEAR(pan, 20, 0.01);
  EXPECT_NEAR(roll, 30, 0.01);
  found.set(epi_POSE_INFO, ebs_FloatArr{1, 2, 3});
  ASSERT_TRUE(carrier.getPoseAngles(&tilt, &pan, &roll));
  EXPECT_THAT((std::array{tilt, pan, roll}), ElementsAre(1, 2, 3));
  found.set(epi_POSE_INFO, ebs_FloatArr{1, 2});
  EXPECT_FALSE(carrier.getPoseAngles(&tilt, &pan, &roll));

  const auto cue = ert_make<evc_IdCue>();
  cue->cueRefE.share(ert_make<Template>());
  found.set(epi_MAIN_VISUAL_CUE).share(cue);
  ASSERT_EQ(carrier.templateSize(), 8u);
  uint8 bytes[9] = {};
  EXPECT_THAT(ert_messageOf([&] { carrier.getTemplate(bytes, 7); }), HasSubstr("too small - 8 bytes required."));
  EXPECT_EQ(carrier.getTemplate(bytes, 9), 2u);
  EXPECT_THAT(bytes, ElementsAre(1, 1, 1, 1, 2, 2, 2, 2, 0));

  // The next image takes nothing from a face that the caller keeps.
  const vtk_DCR kept = carrier;
  carrier.putImage(bytes, 3, 3, vtk_GRAY_BYTE);
  EXPECT_EQ(carrier.numberOfNodes(), 0);
  EXPECT_THROW(carrier.boundingBox(x, y, xMax, yMax), vtk_Error);
  EXPECT_EQ(kept.numberOfNodes(), 2);
  EXPECT_FALSE(kept.dcr().contains(epi_MAIN_BYTE_IMAGE));
}

}  // namespace
