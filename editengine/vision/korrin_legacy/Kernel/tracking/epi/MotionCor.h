#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/Scratch.h"
#include "tracking/epi/Converters.h"

// What epi_MotionCor remembers of a film.
class epi_MotionCorState : public ebs_Object {
  ebs_CLASS(epi_MotionCorState);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { *this = epi_MotionCorState(); }

  int32 seqCountE = 0;  // images so far, at most 3
  // Of the present image and the two before it, in seconds.
  double timeE = 0;
  double timeQE = 0;
  double timeRE = 0;
  egp_SpatialGraph inSpatialGraphE;  // the landmarks as they came in
  ets_Float3DVecArr momentumArrE;    // how far each is expected to move
};

// Helps a tracker of landmarks with fast motion: before it runs, the landmarks go on as they moved between the last two
// images (extrapolation).
class epi_MotionCor : public epi_Module {
  ebs_CLASS(epi_MotionCor);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override { processModuleE.init(); }
  void free() override;
  void reset() override { stateE.reset(); }

  epi_DCRID inImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID outImageInfoIdE = epi_MAIN_IMAGE_INFO;
  epi_DCRID inGraphIdE = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outGraphIdE = epi_MAIN_SPATIAL_GRAPH;  // the same as inGraphIdE
  ebs_BitField selectGroupMaskE = egp_ALL_NODES;   // the landmarks to move
  float factorE = 0.9;                             // the part of a motion that is expected again
  bool useTimeStampsE = false;                     // motions are as long as the times between the images
  bool estimateCollectiveMotionE = false;          // all landmarks move by one affine transform
  ebs_ObjectFRef processModuleE;                   // the tracker, an epi_Module

 protected:
  void inProcess() const override;

 private:
  const egp_SpatialGraph& checkedGraph() const;
  void applyMomenta() const;
  void updateMomenta() const;

  mutable ert_Scratch<epi_MotionCorState> stateE;
};
