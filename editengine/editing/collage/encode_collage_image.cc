#include "editing/collage/encode_collage_image.h"

#include "editing/collage/xmp_utility.h"
#include "util/jpeg/jpeg_mem.h"

namespace lumora_editing_collage {
namespace {

constexpr char kCreationsNamespace[] = "http://ns.lumora.example/lumora/1.0/creations/";
constexpr int kQuality = 90;

}  // namespace

bool EncodeCollageImage(const uint8_t* pixels, int width, int height, std::string* output) {
  std::string packet;
  if (!SerializeXmpProperties(kCreationsNamespace, "ZCreations", {{"Type", "VemtoraCollage"}}, &packet)) return false;
  std::string file = CompressJpegToString(pixels, width, height, kJpegRgba, kQuality, /*progressive=*/false, packet);
  if (file.empty()) return false;
  *output = std::move(file);
  return true;
}

}  // namespace lumora_editing_collage
