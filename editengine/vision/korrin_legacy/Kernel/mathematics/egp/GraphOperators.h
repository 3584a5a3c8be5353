#pragma once

#include "mathematics/egp/SpatialGraph.h"

// What compares, aligns, joins and changes graphs. Models choose among them by class.

// The likeness of two graphs, from 0 to 1.
class egp_GraphMetric : public ebs_Object {
  ebs_ABSTRACT_CLASS(egp_GraphMetric);

  virtual float sim(const egp_Graph& graph1A, const egp_Graph& graph2A) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// egp_graphSim; throws unless both are egp_SpatialGraph.
class egp_StdGraphMetric : public egp_GraphMetric {
  ebs_CLASS(egp_StdGraphMetric);

  void fields(ebs_Fields& fieldsA) override;
  float sim(const egp_Graph& graph1A, const egp_Graph& graph2A) const override;
};

// The transform that carries a graph onto another.
class egp_RigidFit : public ebs_Object {
  ebs_ABSTRACT_CLASS(egp_RigidFit);

  virtual ets_Float3DAlt alt(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

class egp_StdRigidFit : public egp_RigidFit {
  ebs_CLASS(egp_StdRigidFit);

  void fields(ebs_Fields& fieldsA) override;
  // Throws when only the source is limited.
  ets_Float3DAlt alt(const egp_SpatialGraph& srcA, const egp_SpatialGraph& dstA) const override;

  // Whether the positions of a graph count in x and y only.
  bool limitSrcToXYE = false;
  bool limitDstToXYE = false;

 protected:
  bool equals(const ebs_Object& objectA) const override { return ebs_Object::equals(objectA); }
};

// Joins the landmarks of two graphs.
class egp_GraphMerger : public ebs_Object {
  ebs_ABSTRACT_CLASS(egp_GraphMerger);

  virtual egp_SpatialGraph merge(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Changes a graph.
class egp_GraphOperator : public ebs_Object {
  ebs_ABSTRACT_CLASS(egp_GraphOperator);

  virtual void process(egp_SpatialGraph& graphA) const = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
