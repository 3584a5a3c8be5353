#pragma once

#include <limits>

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/Scratch.h"
#include "tracking/vde/Detector.h"
#include "tracking/vde/Tracker.h"
#include "tracking/vtr/Range.h"

// What the trackers have in common that find their objects by a detector: what it looks for, how often, and a clock for
// films whose images have no times. An image older than the last one begins a new film. Without a detector there are no
// tracks.
class vtr_ScanTracker : public vde_Tracker {
 public:
  void reset() override { restart(); }

  bool setRegion(const ets_IntRect& regionA) override;
  bool setScaleRange(float minA, float maxA) override;
  bool setRollRange(float startA, float extentA) override;
  bool setPanRange(float startA, float extentA) override;
  bool setTiltRange(float startA, float extentA) override;
  bool setSensitivity(float sensitivityA) override;

  ebs_ObjectRef detectorE;       // a vde_Detector
  vtr_Range detectionIntervalE;  // in seconds; the greater the quality, the shorter
  ets_IntRect regionE;           // of the images; empty for all
  vtr_Range scaleRangeE;         // as distances between two landmarks
  vtr_Range rollRangeE;          // in degrees, as the next two
  vtr_Range panRangeE;
  vtr_Range tiltRangeE;
  float detectorSensitivityE = 0;        // the user's
  float detectorSensitivityOffsetE = 0;  // the model's own
  float qualityE = 1;
  float smoothnessE = 0;
  float frameRateE = 30;  // of images without times

 protected:
  static constexpr double kNever = -std::numeric_limits<float>::max();

  struct Clock {
    double now = 0;
    double detectionTime = kNever;  // of the last detection
  };

  // The last fields of all these trackers, from the scale range on. Texts pad most labels to a width.
  void searchFields(ebs_Fields& fieldsA, size_t labelWidthA);
  // Forgets all tracks, as reset does.
  virtual void restart() const { clockE.reset(); }

  // Null when there is none; throws for an object of another class.
  vde_Detector* detector() const;
  // The present time, given that of the next image.
  double advance(double timeStampA) const;
  bool isDetectionDue() const { return clockE->now - clockE->detectionTime > detectionIntervalE.at(qualityE); }
  // Sets the ranges of the detector, which revisors change, and takes note of the time.
  void prepareDetection(vde_Detector& detectorA) const;
  // Throws unless the value is from 0 to 1.
  void checkPart(float valueA, const char* nameA, const char* functionA) const;

 private:
  mutable ert_Scratch<Clock> clockE;
};
