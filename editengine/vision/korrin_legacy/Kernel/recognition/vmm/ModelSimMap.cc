#include "recognition/vmm/ModelSimMap.h"

void vmm_LogSizeSimMap::fields(ebs_Fields& fieldsA) {
  constexpr char kCheck[] = "void vmm_LogSizeSimMap::checkConsistency() const";
  if (fieldsA.writing()) mapE.checkConsistency(kCheck);
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("cluster size cap = ", mapE.clusterSizeCapE);
    fieldsA("a =                ", mapE.aE);
    fieldsA("b =                ", mapE.bE);
    fieldsA("t min =            ", mapE.tMinE);
    fieldsA("t max =            ", mapE.tMaxE);
  });
  if (fieldsA.reading()) mapE.checkConsistency(kCheck);
}
