#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "images/eim/ByteImage.h"
#include "tracking/vde/ImageTrafo.h"
#include "tracking/vde/RefDistance.h"

// Face alignment: cuts a face out of an image so that every face looks alike, upright, of one size, in the middle of a
// patch of fixed size, with its landmarks where a reference graph has them. Whatever works on the patch need not care
// how the face lay in the image.
//
// Byte images become byte images, and chrominance images chrominance images; others are refused.
class vlf_PatchImageTrafo : public vde_ImageTrafo {
  ebs_CLASS(vlf_PatchImageTrafo);

  vlf_PatchImageTrafo() = default;
  vlf_PatchImageTrafo(const ebs_ObjectRef& refGraphA, bool fullWarpA, int32 widthA, int32 heightA,
                      const vde_RefDistance& refDistanceA, const ets_Float2DVec& offsetA)
      : refGraphE(refGraphA),
        fullWarpE(fullWarpA),
        widthE(widthA),
        heightE(heightA),
        refDistanceE(refDistanceA),
        offsetE(offsetA) {}

  void fields(ebs_Fields& fieldsA) override;

  bool supports(const ebs_ClassId& inClassA, const ebs_ClassId& outClassA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
               egp_SpatialGraph& outGraphA) const override;

  // Makes the landmarks those of the mirrored face: those of the left side change their ids with those of the right,
  // and the pan its sign. Throws without a map of the ids.
  void flipGraph(egp_SpatialGraph& graphA) const;

  ebs_ObjectRef refGraphE;           // an egp_SpatialGraph
  ets_Float3DVec poseVecE;           // tilt, pan and roll in degrees by which it is turned before use
  ebs_ObjectRef nodeIdMapE;          // an ebs_IntArr of ids that change places in a mirrored face: id, partner, ...
  bool enforcePositivePanE = false;  // mirrors faces that look to the other side
  bool depthFitE = true;             // keeps tilt and pan of the face; without it the landmarks are taken as flat
  bool fullWarpE = false;            // brings every landmark exactly into its place
  int32 widthE = -1;                 // of the patch; -1 for the output image's present size
  int32 heightE = -1;
  vde_RefDistance refDistanceE;
  ets_Float2DVec offsetE;  // of the landmarks' centre from the patch's
  bool histEqualizationE = false;

 private:
  // The reference graph around 0, in the size that it has in the patch.
  egp_SpatialGraph layout() const;
  // Turns the layout as the face is turned, but for its roll. Returns how many pixels of the image one of the patch
  // covers.
  double fitPose(const egp_SpatialGraph& graphA, bool isMirroredA, egp_SpatialGraph& layoutA) const;
  void cut(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
           egp_SpatialGraph* outGraphPtrA) const;
};
