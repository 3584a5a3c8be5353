#pragma once

#include "tracking/epi/Module.h"

// Converters are modules that derive entries of the carrier from others: models put them ahead of detectors and behind
// them. Most also process carriers that are not approved. They put new objects into the carrier, in place of changing
// those that are there: several results of one image may refer to these, and input and output may be the same entry.

// The greatest width or height that models may ask of an image.
constexpr int32 epi_MAX_IMAGE_SIDE = 16384;
// Refuses a stream that asks for more, for more than 2048 x 2048 pixels, or for more than four such images: modules
// that follow may copy each to every entry of the carrier.
void epi_checkImageSize(ebs_Fields& fieldsA, int32 widthA, int32 heightA, int32 imagesA = 1);

// Throws "WHAT 'ID' not found in data carrier" unless the entry is there.
void epi_require(const epi_CommonDCR& carrierA, epi_DCRID idA, const char* whatA);

// The image info with the box and the outline of the landmarks.
eim_ImageInfoPtr epi_framedInfo(const eim_ImageInfo& infoA, const egp_SpatialGraph& graphA);
