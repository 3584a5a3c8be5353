#include "cues/est/Estimates.h"

void est_LinearEstimator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
}

void est_FloatLinEstResult::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("in offset vector =  ", inOffsetVecE);
  fieldsA("out offset vector = ", outOffsetVecE);
  fieldsA("matrix =            ", matrixE);
}

bool est_FloatLinEstResult::equals(const ebs_Object& objectA) const {
  const auto* const other = dynamic_cast<const est_FloatLinEstResult*>(&objectA);
  return other && inOffsetVecE.isApproxEqual(other->inOffsetVecE) &&
         outOffsetVecE.isApproxEqual(other->outOffsetVecE) && matrixE == other->matrixE;
}

bool est_FloatLinEstResult::convertFrom(const ebs_Object& objectA) {
  throw ert_Error("ebs_Object& est_FloatLinEstResult::operator=( const ebs_Object& objectA ): cannot assign class '%s'",
                  objectA.classId().name());
}

void est_LDA::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("size arr =        ", sizeArrE);
  fieldsA("avg =             ", avgE);
  fieldsA("avg arr =         ", avgArrE);
  fieldsA("sb mat =          ", sbMatE);
  fieldsA("sw mat =          ", swMatE);
  fieldsA("eigen value arr = ", eigenValueArrE);
  fieldsA("eigen vector mat = ", eigenVectorMatE);
}

void est_ICA::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("number of basis retained = ", basisRetainedE);
  fieldsA("number of ICA =            ", componentsE);
  fieldsA("method =                   ", methodE);
  fieldsA("maximum number of iterations per try = ", maxIterationsE);
  fieldsA("maximum number of tries =  ", maxTriesE);
  fieldsA("epsilon =\t\t\t\t\t", epsilonE);
}
