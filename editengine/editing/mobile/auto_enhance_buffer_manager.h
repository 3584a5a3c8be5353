#pragma once

#include <memory>

#include "util/pixel_bytes.h"

namespace lumora_editing_mobile {

// The two images between which the stages of an enhancement alternate. All are planar with 8 bits and three channels.
// For one run, on one thread. What fails is logged.
class AutoEnhanceBufferManager {
 public:
  // Takes the photo, which then counts as the latest result. A photo of another kind stays with the caller.
  bool Initialize(std::unique_ptr<PixelBytes>* image);

  // Makes the latest result the input of the next stage, and room for an output of this size, or of the same. The new
  // output is not initialised.
  bool Swap(int width, int height);
  bool Swap() { return Swap(output_->width(), output_->height()); }

  PixelBytes* input() const { return input_.get(); }
  // The latest result.
  PixelBytes* output() const { return output_.get(); }

  // Hands over the latest result and frees the other image.
  std::unique_ptr<PixelBytes> ReleaseOutput();

  // Gives the photo back. Null once a stage may have written over it: from the second Swap on.
  std::unique_ptr<PixelBytes> ReleasePhoto();

 private:
  std::unique_ptr<PixelBytes> input_;
  std::unique_ptr<PixelBytes> output_;
  int swaps_ = 0;
};

}  // namespace lumora_editing_mobile
