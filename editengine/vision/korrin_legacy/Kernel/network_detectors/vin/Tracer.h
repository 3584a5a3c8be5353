#pragma once

#include "foundation/ert/Scratch.h"
#include "mathematics/egp/SpatialGraph.h"
#include "network_detectors/vin/Net.h"
#include "patch_detectors/vlf/SearchLimit.h"
#include "patch_detectors/vlf/Tracer.h"

// What the tracers of this library are made of.

// What a stage adds to the confidence when its activity exceeds the threshold by so much: above 1 if it accepts.
inline float vin_stageConfidence(float marginA) {
  return marginA > 0 ? marginA + 1 : static_cast<float>(1 / (1 - double(marginA)));
}

// Counts a run of a network in a search, if there is one. The windows of a search overlap, so that even a small model
// could take days.
template <class Net>
void vin_countWork(const Net& netA, vlf_SearchLimit* limitA) {
  constexpr int32 kWorkPerStep = 5000;  // trained networks take a third of the limit at most
  if (limitA) limitA->count(ebs_toInt64(netA.work() / kWorkPerStep));
}

// A network of a tracer: its own, or one that several tracers share. Of the latter it has the name, an ebs_StringObj,
// and the network only while the data that holds it under this name is attached. In streams it is an ebs_ObjectRef.
class vin_TracerNet {
 public:
  // Takes a clone.
  vin_TracerNet& operator=(const ebs_Object& objectA);
  void release() { *this = vin_TracerNet(); }

  // Whether there is a network or a name.
  explicit operator bool() const { return bool(refE); }
  // Null without a network.
  const ebs_Object* ptr() const;
  // Null also for a network of another class.
  template <class Net>
  const Net* ptr() const {
    return dynamic_cast<const Net*>(ptr());
  }

  // See vlf_Tracer.
  void attachSharedData(const ebs_Object& sharedDataA);
  void detachSharedData(const ebs_Object& sharedDataA);

  esm_OutStream& write(esm_OutStream& outA) const { return refE.write(outA); }
  vin_TracerNet& read(esm_InStream& inA);

 private:
  ebs_ObjectRef refE;
  ert_Scratch<ebs_ObjectPtr> sharedE;
};

// Tracers that keep the landmarks and the pose for which they were trained.
class vin_Tracer : public vlf_Tracer {
 public:
  // Both throw when there are none.
  void getRefGraph(egp_SpatialGraph& graphA) const override;
  void getSpecs(vlf_Specs& specsA) const override;

  ebs_RefTo<egp_SpatialGraph> refGraphRefE;
  ebs_RefTo<vlf_Specs> specsRefE;
};

// Tracers whose verdict is an element of what a network answers.
class vin_JudgingTracer : public vin_Tracer {
 public:
  ebs_RefTo<ets_VectorMap> vecMapE;  // makes the answers of the network's result; may be empty
  int32 actIndexE = -1;              // the activity among the answers; -1 for none, which leaves the status as it is

 protected:
  // Runs a network of either family on the region of an image that begins at the offset.
  template <class Net>
  void ask(const Net& netA, const vin_Offset& offsetA, const typename Net::Image& imageA, ebs_ObjectStack& stackA,
           ets_FloatVec& answersA) const;
  // Throws when there is no such answer.
  float answer(const ets_FloatVec& answersA, int32 indexA) const;
  // Adds the activity to the way point, and accepts or rejects by what it then is.
  void judge(const ets_FloatVec& answersA, float rejThrA, vlf_WayPoint& wayPointA) const;
};
