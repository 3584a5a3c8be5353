#pragma once

#include "cues/evc/Cue.h"
#include "foundation/ebs/ObjectCollection.h"
#include "images/eim/Image.h"
#include "mathematics/egp/SpatialGraph.h"
#include "mathematics/ets/Maps.h"

// What turns the picture of a face and its landmarks into numbers. The landmarks lie on the image. Creators keep images
// and tables between calls, so each serves one caller at a time.

// Makes templates of one class.
class vcv_CueCreator : public ebs_Object {
  ebs_ABSTRACT_CLASS(vcv_CueCreator);

  vcv_CueCreator() = default;
  vcv_CueCreator(const vcv_CueCreator&) = default;

  virtual const ebs_ClassId& cueClass() const = 0;
  // The class of the images that it takes: eim_ByteImage, or eim_SegmLCByteImage for those that look at the colours.
  virtual const ebs_ClassId& imageClass() const = 0;
  virtual int32 templateId() const = 0;
  // Fills a cue of that class. The score tells how good the face is.
  virtual void process(const eim_Image& imageA, const egp_SpatialGraph& graphA, float scoreA, evc_Cue& cueA) const = 0;
  // A new one.
  ebs_ObjectRef createCue(const eim_Image& imageA, const egp_SpatialGraph& graphA, float scoreA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

class vcv_FeatureVectorCreator : public ebs_Object {
  ebs_ABSTRACT_CLASS(vcv_FeatureVectorCreator);

  vcv_FeatureVectorCreator() = default;
  vcv_FeatureVectorCreator(const vcv_FeatureVectorCreator&) = default;

  // Replaces the vector, and returns how far it can be trusted, from 0 to 1. On failure the vector stays as it is.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Joins the vectors of several creators, in their order, and maps the whole if it has a map. Its confidence is their
// mean.
class vcv_FvcCatArr : public vcv_FeatureVectorCreator {
  ebs_CLASS(vcv_FvcCatArr);

  void fields(ebs_Fields& fieldsA) override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const override;

  ebs_ObjectArrOf<vcv_FeatureVectorCreator> arrE;
  ebs_RefTo<ets_VectorMap> vecMapE;
};
