#include "editing/mobile/auto_enhance_buffer_manager.h"

#include <utility>

#include "editing/mobile/fail.h"

namespace lumora_editing_mobile {
namespace {

constexpr int kChannels = 3, kRowAlignment = 32;

bool IsPlanar(const buffer_t& image) { return image.stride[0] == 1 && image.stride[2] >= image.stride[1]; }

}  // namespace

bool AutoEnhanceBufferManager::Initialize(std::unique_ptr<PixelBytes>* image) {
  input_.reset();
  output_.reset();
  if (!*image) return Fail("AutoEnhanceBufferManager: input must be a valid image.");
  if ((*image)->channels() != kChannels) return Fail("AutoEnhanceBufferManager: input must have 3.");
  if (!IsPlanar(*(*image)->buffer())) return Fail("AutoEnhanceBufferManager: input must be planar format.");
  output_ = std::move(*image);
  input_ = std::make_unique<PixelBytes>();
  swaps_ = 0;
  return true;
}

bool AutoEnhanceBufferManager::Swap(int width, int height) {
  if (width < 1 || height < 1) return Fail("AutoEnhanceBufferManager invalid resize");
  std::swap(input_, output_);
  ++swaps_;
  buffer_t* const view = output_->buffer();
  if (output_->channels() == kChannels && view->extent[0] >= width && view->extent[1] >= height) {
    // The memory serves as it is, in part.
    view->extent[0] = width;
    view->extent[1] = height;
    return true;
  }
  if (!output_->InitFromDimensions(width, height, kChannels, 1, kRowAlignment)) {
    return Fail("AutoEnhanceBufferManager error resizing output image");
  }
  return true;
}

std::unique_ptr<PixelBytes> AutoEnhanceBufferManager::ReleaseOutput() {
  input_.reset();
  return std::move(output_);
}

std::unique_ptr<PixelBytes> AutoEnhanceBufferManager::ReleasePhoto() {
  if (swaps_ > 1) return nullptr;
  return std::move(swaps_ == 0 ? output_ : input_);
}

}  // namespace lumora_editing_mobile
