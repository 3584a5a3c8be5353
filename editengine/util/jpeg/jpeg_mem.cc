#include "util/jpeg/jpeg_mem.h"

#include <setjmp.h>
#include <stdio.h>

#include <algorithm>
#include <exception>

#include "base/log_message.h"
#include "jerror.h"
#include "jpeglib.h"

namespace {

constexpr int64_t kMaxWorkBuffer = 1 << 20;

// Ahead of an XMP packet in its segment.
constexpr char kXmpSignature[] = "http://ns.adobe.com/xap/1.0/";

// Where the library writes: into a buffer of its own, which is appended to a string whenever it is full.
class StringDestination : public jpeg_destination_mgr {
 public:
  StringDestination(std::string* target, size_t buffer_size) : target_(target), buffer_size_(buffer_size) {
    init_destination = [](j_compress_ptr cinfo) {
      void* buffer =
          cinfo->mem->alloc_large(reinterpret_cast<j_common_ptr>(cinfo), JPOOL_IMAGE, From(cinfo)->buffer_size_);
      From(cinfo)->buffer_ = static_cast<JOCTET*>(buffer);
      From(cinfo)->StartBuffer();
    };
    empty_output_buffer = [](j_compress_ptr cinfo) -> boolean {
      From(cinfo)->free_in_buffer = 0;  // the library leaves an older value there
      Flush(cinfo);
      return TRUE;
    };
    term_destination = Flush;
  }

 private:
  static StringDestination* From(j_compress_ptr cinfo) { return static_cast<StringDestination*>(cinfo->dest); }

  static void Flush(j_compress_ptr cinfo) {
    if (!From(cinfo)->AppendBuffer()) ERREXIT1(cinfo, JERR_OUT_OF_MEMORY, 0);
    From(cinfo)->StartBuffer();
  }

  void StartBuffer() {
    next_output_byte = buffer_;
    free_in_buffer = buffer_size_;
  }

  // No exception may pass through the library.
  bool AppendBuffer() {
    try {
      target_->append(reinterpret_cast<const char*>(buffer_), buffer_size_ - free_in_buffer);
      return true;
    } catch (const std::exception&) {
      return false;
    }
  }

  std::string* const target_;
  const size_t buffer_size_;
  JOCTET* buffer_ = nullptr;
};

void JpegErrorExit(j_common_ptr cinfo) {
  cinfo->err->output_message(cinfo);
  jpeg_destroy(cinfo);
  longjmp(*static_cast<jmp_buf*>(cinfo->client_data), 1);
}

void SetFormat(int format, jpeg_compress_struct* cinfo) {
  cinfo->input_components = format & 0xFF;
  switch (format) {
    case kJpegGray:
      cinfo->in_color_space = JCS_GRAYSCALE;
      break;
    case kJpegRgb:
      cinfo->in_color_space = JCS_RGB;
      break;
    case kJpegRgba:
      cinfo->in_color_space = JCS_EXT_RGBX;
      break;
    case kJpegAbgr:
      cinfo->in_color_space = JCS_EXT_XBGR;
      break;
    default:
      LOG(FATAL) << " Invalid components value " << cinfo->input_components << "\n";
  }
}

void WriteXmp(std::string_view packet, j_compress_ptr cinfo) {
  jpeg_write_m_header(cinfo, JPEG_APP0 + 1, sizeof(kXmpSignature) + packet.size());
  for (const char c : kXmpSignature) jpeg_write_m_byte(cinfo, c);  // with its final NUL
  for (const char c : packet) jpeg_write_m_byte(cinfo, c);
}

// The library leaves this function by a jump when it finds an error, so nothing in it may need a destructor.
bool Compress(const JpegCompressParams& params, std::string* output) {
  const int64_t row = std::min(params.stride, kMaxWorkBuffer);
  StringDestination destination(output, std::clamp<int64_t>(row * params.height, 1, kMaxWorkBuffer));
  jpeg_compress_struct cinfo;
  jpeg_error_mgr errors;
  jmp_buf on_error;
  cinfo.err = jpeg_std_error(&errors);
  errors.error_exit = JpegErrorExit;
  cinfo.client_data = &on_error;
  if (setjmp(on_error)) return false;

  jpeg_create_compress(&cinfo);
  cinfo.dest = &destination;
  cinfo.image_width = params.width;
  cinfo.image_height = params.height;
  SetFormat(params.format, &cinfo);
  jpeg_set_defaults(&cinfo);
  cinfo.optimize_coding = params.optimize_coding;
  cinfo.density_unit = params.density_unit;
  cinfo.X_density = params.x_density;
  cinfo.Y_density = params.y_density;
  jpeg_set_quality(&cinfo, params.quality, TRUE);
  if (params.progressive) jpeg_simple_progression(&cinfo);
  if (!params.chroma_downsampling) {
    for (int i = 0; i < cinfo.num_components; ++i) {
      cinfo.comp_info[i].h_samp_factor = cinfo.comp_info[i].v_samp_factor = 1;
    }
  }

  jpeg_start_compress(&cinfo, TRUE);
  if (!params.xmp.empty()) WriteXmp(params.xmp, &cinfo);
  while (cinfo.next_scanline < cinfo.image_height) {
    JSAMPROW row_pointer[] = {const_cast<JSAMPROW>(params.srcdata + params.stride * cinfo.next_scanline)};
    CHECK(jpeg_write_scanlines(&cinfo, row_pointer, 1) == 1);
  }
  jpeg_finish_compress(&cinfo);
  jpeg_destroy_compress(&cinfo);
  return true;
}

}  // namespace

bool CompressJpeg(const JpegCompressParams* params, std::string* output) {
  const int64_t row = int64_t{params->width} * (params->format & 0xFF);
  CHECK(params->stride >= row) << "Incompatible input stride " << params->stride << " vs " << row;
  CHECK(params->srcdata != nullptr);
  CHECK(output != nullptr);

  output->clear();
  if (Compress(*params, output)) return true;
  output->clear();
  return false;
}

std::string CompressJpegToString(const uint8_t* srcdata, int width, int height, int format, int quality,
                                 bool progressive, std::string_view xmp) {
  JpegCompressParams params;
  params.srcdata = srcdata;
  params.width = width;
  params.height = height;
  params.stride = int64_t{width} * (format & 0xFF);
  params.format = format;
  params.quality = quality;
  params.progressive = progressive;
  params.xmp = xmp;
  std::string file;
  CompressJpeg(&params, &file);
  return file;
}
