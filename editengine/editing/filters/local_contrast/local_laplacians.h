#pragma once

#include "util/buffer.h"

// The local Laplacian filter: changes the detail of a grey image and leaves its edges without halos. Detail is what
// differs by less than `sigma` (of 1) from a pixel's surroundings: it follows a power curve with the exponent `alpha`.
// Larger differences are scaled by `beta`. With both 1 the image stays as it is.
//
// The filter makes `num_precomputed_pyramids` (2 to 130) versions of the image, each remapped around another intensity,
// and takes the detail of each pixel from the two whose intensities are nearest.
//
// Both images have 8 bits and stride 1 in x. `width` and `height` are those of the whole image; pixels beyond it repeat
// its edge. The result may be a part of it, and the input need only hold what that depends on. Returns 0 or the status
// of a reported error.
using LocalLaplacians = int (*)(buffer_t* input, int width, int height, int num_precomputed_pyramids, float sigma,
                                float alpha, float beta, buffer_t* result);

// The variant with `num_pyramid_levels` (1 to 10) levels, the full size being one of them. The detail of the levels
// below `remapping_level`, the finest ones, stays as it is; that one is at least 5 less than the number of levels, or
// 0. Null when there is no such variant.
LocalLaplacians FindLocalLaplacians(int remapping_level, int num_pyramid_levels);
