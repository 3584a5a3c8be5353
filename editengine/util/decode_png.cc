#include "util/decode_png.h"

#include <png.h>
#include <string.h>

#include "base/log_message.h"

namespace lumora_editing_mobile {
namespace {

constexpr uint32_t kMaxSide = 8192;

class PngDecoder {
 public:
  explicit PngDecoder(const std::string& png_bytes) : bytes_(png_bytes) {
    png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    CHECK(png_ != nullptr);
    info_ = png_create_info_struct(png_);
    CHECK(info_ != nullptr);
    png_set_read_fn(png_, this, ReadPngFromString);
  }
  ~PngDecoder() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngDecoder(const PngDecoder&) = delete;
  PngDecoder& operator=(const PngDecoder&) = delete;

  // libpng leaves these two by a jump when it finds an error, so nothing in them may need a destructor.

  bool ReadHeader(uint32_t* width, uint32_t* height) {
    if (setjmp(png_jmpbuf(png_))) return false;
    png_read_info(png_, info_);
    *width = png_get_image_width(png_, info_);
    *height = png_get_image_height(png_, info_);
    return true;
  }

  // Into rows of four bytes for each pixel.
  bool ReadPixels(uint8_t* rgba) {
    if (setjmp(png_jmpbuf(png_))) return false;
    png_set_expand(png_);
    png_set_strip_16(png_);
    png_set_gray_to_rgb(png_);
    png_set_add_alpha(png_, 255, PNG_FILLER_AFTER);
    const int passes = png_set_interlace_handling(png_);
    png_read_update_info(png_, info_);
    const size_t row_bytes = png_get_rowbytes(png_, info_);
    const uint32_t height = png_get_image_height(png_, info_);
    for (int pass = 0; pass < passes; ++pass) {
      for (uint32_t y = 0; y < height; ++y) png_read_row(png_, rgba + y * row_bytes, nullptr);
    }
    png_read_end(png_, nullptr);
    return true;
  }

 private:
  static void ReadPngFromString(png_structp png, png_bytep out, size_t length) {
    auto* decoder = static_cast<PngDecoder*>(png_get_io_ptr(png));
    if (length > decoder->bytes_.size() - decoder->position_) png_error(png, "the file ends too early");
    memcpy(out, decoder->bytes_.data() + decoder->position_, length);
    decoder->position_ += length;
  }

  const std::string& bytes_;
  size_t position_ = 0;
  png_structp png_;
  png_infop info_;
};

}  // namespace

void DecodePng(const std::string& png_bytes, int* width, int* height, std::vector<uint8_t>* rgba) {
  *width = *height = 0;
  rgba->clear();
  PngDecoder decoder(png_bytes);
  uint32_t columns = 0, rows = 0;
  bool decoded = decoder.ReadHeader(&columns, &rows);
  if (columns > kMaxSide || rows > kMaxSide) {
    LOG(ERROR) << "DecodePng: PNG dimension larger than 8192.";
    return;
  }
  if (decoded) {
    rgba->resize(size_t{4} * columns * rows);
    decoded = decoder.ReadPixels(rgba->data());
  }
  if (!decoded) {
    LOG(INFO) << "png error";
    rgba->clear();
    return;
  }
  *width = columns;
  *height = rows;
}

}  // namespace lumora_editing_mobile
