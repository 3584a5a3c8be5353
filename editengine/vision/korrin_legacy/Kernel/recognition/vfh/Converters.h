#pragma once

#include "recognition/vfh/BitCues.h"
#include "recognition/vfr/Converters.h"

// Modules that make templates of the fine structure of a face. They bring it to a reference graph, whose nodes 0 and 1
// are the eyes, at a given size.
class vfh_FaceModule : public vfr_CueModule {
 public:
  ebs_RefTo<egp_SpatialGraph> refGraphE;
  float eyeDistanceE = 0;  // in the picture of the face

 protected:
  struct Face {
    eim_ByteImage image;
    egp_SpatialGraph graph;  // the reference in the picture
  };

  // Whether the carrier's face is good enough; otherwise its template is dropped. -1 asks nothing.
  bool isGood(float minConfidenceA, float minEyeDistanceA) const;
  // The part of the face around the nodes of a group. Each landmark lies on its reference or, without warpImageA, the
  // reference on the landmarks.
  Face faceAround(int32 groupA, int32 patchWidthA, bool warpImageA) const;
};

// The strength of the frequencies of a band around each landmark, as bits, small numbers or floats.
class vfh_Converter : public vfh_FaceModule {
  ebs_CLASS(vfh_Converter);

  void fields(ebs_Fields& fieldsA) override;

  int32 patchWidthE = 0;
  int32 patchBitE = 0;  // the group of the landmarks; -1: all
  bool warpImageE = true;
  // Each is an ebs_FloatObj for all landmarks or an ebs_FloatArr with a value for each.
  ebs_ObjectRef fMinE;  // the band, in radians per pixel
  ebs_ObjectRef fMaxE;
  ebs_ObjectRef eerE;  // how often the landmark misleads, from 0 to 1/2: such ones count less
  ebs_ObjectRef thrE;
  ebs_RefTo<ets_VectorMap> uniMapE;               // of the vector of each landmark
  ebs_RefTo<ebs_ObjectCollection> vectorMapArrE;  // and then one for each
  int32 subDimE = -1;                             // how many of its values are kept; -1: all
  int32 cueVectorsE = -1;                         // how many landmarks, the least misleading; -1: all
  bool zeroAvgE = false;
  bool normalizeE = true;
  int32 cueBitsE = 0;  // of each value; 1: whether it is positive, 32: a float
  int32 cueFormatIdE = 0;
  float fermiCenterE = 0.5f;
  float fermiFactorE = 4;
  float minEyeDistanceE = -1;
  float minConfidenceE = -1;
  bool createBitVecArrCueE = false;  // in place of a vfr_SivCue

 protected:
  void inProcess() const override;

 private:
  ets_FloatVec landmarkVector(const Face& faceA, int32 nodeA, int32 indexA) const;
};

// The pixels around each landmark, as one vector.
class vfh_AdvancedConverter : public vfh_FaceModule {
  ebs_CLASS(vfh_AdvancedConverter);

  void fields(ebs_Fields& fieldsA) override;

  int32 patchWidthE = 0;
  int32 patchBitE = -1;  // the group of the landmarks; -1: all
  bool warpImageE = false;
  ebs_RefTo<ets_VectorMap> localVecMapE;   // for each landmark
  ebs_RefTo<ets_VectorMap> globalVecMapE;  // for the whole

 protected:
  void inProcess() const override;
};

// The picture of the face in bits.
class vfh_BitImgConverter : public vfh_FaceModule {
  ebs_CLASS(vfh_BitImgConverter);

  void fields(ebs_Fields& fieldsA) override;

  bool warpImageE = false;  // each landmark lies on its reference
  bool warpGraphE = true;   // otherwise: the reference first follows the landmarks
  // The nodes at two opposite corners of the picture.
  int32 ulcIdE = 0;
  int32 llcIdE = 0;
  int32 filterRadiusE = 0;
  bool storeGraphE = true;
  float minEyeDistanceE = -1;
  float minConfidenceE = -1;

 protected:
  void inProcess() const override;
};
