#include "mathematics/egp/ObjGraph.h"

void egp_ObjNode::fields(ebs_Fields& fieldsA) {
  egp_SpatialNode::fields(fieldsA);
  fieldsA.value(objectE);
}

bool egp_ObjNode::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const egp_ObjNode*>(&objectA);
  return egp_SpatialNode::equals(objectA) && (!other || objectE == other->objectE);
}

bool egp_ObjNode::convertFrom(const ebs_Object& objectA) {
  const auto* const node = dynamic_cast<const egp_SpatialNode*>(&objectA);
  if (!node) return egp_SpatialNode::convertFrom(objectA);
  egp_SpatialNode::operator=(*node);
  return true;
}

void egp_ObjGraph::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(102, staticClassId());
  tagField(fieldsA, "raw tag = ", rawTagE);
  tagField(fieldsA, "spatial tag = ", spatialTagE);
  tagField(fieldsA, "obj tag = ", objTagE);
  fieldsA("principal matrix = ", principalMatE);
  numberedFields(fieldsA, "\nnode index ");
  fieldsA("generic object ref = ", genericObjectRefE, 101);
  fieldsA("global object ref = ", globalObjectRefE, 102);
}

void egp_ObjGraph::init() const {
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (node(i).objectE) node(i).objectE->init();
  }
}

void egp_ObjGraph::free() {
  egp_SpatialGraph::free();
  objTagE.clear();
}

bool egp_ObjGraph::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const egp_ObjGraph*>(&objectA);
  if (!egp_SpatialGraph::equals(objectA) || !other) return egp_SpatialGraph::equals(objectA);
  if (objTagE != other->objTagE) return false;
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (!(node(i).objectE == other->node(i).objectE)) return false;
  }
  return true;
}

bool egp_ObjGraph::convertFrom(const ebs_Object& objectA) {
  const auto* const graph = dynamic_cast<const egp_SpatialGraph*>(&objectA);
  if (!graph) return egp_SpatialGraph::convertFrom(objectA);
  egp_SpatialGraph::operator=(*graph);
  return true;
}

egp_NodePtr egp_ObjGraph::newNode() const {
  const auto node = ert_make<egp_ObjNode>();
  node->objectE = genericObjectRefE;
  return node;
}
