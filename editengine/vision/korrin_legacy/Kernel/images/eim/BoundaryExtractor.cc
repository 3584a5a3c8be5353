#include "images/eim/BoundaryExtractor.h"

eim_BoundaryExtractor::eim_BoundaryExtractor() : kernelE(3, 3) {
  kernelE.fill(-0.125f);
  kernelE.row(1)[1] = 1;
}

void eim_BoundaryExtractor::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("max arc error = ", maxArcErrorE);
}
