#pragma once

#include "util/buffer.h"

// Counts behind the colour and light statistics of a photo. The images are planar, 8 bits, YCbCr unless said otherwise;
// a histogram is an int32 image with its 256 bins in a row. All return 0 or the status of a reported error.

// One histogram for each channel, in three rows, of the first `width` columns and `height` rows.
int image_histogram(buffer_t* input, int width, int height, buffer_t* hist);

// The same for an image with one channel of any kind.
int single_channel_image_histogram(buffer_t* input, int width, int height, buffer_t* hist);

// The saturation of each pixel: 0 for grey, 255 at half the largest chroma.
int saturation_from_ycbcr(buffer_t* input, buffer_t* saturation);

// The same with 0 for all but the dark pixels, those of luma 60 and below.
int shadows_saturation_from_ycbcr(buffer_t* input, buffer_t* saturation);

// The pixels of skin colour in a box: a histogram of their luma, and in the second row one of their saturation. The box
// may reach outside the image; of one that lies outside, the nearest column or row counts.
int skin_tone_histogram(buffer_t* input, int min_x, int min_y, int width, int height, buffer_t* hist);
