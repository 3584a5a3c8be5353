#pragma once

#include "images/eim/FloatImage.h"
#include "images/eim/ImagePtr.h"

// What the extraction of boundaries works with. Only the error is stored.
class eim_BoundaryExtractor : public ebs_Object {
  ebs_CLASS(eim_BoundaryExtractor, ":");

  eim_BoundaryExtractor();

  void fields(ebs_Fields& fieldsA) override;

  float maxArcErrorE = 2;  // how far an arc may leave the boundary
  eim_ImagePtr imagePtrE;
  ets_IntRect regionE;
  eim_FloatImage kernelE;  // 3 x 3: finds edges
  eim_FloatImage workImageE;
};
