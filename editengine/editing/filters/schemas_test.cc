#include <gtest/gtest.h>

#include <memory>
#include <sstream>
#include <string>

#include "editing/filters/auto_enhance.pb.h"
#include "editing/filters/auto_enhance_filter_params.pb.h"
#include "editing/filters/edit_list.pb.h"
#include "editing/filters/face_color_profile.pb.h"
#include "editing/filters/face_decoration.pb.h"

namespace {

using google::protobuf::MessageLite;

std::string FromHex(const std::string& text) {
  std::istringstream in(text);
  std::string bytes;
  for (int byte; in >> std::hex >> byte;) bytes += static_cast<char>(byte);
  return bytes;
}

std::string ToHex(const std::string& bytes) {
  std::string text;
  for (const unsigned char byte : bytes) {
    text += "0123456789abcdef"[byte / 16];
    text += "0123456789abcdef"[byte % 16];
    text += ' ';
  }
  return text;
}

struct Case {
  const MessageLite& type;
  std::string read;
  std::string written = "";  // when it differs: what is unknown comes last, and nothing is packed
  bool is_complete = true;   // whether no required field is missing
};

TEST(SchemasTest, StoredBytesPassThrough) {
  using namespace lumora_editing_auto_enhance;
  using namespace lumora_editing_algorithms_face_color;
  using namespace lumora_editing_core;
  using namespace lumora_editing_filters;
  using namespace lumora_vision_service_face;
  const bool kIncomplete = false;
  const Case kCases[] = {
      {EditList(), ""},
      {EditList(), "20 02"},
      // A filter of another editor, with a known tag and an unknown one; field 3; and a rotation of 7 quarters.
      {EditList(), "18 05 20 07 0a 10 da ad a4 4c 03 78 79 7a 1a 06 08 03 08 09 08 01",
       "0a 10 1a 06 08 03 08 01 08 09 da ad a4 4c 03 78 79 7a 18 05 20 07"},
      // A red eye without its fourth value.
      {EditList(), "0a 19 ca be bf bb 01 13 0a 11 0a 0f 0d 00 00 00 00 15 00 00 00 00 1d 00 00 00 00", "", kIncomplete},
      {FilterParams(), "1a 00"},
      {FilterAttributes(), "0a 03 01 07 02", "08 01 08 02 08 07"},
      {LSCTonalStructureFilterInternalParams(), "38 03 40 01", "40 01 38 03"},
      {AutoRectifyFilterInternalParams(), "0a 08 00 00 00 00 00 00 f0 3f", "09 00 00 00 00 00 00 f0 3f"},
      {AutoEnhanceParams(), "a8 01 01"},
      {AutoEnhanceData(), "30 03 58 01", "58 01 30 03"},
      {SkinColorStatistics(), "20 01 55 00 00 80 3f"},
      {lumora_editing_signals::NoiseProfile(), "11 00 00 00 00 00 00 f0 3f"},
      {lumora_editing_signals_teeth_whitening::TeethWhiteningModelData(), "1a 02 01 00", "18 01 18 00"},
      {DependentGaussianModelData(), "12 08 00 00 80 3f 00 00 00 40", "15 00 00 80 3f 15 00 00 00 40"},
      {IndependentGaussianModelData(), "18 00"},
      {XZScalesFaceColorCorrectionParams(), "0d 00 00 80 3f"},
      {FaceColorProfile(), "1a 03 01 03 02", "18 01 18 02 18 03"},
      {lumora_editing_face_decoration::FaceDecorationParams(), "10 05 08 01 08 00", "08 00 10 05 08 01"},
      {image_content::HistogramDistributionScore(), "1a 02 01 02", "18 01 18 02"},
      {image_content::RegionExposureQualityScore(), "4a 00"},
      {lumora::ImageMetadata(), "10 01 18 02"},
      {lumora::ImageMetadata(), "10 01", "", kIncomplete},
      {lumora::ImageMetadata(), "08 09 28 ff ff ff ff ff ff ff ff ff 01 10 01 18 02 20 04 e0 04 02 82 15 00",
       "10 01 18 02 20 04 28 ff ff ff ff ff ff ff ff ff 01 e0 04 01 82 15 00 08 09"},
      {lumora::ImageMetadata(), "10 01 18 02 b2 12 02 07 08", "10 01 18 02 b0 12 07 b0 12 08"},
      {FaceDetectionOptions(), "08 19"},
      {FaceParams::ExtendedLandmark(), "20 98 75 20 00", "20 98 75 20 00"},
      {FaceParams::LandmarkPosition(), "08 01 10 02 18 06"},
      {FaceParams::LandmarkPosition(), "18 07 08 01 10 02", "08 01 10 02 18 07", kIncomplete},
      {FaceParams(), "80 02 01 8d 02 00 00 80 3f", "8d 02 00 00 80 3f 80 02 01"},
      {ExtractFacesReply(), "08 03"},
      {ExtractFacesReply(), "08 04", "", kIncomplete},
      {CompactFaceParams(), "18 01 3d 00 00 00 00"},
      {CompactFaceParams::Landmark(), "10 07 0a 00", "0a 00 10 07"},
  };
  for (const Case& c : kCases) {
    SCOPED_TRACE(c.type.GetTypeName() + ": " + c.read);
    const std::unique_ptr<MessageLite> message(c.type.New());
    ASSERT_TRUE(message->ParsePartialFromString(FromHex(c.read)));
    EXPECT_EQ(message->IsInitialized(), c.is_complete);
    EXPECT_EQ(ToHex(message->SerializePartialAsString()), ToHex(FromHex(c.written.empty() ? c.read : c.written)));
  }
}

}  // namespace
