#pragma once

#include "images/eim/ByteImage.h"
#include "mathematics/egp/Alignment.h"
#include "recognition/vfr/FeatureVectorCreator.h"
#include "recognition/vfv/CueModel.h"

// Samples an image at the places of a model.
class vfv_CueModelFvc : public vfr_FeatureVectorCreator {
  ebs_ABSTRACT_CLASS(vfv_CueModelFvc);

  vfv_CueModelFvc() = default;
  vfv_CueModelFvc(const vfv_CueModelFvc&) = default;

  // Null without one.
  virtual const vfv_CueModel* cueModel() const = 0;
  virtual void cueModel(const vfv_CueModel& modelA) = 0;

 protected:
  // A gray image and the model; throw when they are missing.
  const eim_ByteImage& grayImage(const eim_Image& imageA) const;
  const vfv_CueModel& model() const;
  // Throws with the class's own signature.
  [[noreturn, gnu::format(printf, 2, 3)]] void refuse(const char* formatA, ...) const;
};

// What vfv_AdvancedFvc and vfv_PatchFvc have in common: they bring the face to an upright picture of one size, lay a
// head in three dimensions on it, and sample each place together with the one on the other side. Of the two, that which
// faces the viewer more counts more.
class vfv_UprightFvc : public vfv_CueModelFvc {
 public:
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;
  const vfv_CueModel* cueModel() const override { return cueModelE.ptr(); }
  void cueModel(const vfv_CueModel& modelA) override { cueModelE = modelA; }

  ebs_RefTo<egp_SpatialGraph> refGraphE;  // the head; nodes 0 and 1 are the eyes
  float eyeDistanceE = 50;                // in the picture
  float borderE = 0;                      // around the places
  ebs_RefTo<vfv_CueModel> cueModelE;
  bool histEqualizationE = true;
  float maxDepthAngleE = 200;           // in degrees; surfaces turned further away are sampled as if they were not
  float weightExpE = 1;                 // how much more the one counts that faces the viewer; at 0 both count the same
  ebs_RefTo<ets_VectorMap> vectorMapE;  // of the whole vector

 protected:
  struct Face {
    ets_Float2DVec position(const vfv_CueInfo& infoA) const { return warp.map(head.map(infoA.positionE).xy()); }
    // From the place's surface, seen from the front, to the picture.
    ets_Float3DMat surfaceMat(const vfv_CueInfo& infoA, float maxDepthAngleA) const;

    eim_ByteImage image;
    ets_Float3DAlt head;  // from the head to the picture
    ege_RBFMap2D warp;    // and on to the landmarks
  };

  virtual ets_FloatVec sample(const vfv_CueInfo& infoA, const Face& faceA) const = 0;
  virtual void checkModel(const vfv_CueModel&) const {}

 private:
  Face uprightFace(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA, const vfv_CueModel& modelA) const;
};

// Gabor jets, each at unit length.
class vfv_AdvancedFvc : public vfv_UprightFvc {
  ebs_CLASS(vfv_AdvancedFvc);
  void fields(ebs_Fields& fieldsA) override;

 protected:
  ets_FloatVec sample(const vfv_CueInfo& infoA, const Face& faceA) const override;
};

// Patches of pixels, without their mean and at unit length. All places have the same radius.
class vfv_PatchFvc : public vfv_UprightFvc {
  ebs_CLASS(vfv_PatchFvc);
  void fields(ebs_Fields& fieldsA) override;
  // Of a place and that on the other side, counted as jets: the size of the patches does not matter.
  int32 cueDataSize(int32 indexA) const { return 2 * model().cueInfo(indexA).jetSize(); }

 protected:
  ets_FloatVec sample(const vfv_CueInfo& infoA, const Face& faceA) const override;
  void checkModel(const vfv_CueModel& modelA) const override;
};

// Gabor jets in the picture as it is, only that large faces are reduced by a whole factor. Those that face the viewer
// count more.
class vfv_CompactFvc : public vfv_CueModelFvc {
  ebs_CLASS(vfv_CompactFvc);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;
  const vfv_CueModel* cueModel() const override { return cueModelE.ptr(); }
  void cueModel(const vfv_CueModel& modelA) override { cueModelE = modelA; }
  // How many values a place gives.
  int32 cueDataSize(int32 indexA) const { return (symmetricE ? 2 : 1) * model().cueInfo(indexA).jetSize(); }

  ebs_RefTo<egp_SpatialGraph> refGraphE;  // the head; nodes 0 and 1 are the eyes
  float eyeDistanceE = 0;                 // of the head whose places the model gives
  float scaleMarginE = 0;                 // how much larger a face may be before it is reduced
  ebs_RefTo<vfv_CueModel> cueModelE;
  bool symmetricE = false;  // also samples the other side of the face
  bool histEqualizationE = false;
  float maxDepthAngleE = 0;             // in degrees: what is turned further away counts least
  float weightInfluenceE = 1;           // how much less: from 0, nothing, to 1
  ebs_RefTo<ets_VectorMap> vectorMapE;  // of the whole vector
};

// The square patch of a place. The matrix carries the patch's pixels, from its middle, into the picture. A place whose
// spin is below 0 gives it mirrored.
eim_ByteImage vfv_patch(const vfv_CueInfo& infoA, const eim_ByteImage& imageA, const ets_Float2DVec& posA,
                        const ets_Float2DMat& toImageA, const char* signatureA);
