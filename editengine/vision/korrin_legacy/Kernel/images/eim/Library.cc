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
  ebs_Factory factory("eim", classIdA);
  factory.make<eim_AbsPhaseImage>();
  factory.make<eim_BoundaryExtractor>();
  factory.make<eim_ByteImage>();
  factory.make<eim_Camera>();
  factory.make<eim_ComplexImage>();
  factory.make<eim_FloatImage>();
  factory.make<eim_HistEqualization>();
  factory.make<eim_ImageInfo>();
  factory.make<eim_IntImage>();
  factory.make<eim_PyramidalImage>();
  factory.make<eim_RGBByteImage>();
  factory.make<eim_SegmLCByteImage>();
  factory.make<eim_Sep2DConvolution>();
  factory.make<eim_ShortImage>();
  factory.make<eim_StereoImage>();
  factory.make<eim_ToneDownBckSpp>();
  factory.make<eim_UVByteImage>();
  return factory.object();
}

void eim_initLib() { static const ebs_Library library("eim", eim_create, {egr_initLib}); }
