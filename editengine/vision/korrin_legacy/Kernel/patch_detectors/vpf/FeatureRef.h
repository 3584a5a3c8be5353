#pragma once

#include <algorithm>
#include <vector>

#include "foundation/ebs/ObjectRef.h"
#include "patch_detectors/vpf/Feature.h"

// Turns a feature by quarters, to the right when positive. Throws when its patch would then lie across.
void vpf_rotate(vpf_Feature& featureA, int32 quarterTurnsA);
// The feature itself or, when turned, a new one.
template <class Feature>
ebs_RefTo<Feature> vpf_rotated(const ebs_RefTo<Feature>& featureA, int32 quarterTurnsA);
// Makes a feature's variants for rolls (see vpf_RollStep), or a single feature, find mirrored objects.
template <class Feature>
void vpf_mirrorRolls(std::vector<ebs_RefTo<Feature>>& variantsA);

// Compact features overflow on flat windows: throws when a detector looks at windows of so little contrast.
void vpf_checkCompactContrast(float minContrastA, const char* signatureA);

// The features that a model names in one place: none, a single one, or a collection with one for each roll or pose. In
// streams an ebs_ObjectRef, in which a detector may stand for the feature that it looks with. All have the same patch
// size.
class vpf_FeatureRef {
 public:
  // Reads or writes the reference. Messages name the reader of the class ownerA.
  void field(ebs_Fields& fieldsA, const char* labelA, const char* ownerA);

  // A single feature counts as one.
  int32 size() const { return static_cast<int32>(featuresE.size()); }
  bool isCollection() const { return isCollectionE; }
  const ebs_RefTo<vpf_Feature>& operator[](int32 indexA) const { return featuresE[indexA]; }
  ebs_RefTo<vpf_Feature>& operator[](int32 indexA) { return featuresE[indexA]; }
  // Whether there are no features, or only such as look at windows of this size.
  bool fits(int32 widthA, int32 heightA) const;

  // Replaces cascades by their compact form.
  void compact();
  // Makes this a collection that also has the other's features.
  void append(const vpf_FeatureRef& featuresA);
  // Keeps the features at these positions.
  void select(const ebs_IntArr& indexArrA);
  void mirrorRolls() { vpf_mirrorRolls(featuresE); }

 private:
  ebs_ObjectRef objectRef() const;
  void take(const ebs_ObjectPtr& objectA, const char* ownerA);
  void append(const ebs_ObjectPtr& objectA, const char* ownerA);

  std::vector<ebs_RefTo<vpf_Feature>> featuresE;
  bool isCollectionE = false;
};

template <class Feature>
ebs_RefTo<Feature> vpf_rotated(const ebs_RefTo<Feature>& featureA, int32 quarterTurnsA) {
  ebs_RefTo<Feature> rotated;
  if (quarterTurnsA == 0) {
    rotated.share(featureA.ref());
  } else {
    rotated = featureA;
    vpf_rotate(*rotated, quarterTurnsA);
  }
  return rotated;
}

template <class Feature>
void vpf_mirrorRolls(std::vector<ebs_RefTo<Feature>>& variantsA) {
  for (size_t i = 0; i < variantsA.size(); ++i) {
    variantsA[i]->mirrorX();
    // Mirrored, the one for a roll r finds -r; turned right it is the one for 90 - r.
    if (i > 0) vpf_rotate(*variantsA[i], 1);
  }
  if (variantsA.size() > 1) std::reverse(variantsA.begin() + 1, variantsA.end());
}
