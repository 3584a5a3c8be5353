#pragma once

#include "mathematics/egp/SpatialGraph.h"

// The distance between two landmarks, such as the eyes, which tells the size of a face.
class vde_RefDistance : public ebs_Object {
  ebs_CLASS(vde_RefDistance);

  vde_RefDistance() = default;
  vde_RefDistance(int32 id1A, int32 id2A, float valueA) { set(id1A, id2A, valueA); }

  void fields(ebs_Fields& fieldsA) override;
  void set(int32 id1A, int32 id2A, float valueA);

  // In the graph's three dimensions; -1 when it lacks one of the nodes, or both are the same.
  float distance(const egp_SpatialGraph& graphA) const;
  // The factor that gives the graph this distance. Throws, with the signature, when there is none.
  float scaleOf(const egp_SpatialGraph& graphA, const char* signatureA) const;

  int32 id1E = 0;
  int32 id2E = 1;
  float valueE = 0;  // what the distance is meant to be
};
