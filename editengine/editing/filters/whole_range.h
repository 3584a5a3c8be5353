#pragma once

#include "util/pipeline.h"

// What a pipeline reads that needs all of an image: as many coordinates from 0 on as the image has, or more when it has
// fewer than `at_least`. An image that is too small or begins elsewhere doesn't hold them and is refused.
inline Range WholeRange(const buffer_t& image, int dimension, int at_least = 1) {
  return {0, std::max(image.extent[dimension], at_least) - 1};
}
