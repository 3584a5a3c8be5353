#pragma once

#include <array>

#include "util/pipeline.h"

namespace local_contrast {

// The references of the local Laplacian filter: intensities spread evenly from black to white. The filter remaps the
// image around each of them, and takes for each pixel what lies between the two references next to its own intensity.
class Remapping {
 public:
  // An intensity lies between a reference and the next one.
  struct Place {
    uint8_t first;
    uint8_t weight;  // of the second, out of 255
  };

  // Makes the tables for 2 to 130 references; local_laplacians.h explains the rest. Returns 0 or the status of a
  // reported error.
  int Init(int references, float sigma, float alpha, float beta);

  Place Find(uint8_t intensity) const { return places_[intensity]; }

  // What becomes of an intensity around all references, as one pixel with a byte for each. The size is rounded up so
  // that loops over the bytes can be made of whole vectors.
  int pixel_size() const { return pixel_size_; }
  const uint8_t* Remapped(uint8_t intensity) const { return &pixels_[intensity * pixel_size_]; }

  // The same where the references make no difference: the intensity, for each of them.
  const uint8_t* Unchanged(uint8_t intensity) const { return &unchanged_[intensity * pixel_size_]; }

 private:
  std::array<Place, 256> places_;
  int pixel_size_ = 0;
  Scratch<uint8_t> pixels_, unchanged_;
};

}  // namespace local_contrast
