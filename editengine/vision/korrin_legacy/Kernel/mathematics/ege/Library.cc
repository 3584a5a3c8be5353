#include "mathematics/ege/Library.h"

#include "mathematics/ege/RBFMap.h"
#include "mathematics/ets/Library.h"

ebs_Object* ege_create(uint32 classIdA) {
  ebs_Factory factory("ege", classIdA);
  factory.make<ege_BallCluster2D>();
  factory.make<ege_Cluster2D>();
  factory.make<ege_Cluster2DArr>();
  factory.make<ege_Cluster3D>();
  factory.make<ege_Cluster3DArr>();
  factory.make<ege_RBFMap2D>();
  factory.make<ege_RBFMap3D>();
  return factory.object();
}

void ege_initLib() { static const ebs_Library library("ege", ege_create, {ets_initLib}); }
