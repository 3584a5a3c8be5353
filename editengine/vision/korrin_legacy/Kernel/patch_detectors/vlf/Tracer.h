#pragma once

#include "foundation/ebs/ObjectStack.h"
#include "images/eim/ByteImage.h"
#include "mathematics/egp/SpatialGraph.h"
#include "patch_detectors/vlf/Patch.h"
#include "patch_detectors/vlf/Specs.h"

// What tracers know of an object in a patch. Several can work on one way point in turn, each beginning with what the
// one before it found.
class vlf_WayPoint : public ebs_Object {
  ebs_CLASS(vlf_WayPoint);

  vlf_WayPoint() = default;
  // Copies share no working objects, and an assignment leaves those that are lent alone.
  vlf_WayPoint(const vlf_WayPoint& wayPointA) : ebs_Object(wayPointA) { *this = wayPointA; }
  vlf_WayPoint& operator=(const vlf_WayPoint& wayPointA);

  void fields(ebs_Fields& fieldsA) override;

  // Begins anew at a position. Scale and pose stay. Throws while working objects are lent.
  void reset(const ets_Float2DVec& posA);
  // By how much the activity exceeded the threshold of each passed stage, in all.
  float margin() const { return confidenceE - stageE; }

  ets_Float2DVec posE;    // of the object's reference point, in pixels of the patch
  float activityE = 0;    // of all stages so far
  int32 stageE = 0;       // stages passed
  int32 statusE = 0;      // 0 while the object is accepted, -1 once a tracer has rejected it
  float confidenceE = 0;  // grows by more than 1 for each passed stage: see vlf_Tracer::evaluate
  float lScaleE = 0;      // the decimal logarithm of the object's size to that of the reference graph
  float rollE = 0;        // in degrees
  float tiltE = 0;
  float panE = 0;
  ebs_ObjectStack workingStackE;  // lends tracers their working objects
  // Of the search that the way point belongs to, if any. Copies have none.
  vlf_SearchLimit* limitE = nullptr;
};

// Looks at one place of a picture and tells whether the object is there, where exactly, how large and in which pose.
// What a tracer does not have throws "Function is not available in <class>".
class vlf_Tracer : public ebs_Object {
  ebs_ABSTRACT_CLASS(vlf_Tracer);

  vlf_Tracer() = default;
  vlf_Tracer(const vlf_Tracer&) = default;

  // The landmarks as the tracer was trained for them, around the object's reference point.
  virtual void getRefGraph(egp_SpatialGraph& graphA) const;
  virtual void getSpecs(vlf_Specs& specsA) const;
  // The size of the patch that the tracer looks at.
  virtual vlf_PatchSize sampleSize() const;
  virtual void specs(const vlf_Specs& specsA);
  virtual void refGraph(const egp_SpatialGraph& graphA);

  // Looks at the way point's position in the image and returns the way point's new status. A tracer that accepts adds 1
  // to the stage. With m, by how much the activity so far exceeds the tracer's threshold, the confidence grows by 1 +
  // m, or by 1 / (1 - m) when m is not positive. The tracer may move the position and set scale and pose.
  virtual int32 evaluate(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA) const = 0;
  // Announces that the next positions will be points of a grid on this image, so that the tracer can prepare for all of
  // them at once: where the grid begins, its steps in x and y, and how many points it has in each direction.
  virtual void initTiling(const eim_ByteImage&, int32, int32, int32, int32, int32, int32) {}

  // Objects that several tracers use, in an ebs_ObjectSSet under the names by which tracers refer to them. Whoever
  // attaches them keeps them until they are detached.
  virtual void attachSharedData(const ebs_Object&) {}
  virtual void detachSharedData(const ebs_Object&) {}

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
