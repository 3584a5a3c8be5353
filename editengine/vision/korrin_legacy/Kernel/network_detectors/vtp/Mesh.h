#pragma once

#include "mathematics/ege/RBFMap.h"
#include "mathematics/egp/SpatialGraph.h"

// A face in three dimensions: triangles between vertices, of which some are landmarks. x and y are those of an image, z
// is the depth: the tip of the nose has the smallest. The normal of a triangle (a, b, c) is (b - a) x (c - b) and
// points into the face; so those that the viewer sees have a normal with a positive z.
class vtp_Mesh : public ebs_Object {
  ebs_CLASS(vtp_Mesh);

  void fields(ebs_Fields& fieldsA) override;
  // Keeps the principal transform.
  void free() override;
  // Throws when a list has not one entry for each vertex, or names a vertex that is not there; all else relies on that.
  void checkIntegrity() const;

  // Each change to all vertices goes into the principal transform too.
  void translate(const ets_Float3DVec& offsetA);
  void transform(const ets_Float3DAlt& altA);
  void transformAbout(const ets_Float3DMat& matA, const ets_Float3DVec& centerA = {});
  void scaleAbout(float factorA, const ets_Float3DVec& centerA = {});
  void warpTransform(const ege_RBFMap3D& mapA);
  // Warps the mesh so that its landmarks lie on those of the graph, whose pose it takes. Returns the warp.
  ege_RBFMap3D warp(const egp_SpatialGraph& graphA);

  // The mean of the vertices; without any, 0.
  ets_Float3DVec center() const;
  // In x and y; without vertices it runs from the greatest float to the lowest.
  ets_FloatRect boundingRect() const;
  // Between two landmarks. Throws when one is missing.
  float distance(int32 id1A, int32 id2A) const;

  // The first triangle that faces the viewer and has the point inside; -1 when there is none.
  int32 triangleAt(const ets_Float2DVec& pA) const;
  // Whether at most one triangle has the edge.
  bool isBorderEdge(const ets_Int2DVec& edgeA) const;
  // The triangle on the other side of the face; false when there is none.
  bool symTriangle(const ets_Int3DVec& triangleA, ets_Int3DVec& mirroredA) const;
  // Whether two triangles that share an edge show the same side. Throws when they share none.
  static bool commonSurface(const ets_Int3DVec& t1A, const ets_Int3DVec& t2A);

  // The landmarks; with edges, all vertices and the sides of the triangles.
  egp_SpatialGraph toGraph(bool withEdgesA = false) const;

  // A new vertex on an edge or inside a triangle, which are divided there. Its id may be -1.
  void splitEdge(const ets_Int2DVec& edgeA, const ets_Float3DVec& posA, int32 idA);
  void splitTriangle(int32 indexA, const ets_Float3DVec& posA, int32 idA);
  // Removes the vertex with its triangles; the last vertex takes its place. False when there is no such vertex.
  bool removeVertex(int32 indexA);
  // Adds a triangle on the way from p1A, which must lie on the mesh, to p2A: one with a new vertex at p2A or, when that
  // lies on the mesh too, one that fills the gap between theirs. False when there is no place for it.
  bool extend(const ets_Float2DVec& p1A, const ets_Float2DVec& p2A, int32 idA);

  ets_Float3DVecArr posArrE;
  ebs_IntArr idArrE;          // for each vertex the id of its landmark, or -1
  ebs_IntArr symMapE;         // and the vertex on the other side of the face, or -1
  ets_Int3DVecArr triagArrE;  // the vertices of each triangle
  // From the mesh as its model has it to where it is now.
  ets_Float3DAlt principalAltE;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

  // All that changes the number of vertices goes through these two, so that derived classes can keep lists of their
  // own. Returns the index of the new vertex.
  virtual int32 addVertex(const ets_Float3DVec& posA, int32 idA);
  // Moves the last vertex to the place of another.
  virtual void replaceByLastVertex(int32 indexA);

 private:
  bool closeGap(const ets_Int3DVec& t1A, const ets_Int3DVec& t2A);
};
