#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "mathematics/egp/SpatialGraph.h"

class egp_ObjNode : public egp_SpatialNode {
  ebs_CLASS(egp_ObjNode);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { objectE.release(); }

  ebs_ObjectRef objectE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
  // Also takes over any other node; the object stays.
  bool convertFrom(const ebs_Object& objectA) override;
};

// A graph that carries an object at each landmark, such as a feature computed there.
class egp_ObjGraph : public egp_GraphOf<egp_ObjNode, egp_SpatialGraph> {
  ebs_CLASS(egp_ObjGraph);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void free() override;

  ebs_String objTagE;
  ebs_ObjectRef genericObjectRefE;  // new nodes take a copy
  ebs_ObjectRef globalObjectRefE;

 protected:
  // Without regard to the two objects of the graph itself.
  bool equals(const ebs_Object& objectA) const override;
  // Also takes over any other graph. The objects stay when its nodes and edges are the same.
  bool convertFrom(const ebs_Object& objectA) override;
  egp_NodePtr newNode() const override;
};
