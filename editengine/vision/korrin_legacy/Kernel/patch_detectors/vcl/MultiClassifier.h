#pragma once

#include "foundation/ebs/Arrays.h"
#include "images/eim/Image.h"
#include "mathematics/egp/SpatialGraph.h"

// Tells to which of several classes a face belongs, such as age groups.
class vcl_MultiClassifier : public ebs_Object {
  ebs_ABSTRACT_CLASS(vcl_MultiClassifier);

  vcl_MultiClassifier() = default;
  vcl_MultiClassifier(const vcl_MultiClassifier&) = default;

  virtual int32 numberOfClasses() const = 0;
  // The name of a class. The index is not checked.
  virtual const char* classTag(int32 classIdxA) const = 0;
  // Makes scoresA one score for each class and returns the confidence. On request it also gives the index of the best
  // class, and a value such as the age; that stays as it is when the classifier has none. May use buffers of the
  // classifier: one caller at a time.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ebs_FloatArr& scoresA,
                        int32* classIdxPtrA, float* classValPtrA) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
