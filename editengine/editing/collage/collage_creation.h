#pragma once

#include <stdint.h>

#include <string>

#include "editing/collage/collage_photo.h"
#include "util/geometry.h"

namespace lumora_editing_collage {

// The canvas of a collage.
class OutputImage {
 public:
  virtual ~OutputImage() = default;
  // Makes it an empty canvas of this size.
  virtual bool Init(int width, int height) = 0;
};

// What a platform supplies for one collage.
class CollageClient {
 public:
  virtual ~CollageClient() = default;

  // The size of the collage in pixels.
  virtual int GetOutputWidth() const = 0;
  virtual int GetOutputHeight() const = 0;

  // A canvas that the client owns and keeps as long as it lives; null when it cannot be made.
  virtual OutputImage* CreateOutputImage(int width, int height) = 0;
  // The pixels of a canvas: red, green, blue and alpha, row after row without gaps.
  virtual const uint8_t* GetOutputPixels(const OutputImage* image) const = 0;
  // Scales a part of the photo with this index into a part of the canvas; the sides of both run from 0 to 1. Called on
  // several threads at once, for different photos and tiles that don't touch.
  virtual void DrawTile(int index, Rectangle<float> src, Rectangle<float> dst, OutputImage* image) = 0;

  // Hears why there is no collage.
  virtual void SetError(const std::string& message) = 0;
};

// Makes a collage of two to nine photos whose faces have been found. `output` receives its JPEG file, or nothing after
// an error, which the client then hears. Returns when all is done; draws on threads of its own.
void CreateCollage(const PhotoList& photo_list, CollageClient* client, std::string* output);

}  // namespace lumora_editing_collage
