#include "mathematics/ege/Library.h"

#include "mathematics/ege/RBFMap.h"
#include "mathematics/ets/Library.h"

ebs_Object* ege_create(uint32 classIdA) {
  return ebs_createOneOf<ege_Cluster2D, ege_BallCluster2D, ege_Cluster3D, ege_Cluster3DArr, ege_Cluster2DArr,
                         ege_RBFMap2D, ege_RBFMap3D>("ege", classIdA);
}

void ege_initLib() { static const ebs_Library library("ege", ege_create, {ets_initLib}); }
