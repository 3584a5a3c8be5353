#include "editing/collage/collage_client_for_android.h"

namespace lumora_editing_collage {

OutputImage* CollageClientForAndroid::CreateOutputImage(int width, int height) {
  canvas_ = std::make_unique<OutputImageForAndroid>();
  width_ = width;
  height_ = height;
  return canvas_->Init(width, height) ? canvas_.get() : nullptr;
}

const uint8_t* CollageClientForAndroid::GetOutputPixels(const OutputImage* image) const {
  return static_cast<const OutputImageForAndroid*>(image)->pixels();
}

void CollageClientForAndroid::DrawTile(int index, Rectangle<float> src, Rectangle<float> dst, OutputImage* image) {
  static_cast<OutputImageForAndroid*>(image)->DrawTile(photo_list_[index].image, src, dst);
}

}  // namespace lumora_editing_collage
