#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "images/eim/ImageTrafo.h"
#include "mathematics/egp/SpatialGraph.h"

// A place on the face and what is sampled there: a Gabor jet, whose waves lie on the surface, or a square patch.
//
// In text one line, with three digits: vfv_CueInfo 1.03 score=0.000 pos=(+1.00,+2.00,+3.00) surface=(...) k=0.500 ...
class vfv_CueInfo : public ebs_Object {
  ebs_CLASS(vfv_CueInfo);

  vfv_CueInfo() = default;
  explicit vfv_CueInfo(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;

  // How many values the jet has.
  int32 jetSize() const { return levelsE * std::abs(spinE); }
  // How far from the place pixels count. Throws for a precision below 1.
  float effRadius() const;
  // ln of the precision, for which 0 stands for 100. Throws for one below 1.
  double lnPrecision(const char* signatureA) const;
  // Goes to the other side of the face.
  void mirror(float xCenterA);

  ets_Float3DVec positionE;  // on a face in three dimensions
  ets_Float3DVec surfaceE;   // the normal; ( 0, 0, -1 ) faces the viewer
  float kE = 0;              // the length of the first level's wave vectors, in radians
  float factorE = 0;         // from one level to the next
  float sigmaE = 0;          // the width of the bell, times k
  float radiusE = 0;         // of the patch
  float angleE = 0;          // in degrees: the first direction, and by which the patch is turned
  float axpE = 0;            // the directions cover half a turn / 2^axp
  int32 levelsE = 0;
  int32 spinE = 0;       // the number of directions; below 0 they are taken the other way round
  float precisionE = 0;  // the bell ends where it has fallen to 1 / precision
  float scoreE = 0;
  ebs_RefTo<eim_ImageVecMap> ivmapE;  // what becomes of the patch's image
  ebs_RefTo<ets_VectorMap> mapE;      // and of its vector

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  void writeLine(esm_OutStream& outA) const;
  void readLine(ebs_Fields& fieldsA);
};

// The places in the order in which they are sampled.
class vfv_CueModel : public ebs_Object {
  ebs_ABSTRACT_CLASS(vfv_CueModel);

  vfv_CueModel() = default;
  vfv_CueModel(const vfv_CueModel&) = default;

  virtual int32 size() const = 0;
  virtual vfv_CueInfo cueInfo(int32 indexA) const = 0;
  // Of all jets together.
  int32 vectorSize() const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

class vfv_CueInfoList : public vfv_CueModel {
  ebs_CLASS(vfv_CueInfoList);

  void fields(ebs_Fields& fieldsA) override;
  int32 size() const override { return listE.size(); }
  vfv_CueInfo cueInfo(int32 indexA) const override { return vfv_CueInfo(listE.object(indexA)); }

  ebs_ObjectList listE;
};

// Each place of another model, followed by the same on the other side of the face.
class vfv_SymCueModel : public vfv_CueModel {
  ebs_CLASS(vfv_SymCueModel);

  vfv_SymCueModel() = default;
  explicit vfv_SymCueModel(const vfv_CueModel& baseModelA, float xCenterA = 0)
      : baseModelE(baseModelA), xCenterE(xCenterA) {}

  void fields(ebs_Fields& fieldsA) override;
  int32 size() const override { return 2 * baseModelE->size(); }
  vfv_CueInfo cueInfo(int32 indexA) const override;

  ebs_RefTo<vfv_CueModel> baseModelE;
  float xCenterE = 0;  // where the middle of the face is
};

// Scales a face in three dimensions about its centre, which moves to 0, until its eyes, nodes 0 and 1, are so far
// apart. Throws when it has no two eyes.
egp_SpatialGraph vfv_centeredFace(const egp_SpatialGraph& refGraphA, float eyeDistanceA);
// A node for each place of the model.
egp_SpatialGraph vfv_createGraph(const vfv_CueModel& modelA);
