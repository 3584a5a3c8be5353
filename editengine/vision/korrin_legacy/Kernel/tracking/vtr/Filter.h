#pragma once

#include <array>
#include <numbers>

#include "foundation/ebs/ObjectRef.h"
#include "mathematics/egp/SpatialGraph.h"
#include "tracking/vtr/ScalarFilter.h"

// Smooths the landmarks of a tracked face over time. What it has learnt of the face is working state, as in
// vtr_ScalarFilter.
class vtr_Filter : public ebs_Object {
  ebs_ABSTRACT_CLASS(vtr_Filter);

  vtr_Filter() = default;
  vtr_Filter(const vtr_Filter&) = default;

  // Begins with another face, or with the same one found anew.
  virtual void reset() const {}
  // Makes outGraphA, which may be inGraphA, the smoothed landmarks of the next image, and returns their confidence.
  virtual float process(float confidenceA, double timeStampA, const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const = 0;
  // The same in place, for trackers. When smoothed landmarks are no more alike to the measured ones than minSimA, these
  // stay, and the filter begins anew, as it does while there is no confidence.
  void smooth(float confidenceA, double timeA, float minSimA, egp_SpatialGraph& graphA) const;
  // The landmarks to expect at a time, and their confidence: 0 before the first image.
  virtual float predict(double timeA, egp_SpatialGraph& outGraphA) const = 0;
  // From 0, which follows each image exactly. Begins anew.
  virtual void smoothness(float) {}
};

// What both filters below have in common: they lay a reference graph onto the landmarks, smooth the parameters of its
// pose one by one, and give back the reference graph in the smoothed pose. Landmarks that tell no pose, as when they
// all lie in one place, pass unchanged.
class vtr_PoseFilter : public vtr_Filter {
 public:
  enum Parameter : int32 { X, Y, LOG_SCALE, ROLL, PAN, TILT };

  void reset() const override { stateE.reset(); }
  float process(float confidenceA, double timeStampA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  float predict(double timeA, egp_SpatialGraph& outGraphA) const override;
  void smoothness(float smoothnessA) override;

  ebs_RefTo<egp_SpatialGraph> refGraphE;  // required
  // By parameter. One without a filter is taken as it is measured.
  std::array<ebs_RefTo<vtr_ScalarFilter>, TILT + 1> filtersE;
  float smoothnessE = 1;

 protected:
  using Pose = std::array<float, TILT + 1>;

  // The fields, with the filters up to a parameter.
  void poseFields(ebs_Fields& fieldsA, Parameter lastA);

  // The pose in which the reference lies on the landmarks; false when they tell none.
  virtual bool measure(const egp_SpatialGraph& refA, const egp_SpatialGraph& graphA, Pose& poseA) const = 0;
  virtual ets_Float3DMat rotation(const Pose& poseA) const = 0;
  // A full turn in the unit of the pose's angles.
  virtual float fullTurn() const = 0;

 private:
  struct State {
    bool isStarted = false;
    float confidence = 0;
    Pose pose = {};
  };

  // The reference graph with its centre at 0.
  egp_SpatialGraph reference(const char* functionA) const;
  void place(const Pose& poseA, egp_SpatialGraph& graphA) const;

  mutable ert_Scratch<State> stateE;
};

// Smooths the pose in space, with angles in degrees.
class vtr_RigidFilter : public vtr_PoseFilter {
  ebs_CLASS(vtr_RigidFilter);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  bool measure(const egp_SpatialGraph& refA, const egp_SpatialGraph& graphA, Pose& poseA) const override;
  ets_Float3DMat rotation(const Pose& poseA) const override;
  float fullTurn() const override { return 360; }
};

// Smooths the pose in the image plane, with the roll in radians; there is no pan and no tilt.
class vtr_RigidPlanarFilter : public vtr_PoseFilter {
  ebs_CLASS(vtr_RigidPlanarFilter);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  bool measure(const egp_SpatialGraph& refA, const egp_SpatialGraph& graphA, Pose& poseA) const override;
  ets_Float3DMat rotation(const Pose& poseA) const override;
  float fullTurn() const override { return 2 * std::numbers::pi_v<float>; }
};
