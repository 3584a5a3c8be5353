#include "mathematics/egp/Library.h"

#include "mathematics/ege/Library.h"
#include "mathematics/egp/GraphOperators.h"
#include "mathematics/egp/ObjGraph.h"

ebs_Object* egp_create(uint32 classIdA) {
  return ebs_createOneOf<egp_RawGraph, egp_RawNode, egp_SpatialGraph, egp_SpatialNode, egp_ObjGraph, egp_ObjNode,
                         egp_StdGraphMetric, egp_StdRigidFit>("egp", classIdA);
}

void egp_initLib() { static const ebs_Library library("egp", egp_create, {ege_initLib}); }
