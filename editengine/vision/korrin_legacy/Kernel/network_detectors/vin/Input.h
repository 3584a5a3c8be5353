#pragma once

#include "images/eim/ByteImage.h"
#include "network_detectors/vin/Image.h"

// How networks see pictures: gray pixels from 0 to 255 become numbers from -1 to 1. The functions make the input of a
// float or an 8-bit network.

// Takes the first pixels of a block.
void vin_importPixels(const vin_Block<const uint8>& pixelsA, const vin_ImageSize& sizeA, vin_Image& inputA);
void vin_importPixels(const vin_Block<const uint8>& pixelsA, const vin_ImageSize& sizeA, vin_Int8Image& inputA);

// Takes the picture under a transform from its points to those of the input. See eim_filterWarp.
template <class Image>
void vin_warpPicture(const eim_ByteImage& pictureA, const ets_Float2DAlt& altA, const vin_ImageSize& sizeA,
                     Image& inputA);

// Takes the part of the picture that begins at the corner. The corner is rounded to a pixel, unless the part leaves the
// picture: there the nearest pixels repeat. An empty picture is grey.
template <class Image>
void vin_cutPicture(const eim_ByteImage& pictureA, const ets_Double2DVec& cornerA, const vin_ImageSize& sizeA,
                    Image& inputA);
