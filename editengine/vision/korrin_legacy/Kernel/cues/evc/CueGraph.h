#pragma once

#include "cues/evc/CueCollection.h"
#include "mathematics/ege/Clusters.h"

// Makes one similarity of those of a graph's nodes.
class evc_Integrator : public ebs_Object {
  ebs_ABSTRACT_CLASS(evc_Integrator);

  evc_Integrator() = default;
  evc_Integrator(const evc_Integrator&) = default;

  virtual float integrate(const ebs_FloatArr& simArrA) const = 0;
};

// What the training of a graph needs to know.
class evc_GraphTrainParam : public ebs_Object {
  ebs_ABSTRACT_CLASS(evc_GraphTrainParam);

  evc_GraphTrainParam() = default;
  evc_GraphTrainParam(const evc_GraphTrainParam&) = default;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// The landmarks of a face with a cue for each: what a face looks like there.
class evc_CueGraph : public evc_Cue {
  ebs_CLASS(evc_CueGraph);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  // Tag, integrator and image size stay.
  void free() override;

  // As many points as cues. Both throw when there are none.
  const ege_Cluster2D& cluster() const { return *clusterRefE; }
  const evc_CueCollection& cues() const { return *cueCollectionRefE; }

  ebs_ObjectPtr createTrafo(int32) const override { return cues().createTrafo(0); }

  ebs_String spatialTagE;
  ebs_RefTo<ege_Cluster2D> clusterRefE;
  ebs_RefTo<evc_CueCollection> cueCollectionRefE;
  ebs_RefTo<evc_Integrator> integratorRefE;
  ebs_IntArr idArrE;
  ebs_IntArr groupBitFieldArrE;  // of each node
  ebs_IntArr connectionArrE;
  int32 cueImageWidthE = 0;
  int32 cueImageHeightE = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override;
};

// A counting pointer to a cue graph of any class. Assigning an object that is none throws.
class evc_CueGraphPtr : public ert_TmplPtr<evc_CueGraph> {
 public:
  using ert_TmplPtr<evc_CueGraph>::ert_TmplPtr;
  evc_CueGraphPtr(const ert_TmplPtr<evc_CueGraph>& ptrA) : ert_TmplPtr<evc_CueGraph>(ptrA) {}

  evc_CueGraphPtr& operator=(const ebs_ObjectPtr& objectPtrA);
};
