#pragma once

#include "images/eim/ByteImage.h"
#include "mathematics/egp/SpatialGraph.h"
#include "tracking/vde/DetInfo.h"

// Finds faces or other objects in an image. Models choose the detector by its class; a vde_DetectorModule drives it.
//
// A detector overrides width and height, process, changeRange and landmarks. The changes that it cannot make return
// false.
//
// process may use mutable buffers of the detector: one caller at a time. Several detectors run on several threads at
// once, so they share nothing that changes.
class vde_Detector : public ebs_Object {
  ebs_ABSTRACT_CLASS(vde_Detector);

  vde_Detector() = default;
  vde_Detector(const vde_Detector&) = default;

  // The size in pixels of the patch that the detector looks at, which is also that of a detection at scale 1.
  virtual int32 width() const = 0;
  virtual int32 height() const = 0;

  // The landmarks in the patch. Detectors made of others have one for each of them, which a detection's gdx names.
  virtual const egp_SpatialGraph& refGraph() const;
  virtual const egp_SpatialGraph& refGraph(int32) const { return refGraph(); }

  // Makes infoArrA the detections in a region of the image, in any order, and returns their number. An empty region
  // stands for the whole image. There is always one: when nothing is found, one of negative activity.
  virtual int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const = 0;

  // Makes an image of how much each place looks like the object.
  virtual void createHeatMap(const eim_Image& inImageA, eim_Image& outImageA) const;

  // The sizes to look for, as distances in image pixels between two landmarks of the reference graph.
  void setRange(float minDistA, float maxDistA) { changeRange(minDistA, maxDistA); }
  virtual bool changeRange(float, float) { return false; }
  // The poses to look for, in degrees from startA to startA + extentA.
  virtual bool changeRollRange(float, float) { return false; }
  virtual bool changePanRange(float, float) { return false; }
  virtual bool changeTiltRange(float, float) { return false; }
  // Finds more, and more that is none.
  virtual bool changeSensitivity(float) { return false; }
  virtual bool changeMaxObjects(float) { return false; }

  // Parts of the image to leave out, such as faces that are tracked already.
  virtual bool addExclusion(const ets_IntRect&) { return false; }
  virtual bool clearExclusions() { return false; }

  // The landmarks of a detection in the image; false when there are none. The second form may look at the image, and
  // gives their confidence.
  bool graph(const vde_DetInfo& infoA, egp_SpatialGraph& graphA) const;
  bool graph(const vde_DetInfo& infoA, const eim_Image& imageA, egp_SpatialGraph& graphA, float* confA) const;
  // The reference graph as the detection's box and roll place it in the image.
  void placeRefGraph(const vde_DetInfo& infoA, egp_SpatialGraph& graphA) const;
  // The class of graph to pass to these.
  virtual const ebs_ClassId& graphClassId() const { return egp_SpatialGraph::staticClassId(); }

  // Data that several modules use, such as networks. Whoever sets it keeps it until it is detached.
  virtual void setSharedData(ebs_Object&) {}
  virtual void detachSharedData(ebs_Object&) {}

 protected:
  // The image, for detectors that work on byte images only: throws for others.
  const eim_ByteImage& byteImage(const eim_Image& imageA) const;
  // The distance of two landmarks in a reference graph, which tells the scale of one in the image. Throws without one.
  static float refDistance(const egp_SpatialGraph& graphA, int32 id1A, int32 id2A, const char* signatureA);
  // What both forms of graph come to. The image may be null; the confidence comes as the detection's activity.
  virtual bool landmarks(const vde_DetInfo&, const eim_Image*, egp_SpatialGraph&, float&) const { return false; }
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
