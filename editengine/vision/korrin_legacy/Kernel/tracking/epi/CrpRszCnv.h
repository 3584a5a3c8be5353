#pragma once

#include "tracking/epi/Converters.h"

// Cuts the face, or another region, out of the image and scales it to a fixed size, so that the modules that follow see
// faces of one size. Image info, landmarks and points of interest move along, and epi_MAIN_ROI tells where the patch
// was cut out (an ets_FloatRectObj). What of it lies outside the image is toned down.
//
// The region comes from the source that imageSectionTypeE names; with epi_FALLBACK, when there is none, from the next:
// the landmarks, the points of interest, the box of the image info, the whole image.
class epi_CrpRszCnv : public epi_Module {
  ebs_CLASS(epi_CrpRszCnv);

  epi_CrpRszCnv() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;

  epi_ActionType actionTypeE = epi_FALLBACK;
  epi_ImageSectionType imageSectionTypeE = epi_BOUNDING_BOX;
  ebs_BitField groupIdMaskE = egp_ALL_NODES;  // the landmarks whose box counts
  ets_FloatRect subBoundingBoxE{0, 0, 1, 1};  // the part of the region that is the object, in units of the region
  int32 widthE = 128;                         // of the patch
  int32 heightE = 128;
  float objectSizeRatioE = 0.7;  // the size of the object to that of the patch
  epi_DCRID inImageIdE = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID inGraphIdE = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID inPoiClusterIdE = epi_UNUSED;
  epi_DCRID outImageIdE = epi_MAIN_BYTE_IMAGE;
  epi_DCRID outImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID outGraphIdE = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outPoiClusterIdE = epi_UNUSED;
  bool lockAspectRatioE = true;
  // When positive, the size of the region as parts of the image; its source then only gives the centre.
  float srcWidthE = 0;
  float srcHeightE = 0;
  bool cropOnlyE = false;  // without scaling

 protected:
  void inProcess() const override;

 private:
  struct Region {
    ets_FloatRect rect;
    float scale;  // how much larger the patch is
  };

  Region region(const ets_IntRect& imageRectA, const eim_ImageInfo& infoA) const;
  // Goes on to the next source, or throws the reason.
  void fallBack(const ebs_String& reasonA) const;
  ets_IntRect crop(const Region& regionA) const;
  void toneDownOutside(const ets_IntRect& imageRectA, const ets_IntRect& cropA, eim_Image& patchA) const;
};
