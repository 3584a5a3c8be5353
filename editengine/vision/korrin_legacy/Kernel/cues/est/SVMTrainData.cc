#include "cues/est/SVMTrainData.h"

void est_SVMTrainParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("smb = ", smbE);
  fieldsA("tol = ", tolE);
  fieldsA("eps = ", epsE);
  fieldsA("cache matrix = ", cacheMatrixE);
  fieldsA("max iterations = ", maxIterationsE);
}

void est_SVMTrainData::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("kernel ref =    ", kernelRefE);
  fieldsA("train param =   ", trainParamE);
  fieldsA("vec arr =       ", vecArrE);
  fieldsA("cls arr =       ", clsArrE);
  fieldsA("alp arr =       ", alpArrE);
  fieldsA("err arr =       ", errArrE);
  fieldsA("max err ind =   ", maxErrIndE);
  fieldsA("min err ind =   ", minErrIndE);
  fieldsA("rnd seed =      ", rndSeedE);
  fieldsA("kernel matrix = ", kernelMatrixE);
  fieldsA("thr = ", thrE);
}

void est_SVMTrainData::free() {
  est_SVMTrainData empty;
  empty.trainParamE = trainParamE;
  *this = empty;
}
