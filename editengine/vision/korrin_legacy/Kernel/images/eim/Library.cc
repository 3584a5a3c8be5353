#include "images/eim/Library.h"

#include "images/egr/Library.h"
#include "images/eim/BackgrSuppr.h"
#include "images/eim/BoundaryExtractor.h"
#include "images/eim/ComplexImage.h"
#include "images/eim/HistEqualization.h"
#include "images/eim/ImageInfo.h"
#include "images/eim/PyramidalImage.h"
#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"
#include "images/eim/Sep2DConvolution.h"
#include "images/eim/ShortImage.h"
#include "images/eim/StereoImage.h"

ebs_Object* eim_create(uint32 classIdA) {
  return ebs_createOneOf<eim_AbsPhaseImage, eim_ByteImage, eim_Camera, eim_ComplexImage, eim_FloatImage,
                         eim_HistEqualization, eim_ImageInfo, eim_IntImage, eim_PyramidalImage, eim_RGBByteImage,
                         eim_SegmLCByteImage, eim_ShortImage, eim_StereoImage, eim_ToneDownBckSpp, eim_UVByteImage,
                         eim_BoundaryExtractor, eim_Sep2DConvolution>("eim", classIdA);
}

void eim_initLib() { static const ebs_Library library("eim", eim_create, {egr_initLib}); }
