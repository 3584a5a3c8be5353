#pragma once

#include "util/buffer.h"

// Computes the colour table (see apply_3d_lookup.h) of a colour and light correction. `correct` receives it, in whole
// or in part. The correction is that of color_correction.h, with the tone curve in four rows of 256 floats, one for
// each luma level. Colours that leave the range of RGB are pulled toward their luma (gamut mapping). Returns 0 or the
// status of a reported error.
int color_correction_3dlut_generator(float initial_lift, float initial_gain, float saturation, buffer_t* lut_final_lift,
                                     buffer_t* lut_final_gain, buffer_t* lut_shadows_level,
                                     buffer_t* lut_highlights_level, buffer_t* correct);
