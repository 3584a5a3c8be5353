#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "tracking/epi/Converters.h"

// Brings a face into a fixed place: finds the transform that carries an entry of the carrier, such as the landmarks,
// onto a reference of its own, and applies it to images, landmarks, points of interest and image infos. In text these
// are
//   transform following objects:
//   epi_MAIN_BYTE_IMAGE to epi_TEMP_IMAGE
//   end_of_list
//
// The source may be any of these objects, the reference an ets_FloatRect, an egp_SpatialGraph or an ege_Cluster2D. Two
// graphs are aligned by the ids of their nodes, other points one by one, and what has only a box by that. Without
// source or reference the transform is the identity.
class epi_AltCnv : public epi_Module {
  ebs_CLASS(epi_AltCnv, ":");

  epi_AltCnv() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void free() override;

  epi_DCRID srcRefObjIdE = epi_MAIN_SPATIAL_GRAPH;
  ebs_ObjectFRef dstRefObjRefE;
  ebs_BitField groupBfE = egp_ALL_NODES;  // the nodes to align
  ets_AltType altTypeE = ets_RIGID;
  // Transforms to apply before and after the one that was found: an ets_Float3DAlt, or what converts to one.
  ebs_ObjectRef preAltRefE;
  ebs_ObjectRef postAltRefE;
  epi_DCRID effAltIdE = epi_TEMP_ALT;  // receives the whole transform
  // What to transform, and where to put it. Entries that the carrier lacks are left out.
  struct Pair {
    epi_DCRID source, destination;
  };
  ert_TmplArr<Pair> pairsE;
  int32 widthE = 128;  // of the images that result
  int32 heightE = 128;

 protected:
  void inProcess() const override;

 private:
  void pairFields(ebs_Fields& fieldsA);
  ets_Float3DAlt referenceAlt() const;
  ebs_ObjectPtr transformed(const ebs_Object& sourceA, epi_DCRID idA, const ets_Float3DAlt& altA) const;
};
