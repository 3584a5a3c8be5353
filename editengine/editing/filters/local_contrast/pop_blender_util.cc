#include "editing/filters/local_contrast/pop_blender_util.h"

#include "base/log_message.h"
#include "editing/filters/local_contrast/pop_details.h"
#include "editing/filters/local_contrast/pop_face_protection_mask.h"

namespace {

// Gives the output a pixel of four bytes for each of the image; leaves it alone when it has them.
bool InitOutput(const buffer_t& input, PixelBytes* output) {
  if (output->InitFromDimensions(input.extent[0], input.extent[1], 4, 1, 32)) return true;
  LOG(ERROR) << "Failed to initialize output PixelBytes.";
  return false;
}

}  // namespace

bool GetBufferRGBChannels(const buffer_t& buffer, buffer_t* view) {
  if (buffer.extent[2] < 3) {
    LOG(ERROR) << "Less than 3 channels in GetBufferRGBChannels.";
    return false;
  }
  *view = buffer;
  view->extent[2] = 3;
  return true;
}

bool GetBufferAlphaChannel(const buffer_t& buffer, buffer_t* view) {
  if (buffer.extent[2] != 4) {
    LOG(ERROR) << "Number of channels != 4 in GetBufferAlphaChannel.";
    return false;
  }
  *view = buffer;
  view->extent[2] = 1;
  view->host += ptrdiff_t{3} * buffer.stride[2] * buffer.elem_size;
  return true;
}

bool ComputePopOnly(const buffer_t& input, bool use_structure_mask, int remapping_offset_from_top, float strength,
                    PixelBytes* output) {
  if (!InitOutput(input, output)) return false;
  buffer_t image = input, pop;
  if (!GetBufferRGBChannels(*output->buffer(), &pop)) {
    LOG(ERROR) << "Failed to get pop buffer.";
    return false;
  }
  if (pop_details(&image, use_structure_mask, remapping_offset_from_top, strength, &pop) != 0) {
    LOG(ERROR) << "Failed to compute pop image.";
    return false;
  }
  return true;
}

bool ComputeFaceProtectionMaskOnly(const buffer_t& input, const buffer_t& face_bounding_boxes, PixelBytes* output) {
  if (!InitOutput(input, output)) return false;
  buffer_t mask;
  if (!GetBufferAlphaChannel(*output->buffer(), &mask)) {
    LOG(ERROR) << "Failed to get face mask buffer.";
    return false;
  }
  if (!face_bounding_boxes.host || face_bounding_boxes.extent[0] != 4 || face_bounding_boxes.elem_size != 4) {
    return FillBufferWithValue(mask, 255, 0);
  }
  buffer_t boxes = face_bounding_boxes;
  if (pop_face_protection_mask(input.extent[0], input.extent[1], &boxes, boxes.extent[1], &mask) != 0) {
    LOG(ERROR) << "Failed to compute face protection mask.";
    return false;
  }
  return true;
}

bool ComputePopAndFaceProtectionMask(const buffer_t& input, bool use_structure_mask, int remapping_offset_from_top,
                                     float strength, const buffer_t& face_bounding_boxes, PixelBytes* output) {
  if (!ComputePopOnly(input, use_structure_mask, remapping_offset_from_top, strength, output)) {
    LOG(ERROR) << "ComputePopOnly failed";
    return false;
  }
  return ComputeFaceProtectionMaskOnly(input, face_bounding_boxes, output);
}
