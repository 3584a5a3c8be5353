#include "tracking/epi/CommonDCR.h"

#include "cues/evc/IdCue.h"
#include "foundation/ebs/ObjectTest.h"
#include "images/eim/FloatImage.h"
#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"
#include "images/eim/TestImages.h"
#include "tracking/epi/Library.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

egp_SpatialGraph face() {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < 3; ++i) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = i;
    node.posE = {10.5f + 7 * i, 20.25f + i * i, 0};
  }
  return graph;
}

epi_CommonDCR filledCarrier() {
  epi_CommonDCR carrier;
  eim_testPicture(40, 30) >> carrier;
  carrier.set(epi_MAIN_SPATIAL_GRAPH, face());
  carrier.set(epi_USER1, face().boundingBox());
  carrier.set(epi_TEMP_IMAGE, eim_ByteImage(4, 4));
  carrier.setImageTag("portrait");
  carrier.setAcquisitionTime(1234.5);
  carrier.setConfidence(0.75);
  return carrier;
}

TEST(CommonDCR, SurvivesStreamsWithoutTemporaryEntries) {
  epi_initLib();
  const epi_CommonDCR carrier = filledCarrier();
  ebs_testStreams(carrier);
  const std::string binary = ebs_streamOf(carrier, esm_IO_BINARY);
  // Whatever the processor.
  uint32 sum = 2166136261;
  for (const char byte : binary) sum = (sum ^ uint8(byte)) * 16777619;
  EXPECT_EQ(binary.size(), 3869u);
  EXPECT_EQ(sum, 585739626u);

  const ebs_ObjectPtr object = ebs_objectFrom(binary);
  const epi_CommonDCR& read = dynamic_cast<const epi_CommonDCR&>(*object);
  EXPECT_TRUE(read.approved());
  EXPECT_FALSE(read.contains(epi_TEMP_IMAGE));
  EXPECT_TRUE(carrier.contains(epi_TEMP_IMAGE));
  EXPECT_EQ(read.imageTag(), "portrait");
  EXPECT_EQ(read.spatialGraph(epi_MAIN_SPATIAL_GRAPH).node(2).posE.x, 24.5);
}

TEST(CommonDCR, SharesItsEntriesUnlessCopied) {
  epi_initLib();
  epi_CommonDCR carrier = filledCarrier(), copy;
  epi_CommonDCR sharing = carrier;
  copy.set<ebs_IntObj>(epi_TRACK_ID).valueE = 5;
  copy.copy(carrier);
  carrier.setConfidence(0.25);
  EXPECT_EQ(sharing.confidence(), 0.25);
  EXPECT_EQ(copy.confidence(), 0.75);
  EXPECT_EQ(copy.trackID(), 5);
  EXPECT_FALSE(copy.contains(epi_TEMP_IMAGE));

  sharing.copy(carrier);
  sharing.setConfidence(0.5);
  EXPECT_EQ(carrier.confidence(), 0.25);

  carrier.beginResult(ebs_ObjectSet(sharing.entries()));
  carrier.setConfidence(1);
  carrier.setAcquisitionTime(2);
  EXPECT_EQ(sharing.acquisitionTime(), 1234.5);
  EXPECT_EQ(sharing.confidence(), 0.5);
  EXPECT_EQ(sharing.imageInfo(epi_MAIN_IMAGE_INFO).confidenceE, 0.5);
  carrier.free();
  EXPECT_FALSE(carrier.approved());
  EXPECT_TRUE(sharing.approved());
}

TEST(CommonDCR, TellsWhatIsMissing) {
  epi_initLib();
  epi_CommonDCR carrier;
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"no track id", [&] { carrier.trackID(); }},
      {"no image id", [&] { carrier.imageID(); }},
      {"no image info available", [&] { carrier.imageNr(); }},
      {"no image tag", [&] { carrier.imageTag(); }},
      {"no bounding box", [&] { carrier.boundingBox(); }},
      {"no image info or confidence", [&] { carrier.confidence(); }},
      {"no image info or acquisition time", [&] { carrier.acquisitionTime(); }},
      {"id '45061' is not contained", [&] { carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH); }},
      {"attempt to set drc id epi_UNUSED", [&] { carrier.set(epi_UNUSED); }},
      {"more than 100 entries",
       [&] {
         epi_CommonDCR other;
         for (int32 id = 0; id < 101; ++id) other.set(id);
       }},
      {"inproper object pid 'ebs_IntObj'",
       [&] {
         carrier.set<ebs_IntObj>(epi_MAIN_BYTE_IMAGE);
         carrier.image(epi_MAIN_BYTE_IMAGE);
       }},
  };
  for (const auto& [reason, action] : cases) EXPECT_THAT(ert_messageOf(action), HasSubstr(reason));

  carrier.set<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  carrier.setImageID(9);
  EXPECT_EQ(carrier.object<evc_IdCue>(epi_MAIN_VISUAL_CUE).idE, 9);
  carrier.remove(epi_IMAGE_ID);
  EXPECT_EQ(carrier.imageID(), 9);
}

TEST(CommonDCR, ReadsOlderOnes) {
  epi_initLib();
  // With the status and the ids that carriers once had.
  const auto older = [](int32 idA) {
    ebs_ObjectSet entries;
    entries.put(idA, face());
    esm_OutMemStream out(esm_IO_BINARY);
    out << epi_CommonDCR::staticClassId() << uint32(0x80000000) << entries;
    return std::string(reinterpret_cast<const char*>(out.data()), out.size());
  };
  const ebs_ObjectPtr object = ebs_objectFrom(older(1024));
  const epi_CommonDCR& read = dynamic_cast<const epi_CommonDCR&>(*object);
  EXPECT_TRUE(read.approved());
  EXPECT_THAT(read.entries().ids(), ElementsAre(epi_MAIN_SPATIAL_GRAPH, epi_TOOLKIT_GRAPH, epi_TOOLKIT_BOUNDING_BOX));
  EXPECT_EQ(read.boundingBox(), face().boundingBox());
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(older(258)); }),
              HasSubstr("cannot convert old dcr id value '258' 'epi_OLD_BEGIN_REGULAR_IO_DATA'"));
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(older(259)); }), HasSubstr("unhandled type value '259'"));
}

TEST(CommonDCR, TakesImages) {
  epi_initLib();
  epi_CommonDCR carrier;
  const eim_RGBByteImage picture = eim_testPicture(61, 47);
  picture >> carrier;
  EXPECT_TRUE(carrier.approved());
  const auto& luminance = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  ASSERT_EQ(luminance.size(), picture.size());
  for (int32 i = 0; i < picture.size(); ++i) {
    const ebs_RGBByte rgb = picture[i];
    ASSERT_NEAR(luminance[i], 0.299 * rgb.rE + 0.587 * rgb.gE + 0.114 * rgb.bE, 1);
  }
  EXPECT_EQ(*epi_mainImage(carrier.entries(), true), eim_SegmLCByteImage(picture));

  const auto gray = ert_make<eim_ByteImage>(5, 4);
  eim_ImagePtr(gray) >> carrier;
  EXPECT_EQ(&carrier.image(epi_MAIN_BYTE_IMAGE), gray.ptr());
  EXPECT_FALSE(carrier.contains(epi_MAIN_UV_IMAGE));
  *gray >> carrier;
  EXPECT_NE(&carrier.image(epi_MAIN_BYTE_IMAGE), gray.ptr());

  const auto floats = ert_make<eim_FloatImage>(5, 4);
  EXPECT_THAT(ert_messageOf([&] { eim_ImagePtr(floats) >> carrier; }), HasSubstr("cannot assign 'eim_FloatImage'"));
  EXPECT_THAT(ert_messageOf([&] { *floats >> carrier; }), HasSubstr("unhandled image type 'eim_FloatImage'"));
}

TEST(Enums, HaveNamesAndShortNames) {
  for (const auto& [id, name] : {std::pair(0xB001u, "epi_MAIN_BYTE_IMAGE"),
                                 {0xB017u, "epi_TRACK_ID"},
                                 {0xB01Fu, "epi_SURFACE_GRAPH"},
                                 {0xB200u, "epi_TEMPORARY_TYPES"},
                                 {0xB217u, "epi_TEMP_ALT"},
                                 {0xB220u, "epi_TOOLKIT_BOUNDING_BOX"},
                                 {0xB224u, "epi_DISP_COR_DATA"}}) {
    EXPECT_STREQ(epi_name(epi_DCRID(id)), name);
    EXPECT_EQ(epi_dcrId(name), id);
  }
  EXPECT_EQ(epi_dcrId("MainImage"), epi_MAIN_BYTE_IMAGE);
  EXPECT_EQ(epi_dcrId("epi_FACE_POSE_INFO"), epi_POSE_INFO);
  EXPECT_THROW(epi_dcrId("mainimage"), ert_Error);
  EXPECT_EQ(ert_messageOf([] { epi_name(epi_DCRID(0xB225)); }),
            "ert_Error const char* epi_name( epi_DCRID dcrIdA ): unhandled type value '45605'");
  EXPECT_EQ(epi_dcrId(epi_OldDCRID(6670)), epi_MAIN_CUE);
  EXPECT_EQ(epi_dcrId(epi_OldDCRID(6696)), epi_TEMP_ALT);
  EXPECT_EQ(epi_name(epi_OldDCRID(6686)), "epi_OLD_MAIN_JET_ARR");

  esm_InMemStream in("Fallback ", 9, esm_IO_TEXT);
  epi_ActionType action = epi_WAIVE;
  in >> action;
  EXPECT_STREQ(epi_name(action), "epi_FALLBACK");
}

}  // namespace
