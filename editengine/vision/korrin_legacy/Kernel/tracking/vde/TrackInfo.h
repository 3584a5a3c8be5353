#pragma once

#include "mathematics/egp/SpatialGraph.h"

// Where a tracker sees an object, such as a face, in the present image.
class vde_TrackInfo : public ebs_Object {
  ebs_CLASS(vde_TrackInfo);

  vde_TrackInfo() = default;
  vde_TrackInfo(const egp_SpatialGraph& graphA, int32 idA, float confA) : graphE(graphA), idE(idA), confE(confA) {}

  void fields(ebs_Fields& fieldsA) override;

  egp_SpatialGraph graphE;  // the landmarks
  int32 idE = 0;            // the same in all images
  float confE = 0;          // positive while the object is held
};

class vde_TrackInfoArr : public ebs_TypedArr<vde_TrackInfoArr, vde_TrackInfo> {
  ebs_CLASS(vde_TrackInfoArr);
  using ebs_TypedArr::ebs_TypedArr;

  void fields(ebs_Fields& fieldsA) override;
};
