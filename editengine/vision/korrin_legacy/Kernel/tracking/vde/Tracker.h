#pragma once

#include "images/eim/Image.h"
#include "tracking/vde/TrackInfo.h"

// Follows faces or other objects through the images of a film. Models choose the tracker by its class; a
// vde_TrackerModule drives it.
//
// A tracker overrides reset and process, and the settings that it supports: the others return false. Sizes are
// distances in image pixels between two landmarks; poses go from startA to startA + extentA degrees. One caller at a
// time, as for detectors: process changes mutable state.
class vde_Tracker : public ebs_Object {
  ebs_ABSTRACT_CLASS(vde_Tracker);

  vde_Tracker() = default;
  vde_Tracker(const vde_Tracker&) = default;

  // Forgets all tracks, as for a new film.
  virtual void reset() = 0;
  // Makes infoArrA the tracks in the next image and returns their number. The time is in seconds, or negative when the
  // image has none.
  virtual int32 process(const eim_Image& imageA, double timeStampA, vde_TrackInfoArr& infoArrA) const = 0;

  // The part of the images to look at.
  virtual bool setRegion(const ets_IntRect&) { return false; }
  virtual bool setScaleRange(float, float) { return false; }
  virtual bool setRollRange(float, float) { return false; }
  virtual bool setPanRange(float, float) { return false; }
  virtual bool setTiltRange(float, float) { return false; }
  // Finds more, and more that is none.
  virtual bool setSensitivity(float) { return false; }
  // Both from 0 to 1.
  virtual bool setSmoothness(float) { return false; }
  virtual bool setQuality(float) { return false; }

  // Data that several modules use, such as networks. Whoever attaches it keeps it until it is detached.
  virtual void attachSharedData(ebs_Object&) {}
  virtual void detachSharedData(ebs_Object&) {}

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
