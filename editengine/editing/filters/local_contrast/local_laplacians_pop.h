#pragma once

#include "util/buffer.h"

// Filters the luminance of an image with the local Laplacian variant for its size: see local_laplacians.h. The
// remapping reaches from the coarsest pyramid level `remapping_offset_from_top` levels down, which must be 4 to 9:
// anything else ends the process.
int extern_local_laplacians(buffer_t* input, int width, int height, int num_precomputed_pyramids, float sigma,
                            float alpha, float beta, int remapping_offset_from_top, buffer_t* result);
