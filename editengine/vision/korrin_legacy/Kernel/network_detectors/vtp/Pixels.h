#pragma once

#include "images/eim/Image.h"
#include "images/eim/Pixels.h"

// What lies between the pixels of a byte or colour image, by bilinear interpolation: pixel (i, j) covers the square
// from (i, j) to (i + 1, j + 1), and beyond the image its sides go on. Other images are refused; one without two rows
// and columns is black.
ets_Float3DVec vtp_rgbVec(const eim_Image& imageA, const ets_Float2DVec& posA);
// Of colours 0.33333 times the sum of the channels.
float vtp_floatPixel(const eim_Image& imageA, const ets_Float2DVec& posA);

inline uint8 vtp_rgbToGray(const ebs_RGBByte& colorA) { return eim_luminance(colorA); }
