#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "tracking/epi/Converters.h"

// Both keep the box and the outline in the image info with the landmarks.

// Gives a face other landmarks: those of the output graph, moved as the carrier's landmarks are against the input
// reference graph. So a detector's few become a model's many.
class epi_SpcGrpCnv : public epi_Module {
  ebs_CLASS(epi_SpcGrpCnv);

  epi_SpcGrpCnv() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  epi_DCRID inSpatialGraphIdE = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outSpatialGraphIdE = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outImageInfoIdE = epi_MAIN_IMAGE_INFO;
  // Each an egp_SpatialGraph, of no derived class.
  ebs_ObjectFRef inputReferenceGraphE;
  ebs_ObjectFRef outputGraphE;

 protected:
  void inProcess() const override;
};

// Turns image and landmarks about the centre of the face so that it stands upright. A face whose centre lies outside
// the image stays as it is.
class epi_PosCorCnv : public epi_Module {
  ebs_CLASS(epi_PosCorCnv);

  epi_PosCorCnv() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;

  epi_DCRID inImageIdE = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID inSpatialGraphIdE = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outImageIdE = epi_MAIN_BYTE_IMAGE;
  epi_DCRID outImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID outSpatialGraphIdE = epi_MAIN_SPATIAL_GRAPH;

 protected:
  void inProcess() const override;
};
