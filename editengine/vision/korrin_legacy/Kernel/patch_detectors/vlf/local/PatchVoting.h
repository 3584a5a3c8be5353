#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "patch_detectors/vlf/Feature.h"
#include "patch_detectors/vlf/Picture.h"

// How the classifiers ask a cascade about a face: they cut a normalised patch out of the image, somewhat larger than
// the cascade's window, and take the mean of what the cascade says at every place that the window then has.
struct vlf_PatchVoting {
  // The patch, ready for votes. Throws for other than byte images, and without a transform.
  vlf_Picture patch(const eim_Image& imageA, const egp_SpatialGraph& graphA, const char* signatureA) const;
  // The mean confidence. Throws when the cascade is made for windows of another size.
  float vote(const vlf_Feature& featureA, vlf_Picture& patchA, const char* signatureA) const;

  // The fields of the binary classifiers that streams of version 1.00 hold as numbers. The offset of their operator is
  // to be changed by offsetChangeA.
  void trafoField(ebs_Fields& fieldsA, const char* labelA);
  static void operatorField(ebs_Fields& fieldsA, const char* labelA, ebs_ObjectRef& operatorA, float offsetChangeA);

  vlf_PatchSize patchSizeE;  // the cascade's window
  int32 borderE = 0;         // by how much the patch is larger on each side
  ebs_ObjectRef trafoE;      // a vde_ImageTrafo
  float stageBaseE = 0;      // weakens the answer of a window that was rejected for each stage that it missed
};

// The object as one of the class Type. Throws with one text when there is none, with the other for another class.
template <class Type>
const Type& vlf_required(const ebs_ObjectRef& refA, const char* signatureA, const char* missingA,
                         const char* invalidA) {
  if (!refA) throw ert_Error("%s:\n%s", signatureA, missingA);
  if (const auto* const object = dynamic_cast<const Type*>(refA.ptr())) return *object;
  throw ert_Error("%s:\n%s", signatureA, invalidA);
}
