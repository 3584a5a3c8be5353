#pragma once

#include "foundation/ebs/ObjectSets.h"
#include "images/eim/ByteImage.h"
#include "mathematics/egp/SpatialGraph.h"
#include "mathematics/ets/Matrices.h"

// Where the landmarks of one face were seen: for each any number of positions in the image, and how sure each is along
// each direction. Indices are those of the ids, and not checked.
class vtp_Detection : public ebs_Object {
  ebs_CLASS(vtp_Detection);

  struct Observation {
    float weight() const { return (ixx + iyy) * 0.5f; }
    void transform(const ets_Float2DAlt& altA);

    float x, y;           // in pixels
    float ixx, ixy, iyy;  // the information matrix, which is the inverse of the covariance
  };

  void fields(ebs_Fields& fieldsA) override;

  // Without observations, for these landmarks.
  void setIds(const ebs_IntArr& idArrA);
  // One observation for each node of the graph that has one of the ids. A standard deviation of 0 gives it no weight.
  void init(const ebs_IntArr& idArrA, const egp_SpatialGraph& graphA, float stdDevA);
  void clear();

  // The number of observations, and that of the landmarks that have any.
  int32 detections() const;
  int32 positions() const;

  void add(int32 indexA, const Observation& observationA);
  void add(int32 indexA, float xA, float yA, float ixxA, float ixyA, float iyyA) {
    add(indexA, {xA, yA, ixxA, ixyA, iyyA});
  }
  // Adds nothing when the covariance has no inverse.
  void addCovariance(int32 indexA, float xA, float yA, float cxxA, float cxyA, float cyyA);
  // Drops what was seen of a landmark.
  void remove(int32 idA);
  // Adds the observations of those landmarks that both have.
  void merge(const vtp_Detection& otherA);

  // Replaces each id under which the map has another.
  void mapIds(const ebs_ObjectISet& mapA);
  void transform(const ets_Float2DAlt& altA);
  // As seen in the mirrored image.
  void mirror(int32 widthA);

  // What the observations add to the equations of a topology: to both sides of the system, to the diagonal of the
  // isotropic matrix, and to its right sides.
  void addNormalMatrix(ets_FloatMat& matA) const;
  void addNormalVector(ets_FloatVec& vecA) const;
  void addTraceDiagonal(ets_FloatMat& matA) const;
  void weightedPositions(ets_FloatVec& xA, ets_FloatVec& yA) const;

  // Calls functionA( index, observation ) for each, in the order of the ids.
  template <class Function>
  void forEach(Function functionA) const;

  ebs_IntArr idArrE;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  static constexpr int32 kSize = 5;

  ets_FloatVecArr detArrE;  // for each id the five numbers of its observations, behind one another
};

// Finds landmarks of a face whose place is roughly known.
class vtp_Detector : public ebs_Object {
  ebs_ABSTRACT_CLASS(vtp_Detector);

  // Whether it also serves for the mirrored image, with left and right exchanged.
  virtual bool allowMirroring() const { return false; }
  // Adds to the detection, which has the ids of all landmarks that are wanted, what it sees of the face that the graph
  // places. Returns a confidence that grows with the number of good responses.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, vtp_Detection& detectionA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// The image, for detectors that work on byte images only: throws for others.
const eim_ByteImage& vtp_byteImage(const eim_Image& imageA, const char* signatureA);

template <class Function>
void vtp_Detection::forEach(Function functionA) const {
  for (int32 i = 0; i < detArrE.size(); ++i) {
    const float* const end = detArrE[i].end();
    for (const float* o = detArrE[i].begin(); o < end; o += kSize) {
      functionA(i, Observation{o[0], o[1], o[2], o[3], o[4]});
    }
  }
}
