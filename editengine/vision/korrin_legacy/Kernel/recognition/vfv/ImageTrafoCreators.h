#pragma once

#include "recognition/vfv/FaceCreators.h"
#include "tracking/vde/ImageTrafo.h"
#include "tracking/vde/RefDistance.h"

// These creators first bring the face into a picture of its own by a transform, if there is one, and sample that.

// Leaves the sampling to another creator.
class vfv_ImageTrafoCueModelFvc : public vfv_CueModelFvc {
  ebs_CLASS(vfv_ImageTrafoCueModelFvc);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;
  const vfv_CueModel* cueModel() const override { return cueModelFvc().cueModel(); }
  void cueModel(const vfv_CueModel& modelA) override;
  // Throws when there is none.
  const vfv_CueModelFvc& cueModelFvc() const;

  ebs_RefTo<vde_ImageTrafo> imageTrafoE;
  ebs_RefTo<vfv_CueModelFvc> fvcE;
};

// What the others have in common. Each samples jets or patches; and it takes the places of its model as they are, as
// pixels of the transformed picture, or finds them by the landmarks there.
class vfv_ImageTrafoFvc : public vfv_CueModelFvc {
 public:
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;
  const vfv_CueModel* cueModel() const override { return cueModelE.ptr(); }
  void cueModel(const vfv_CueModel& modelA) override { cueModelE = modelA; }

  ebs_RefTo<vde_ImageTrafo> imageTrafoE;
  ebs_RefTo<vfv_CueModel> cueModelE;
  bool symmetrizeModelE = false;             // also samples the other side of the face
  ebs_RefTo<ets_VectorMap> localVectorMapE;  // of what each place gives, together with its other side
  ebs_RefTo<ets_ScalarMap> confMapE;         // from the vector to its confidence, which is 1 without
  ebs_RefTo<ets_VectorMap> globalVectorMapE;

 protected:
  // Where the places lie when the landmarks tell.
  struct Placement {
    ebs_RefTo<egp_SpatialGraph> refGraphE;  // landmarks beside the places
    vde_RefDistance refDistanceE;           // what they are scaled to
    int32 originIdE = -1;                   // which of them lies at 0; -1: as they are
  };

  virtual ets_FloatVec sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const = 0;
  virtual const Placement* placement() const { return nullptr; }

  // The fields of any of these creators, without those that it lacks.
  void list(ebs_Fields& fieldsA, Placement* placementPtrA, ebs_RefTo<eim_ImageVecMap>* localImgVecMapPtrA);

 private:
  ege_RBFMap2D warpTo(const egp_SpatialGraph& graphA) const;
};

class vfv_ImageTrafoFixedGaborFvc : public vfv_ImageTrafoFvc {
  ebs_CLASS(vfv_ImageTrafoFixedGaborFvc);
  void fields(ebs_Fields& fieldsA) override;

 protected:
  ets_FloatVec sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const override;
};

class vfv_ImageTrafoMappedGaborFvc : public vfv_ImageTrafoFvc {
  ebs_CLASS(vfv_ImageTrafoMappedGaborFvc);
  void fields(ebs_Fields& fieldsA) override;

  Placement placementE;

 protected:
  ets_FloatVec sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const override;
  const Placement* placement() const override { return &placementE; }
};

class vfv_ImageTrafoFixedPatchFvc : public vfv_ImageTrafoFvc {
  ebs_CLASS(vfv_ImageTrafoFixedPatchFvc);
  void fields(ebs_Fields& fieldsA) override;

  ebs_RefTo<eim_ImageVecMap> localImgVecMapE;  // from each patch to its vector; otherwise its normalised pixels

 protected:
  ets_FloatVec sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const override;
};

class vfv_ImageTrafoMappedPatchFvc : public vfv_ImageTrafoFvc {
  ebs_CLASS(vfv_ImageTrafoMappedPatchFvc);
  void fields(ebs_Fields& fieldsA) override;

  Placement placementE;
  ebs_RefTo<eim_ImageVecMap> localImgVecMapE;  // from each patch to its vector; otherwise its normalised pixels

 protected:
  ets_FloatVec sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const override;
  const Placement* placement() const override { return &placementE; }
};
