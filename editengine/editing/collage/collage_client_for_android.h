#pragma once

#include <memory>

#include "editing/collage/output_image_for_android.h"

namespace lumora_editing_collage {

// One collage for the Android application.
class CollageClientForAndroid : public CollageClient {
 public:
  // The photos must outlive the client.
  CollageClientForAndroid(const PhotoList& photo_list, int width, int height)
      : photo_list_(photo_list), width_(width), height_(height) {}

  int GetOutputWidth() const override { return width_; }
  int GetOutputHeight() const override { return height_; }
  OutputImage* CreateOutputImage(int width, int height) override;
  const uint8_t* GetOutputPixels(const OutputImage* image) const override;
  void DrawTile(int index, Rectangle<float> src, Rectangle<float> dst, OutputImage* image) override;
  void SetError(const std::string& message) override { error_ = message; }

  // Empty while all is well.
  const std::string& error() const { return error_; }

 private:
  const PhotoList& photo_list_;
  int width_;
  int height_;
  std::unique_ptr<OutputImageForAndroid> canvas_;
  std::string error_;
};

}  // namespace lumora_editing_collage
