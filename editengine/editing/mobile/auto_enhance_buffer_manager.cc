#include "editing/mobile/auto_enhance_buffer_manager.h"

#include <utility>

#include "editing/mobile/fail.h"

namespace lumora_editing_mobile {
namespace {

constexpr int kChannels = 3, kRowAlignment = 32;

}  // namespace

bool AutoEnhanceBufferManager::Swap(int width, int height) {
  if (width < 1 || height < 1) return Fail("AutoEnhanceBufferManager invalid resize");
  input_view_ = *result_->buffer();
  std::swap(input_, output_);
  // From the second stage on, nothing reads the photo any more.
  if (!output_ && input_ && photo_) output_ = std::move(*photo_);
  if (!output_) output_ = std::make_unique<PixelBytes>();
  result_ = output_.get();
  buffer_t* const view = output_->buffer();
  if (view->extent[2] == kChannels && view->extent[0] >= width && view->extent[1] >= height) {
    // The memory serves as it is, in part.
    view->extent[0] = width;
    view->extent[1] = height;
    return true;
  }
  return output_->InitFromDimensions(width, height, kChannels, 1, kRowAlignment) ||
         Fail("AutoEnhanceBufferManager error resizing output image");
}

std::unique_ptr<PixelBytes> AutoEnhanceBufferManager::ReleaseResult() {
  if (output_) return std::move(output_);
  if (photo_) return std::move(*photo_);
  auto copy = std::make_unique<PixelBytes>();
  if (!copy->InitFromPixelBytes(*result_, /*copy_contents=*/true)) return nullptr;
  return copy;
}

}  // namespace lumora_editing_mobile
