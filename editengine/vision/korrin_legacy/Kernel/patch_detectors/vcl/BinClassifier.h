#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "images/eim/Image.h"
#include "mathematics/egp/SpatialGraph.h"
#include "mathematics/ets/Maps.h"

// Tells how strongly a face shows one trait, such as "joy" or "glasses". The landmarks say where in the image it is.
class vcl_BinClassifier : public ebs_Object {
  ebs_ABSTRACT_CLASS(vcl_BinClassifier);

  vcl_BinClassifier() = default;
  vcl_BinClassifier(const vcl_BinClassifier&) = default;

  // The name of the trait; may be empty.
  virtual const char* tag() const = 0;
  // May use buffers of the classifier: one caller at a time.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Makes one score of those of several classifiers. Streams may hold a vcl_BinClassifierModule in place of a classifier,
// which then is the module's.
class vcl_MultiBinClassifier : public vcl_BinClassifier {
  ebs_CLASS(vcl_MultiBinClassifier);

  void fields(ebs_Fields& fieldsA) override;
  const char* tag() const override { return classTagE.c_str(); }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const override;

  ebs_ObjectArr classifierArrE;
  ebs_ObjectRef scalarMapE;  // an ets_ScalarMap of the vector of their scores
  ebs_String classTagE;
};
