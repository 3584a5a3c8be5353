#pragma once

#include "cues/evc/CueCollection.h"
#include "images/eim/Image.h"
#include "mathematics/ege/Clusters.h"

// An image with a cue in place of each pixel, x to the right and y downwards. A cue is valid until the image is asked
// for the next: many images make cues only when they are asked.
class evc_CueImage : public evc_Cue {
  ebs_ABSTRACT_CLASS(evc_CueImage);

  evc_CueImage() = default;
  evc_CueImage(const evc_CueImage&) = default;

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;
  virtual const evc_Cue& cue(float xA, float yA) const = 0;
  const evc_Cue& cue(const ets_Float2DVec& posA) const { return cue(posA.x, posA.y); }

  // Whether the cue is of the kind that this image has.
  virtual bool acceptsCue(const evc_Cue&) const { return true; }
  // The collection that extractCues fills.
  virtual const ebs_ClassId& cueCollectionClassId() const { return evc_CueArr::staticClassId(); }
  // Whether cues change between pixels too.
  virtual bool cueImageFlag() const { return false; }
  // The cues at the points. Throws when the collection cannot hold them.
  virtual evc_CueCollection& extractCues(const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const;

  // Similarity and displacement between the cue at a position and another, in the order of the arguments.
  using evc_Cue::sim;
  float sim(float xA, float yA, const evc_Cue& cueA) const { return cue(xA, yA).sim(cueA); }
  float sim(const evc_Cue& cueA, float xA, float yA) const { return cueA.sim(cue(xA, yA)); }
  using evc_Cue::disp;
  float disp(float xA, float yA, const evc_Cue& cueA, ets_Float2DVec& vecA) const {
    return cue(xA, yA).disp(cueA, vecA);
  }
  float disp(const evc_Cue& cueA, float xA, float yA, ets_Float2DVec& vecA) const {
    return cueA.disp(cue(xA, yA), vecA);
  }
  // The same between the cue at each point and another; throws when there are fewer of those.
  ebs_FloatArr& simArr(const ege_Cluster2D& clusterA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA) const;
  ebs_FloatArr& simArr(const ebs_ObjectCollection& cueArrA, const ege_Cluster2D& clusterA, ebs_FloatArr& simArrA) const;
  ets_Float2DVecArr& dispArr(const ege_Cluster2D& clusterA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA,
                             ets_Float2DVecArr& vecArrA) const;
  ets_Float2DVecArr& dispArr(const ebs_ObjectCollection& cueArrA, const ege_Cluster2D& clusterA, ebs_FloatArr& simArrA,
                             ets_Float2DVecArr& vecArrA) const;
};

// A counting pointer to a cue image of any class.
class evc_CueImagePtr : public ert_TmplPtr<evc_CueImage> {
 public:
  using ert_TmplPtr<evc_CueImage>::ert_TmplPtr;

  // Holds a new, empty image; throws when the class is none.
  evc_CueImagePtr& create(const ebs_ClassId& classIdA);
};

// Makes cue images of images. It keeps what only depends on the size of the images, so each thread needs its own.
class evc_Trafo : public ebs_Object {
  ebs_ABSTRACT_CLASS(evc_Trafo);

  evc_Trafo() = default;
  evc_Trafo(const evc_Trafo&) = default;

  // Whether both make the same of an image.
  virtual bool isEquivalent(const evc_Trafo& trafoA) const = 0;
  // The class that transform fills.
  virtual const ebs_ClassId& cueImageClassId() const = 0;
  // Throws for a cue image of another class.
  virtual evc_CueImage& transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const = 0;
};

using evc_TrafoPtr = ert_TmplPtr<evc_Trafo>;
