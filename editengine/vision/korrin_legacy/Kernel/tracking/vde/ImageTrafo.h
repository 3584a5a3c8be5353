#pragma once

#include "images/eim/Image.h"
#include "mathematics/egp/SpatialGraph.h"

// Makes a new image from an image and the landmarks in it, and moves the landmarks along.
class vde_ImageTrafo : public ebs_Object {
  ebs_ABSTRACT_CLASS(vde_ImageTrafo);

  vde_ImageTrafo() = default;
  vde_ImageTrafo(const vde_ImageTrafo&) = default;

  // Whether images of the first class can become images of the second.
  virtual bool supports(const ebs_ClassId&, const ebs_ClassId&) const { return false; }

  virtual void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA) const;
  virtual void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
                       egp_SpatialGraph& outGraphA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Cuts a region out of byte or RGB images and shrinks it by a whole factor: each pixel is the mean of a square.
class vde_DownscaleImageTrafo : public vde_ImageTrafo {
  ebs_CLASS(vde_DownscaleImageTrafo);

  vde_DownscaleImageTrafo() = default;
  vde_DownscaleImageTrafo(const ets_IntRect& regionA, int32 factorA) : regionE(regionA), factorE(factorA) {}

  void fields(ebs_Fields& fieldsA) override;
  bool supports(const ebs_ClassId& inClassA, const ebs_ClassId& outClassA) const override;
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA) const override;
  // What is left over at the right and lower sides is dropped.
  void process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
               egp_SpatialGraph& outGraphA) const override;

  ets_IntRect regionE;  // empty for the whole image
  int32 factorE = 1;
};
