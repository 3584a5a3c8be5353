#pragma once

#include "foundation/ebs/Time.h"
#include "images/eim/Camera.h"
#include "mathematics/ets/Rects.h"

// What is known about an image that was taken.
class eim_ImageInfo : public ebs_Object {
  ebs_CLASS(eim_ImageInfo, ":");

  void fields(ebs_Fields& fieldsA) override;
  // The code by which data carriers know image infos.
  int32 dataKind() const { return 106; }

  ebs_Time acquisitionTimeE;
  ebs_String imageTagE;  // one line
  int32 idE = 0;
  int32 sequenceNumberE = 0;
  int32 sequenceCounterE = 0;
  int32 imageNumberE = 0;
  ets_FloatRect boundingBoxE;
  ets_Float2DVecArr boundingPolygonE;
  eim_Camera cameraE;
  ets_Float3DMat principalMatE;
  double confidenceE = 0;
  bool backgroundSuppressionE = false;
  bool histogramEqualizationE = false;

 protected:
  // Whether all fields are equal, floating-point numbers almost so.
  bool equals(const ebs_Object& objectA) const override;
};

using eim_ImageInfoPtr = ert_TmplPtr<eim_ImageInfo>;
