#include "tracking/vde/RefDistance.h"

#include "foundation/ebs/Fields.h"

void vde_RefDistance::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("id1 =  ", id1E);
  fieldsA("id2 =  ", id2E);
  fieldsA("value = ", valueE);
}

void vde_RefDistance::set(int32 id1A, int32 id2A, float valueA) {
  id1E = id1A;
  id2E = id2A;
  valueE = valueA;
}

float vde_RefDistance::distance(const egp_SpatialGraph& graphA) const {
  const int32 index1 = graphA.nodeIndex(id1E), index2 = graphA.nodeIndex(id2E);
  if (index1 < 0 || index2 < 0 || index1 == index2) return -1;
  return static_cast<float>((graphA.node(index1).posE - graphA.node(index2).posE).norm());
}

float vde_RefDistance::scaleOf(const egp_SpatialGraph& graphA, const char* signatureA) const {
  const float distance = this->distance(graphA);
  if (distance > 0 && valueE > 0) return valueE / distance;
  throw ert_Error("%s:\nthe reference graph has no distance between its nodes %i and %i", signatureA, id1E, id2E);
}
