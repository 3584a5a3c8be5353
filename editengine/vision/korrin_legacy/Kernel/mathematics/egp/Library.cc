#include "mathematics/egp/Library.h"

#include "mathematics/ege/Library.h"
#include "mathematics/egp/GraphOperators.h"
#include "mathematics/egp/ObjGraph.h"

ebs_Object* egp_create(uint32 classIdA) {
  ebs_Factory factory("egp", classIdA);
  factory.make<egp_ObjGraph>();
  factory.make<egp_ObjNode>();
  factory.make<egp_RawGraph>();
  factory.make<egp_RawNode>();
  factory.make<egp_SpatialGraph>();
  factory.make<egp_SpatialNode>();
  factory.make<egp_StdGraphMetric>();
  factory.make<egp_StdRigidFit>();
  return factory.object();
}

void egp_initLib() { static const ebs_Library library("egp", egp_create, {ege_initLib}); }
