/*
 * Keeps a triangle mesh in parallel vertex arrays, moves it, and edits it without breaking its
 * indices. Position, id and mirror vertex share one index, to which the triangles and the mirror
 * map refer, so vertices are added and removed in all three arrays together. Transforms carry
 * principalAltE along with the positions, and warp lays the mesh on the landmarks of a graph. The
 * direction in which the corners of a triangle run tells its front side: triangleAt finds front
 * sides only, and splitting or extending keeps the direction.
 */
#include "network_detectors/vtp/Mesh.h"

#include <array>

namespace {

std::array<int32, 3> corners(const ets_Int3DVec& triangleA) { return {triangleA.x, triangleA.y, triangleA.z}; }

// The edges, in the direction in which they run round the triangle.
std::array<ets_Int2DVec, 3> edges(const ets_Int3DVec& t) {
  return {ets_Int2DVec(t.x, t.y), ets_Int2DVec(t.y, t.z), ets_Int2DVec(t.z, t.x)};
}

bool hasCorner(const ets_Int3DVec& t, int32 indexA) { return t.x == indexA || t.y == indexA || t.z == indexA; }

// The direction of the edge does not matter here, unlike in commonSurface.
bool hasEdge(const ets_Int3DVec& t, const ets_Int2DVec& edgeA) {
  return hasCorner(t, edgeA.x) && hasCorner(t, edgeA.y);
}

void replaceCorner(ets_Int3DVec& t, int32 oldA, int32 newA) {
  for (int32* const corner : {&t.x, &t.y, &t.z}) {
    if (*corner == oldA) *corner = newA;
  }
}

// Removes an element without shifting the others, at the price of their order. The array must not
// be empty; the last element may remove itself.
template <class Type>
void replaceByLast(ert_TmplArr<Type>& arrA, int32 indexA) {
  arrA[indexA] = arrA[arrA.size() - 1];
  arrA.size(arrA.size() - 1, true);
}

}  // namespace

void vtp_Mesh::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("pos arr =       ", posArrE);
    fieldsA("id arr =        ", idArrE);
    fieldsA("sym map =       ", symMapE);
    fieldsA("triag arr =     ", triagArrE);
    fieldsA("principal alt = ", principalAltE);
  });
  // Other methods use corners and mirror vertices as indices without a check, so bad ones have to
  // be caught on reading.
  if (fieldsA.reading()) checkIntegrity();
}

void vtp_Mesh::free() {
  posArrE.free();
  idArrE.free();
  symMapE.free();
  triagArrE.free();
}

void vtp_Mesh::checkIntegrity() const {
  constexpr char kSignature[] = "void vtp_Mesh::checkIntegrity() const";
  const int32 size = posArrE.size();
  if (idArrE.size() != size || symMapE.size() != size) {
    throw ert_Error("%s:\n%i vertices have %i ids and %i mirror vertices", kSignature, size, idArrE.size(),
                    symMapE.size());
  }
  // Only the upper end is checked, since a negative entry marks a vertex without a mirror vertex.
  // An empty array has no maximum to ask for.
  if (size > 0 && symMapE.max() >= size) {
    throw ert_Error("%s:\nmirror vertex '%i' out of range [0, %i)", kSignature, symMapE.max(), size);
  }
  for (const ets_Int3DVec& triangle : triagArrE) {
    for (const int32 corner : corners(triangle)) {
      if (corner < 0 || corner >= size) {
        throw ert_Error("%s:\ncorner '%i' of a triangle out of range [0, %i)", kSignature, corner, size);
      }
    }
  }
}

void vtp_Mesh::translate(const ets_Float3DVec& offsetA) {
  for (ets_Float3DVec& position : posArrE) position += offsetA;
  principalAltE.vecE += offsetA;
}

void vtp_Mesh::transform(const ets_Float3DAlt& altA) {
  for (ets_Float3DVec& position : posArrE) position = altA.map(position);
  // altA stands on the left because it is applied after the transform that the mesh already has.
  principalAltE = altA * principalAltE;
}

void vtp_Mesh::transformAbout(const ets_Float3DMat& matA, const ets_Float3DVec& centerA) {
  // The shift keeps centerA in place: at a factor of 2 about x = 10 it is 10 - 20 = -10, and 10
  // maps to 20 - 10 = 10.
  transform({matA, centerA - matA.map(centerA)});
}

void vtp_Mesh::scaleAbout(float factorA, const ets_Float3DVec& centerA) {
  transformAbout(ets_Float3DMat::identity() * factorA, centerA);
}

void vtp_Mesh::warpTransform(const ege_RBFMap3D& mapA) {
  for (ets_Float3DVec& position : posArrE) position = mapA.map(position);
  // Only the linear part of the map and its shift can be taken over here, as principalAltE cannot
  // hold the local bending.
  principalAltE = mapA.alt() * principalAltE;
}

// Vertices whose id is in the graph become pairs of source and destination; the others are carried
// along by the map between them. The two clusters must be filled in step, since points belong
// together by their order.
ege_RBFMap3D vtp_Mesh::warp(const egp_SpatialGraph& graphA) {
  ege_Cluster3D source, destination;
  for (int32 i = 0; i < idArrE.size(); ++i) {
    const int32 node = idArrE[i] == -1 ? -1 : graphA.nodeIndex(idArrE[i]);
    if (node < 0) continue;
    source.add(posArrE[i]);
    destination.add(graphA.node(node).posE);
  }
  ege_RBFMap3D map;
  map.setType(ege_RBF_LINEAR);
  map.setAltType(ets_RIGID);
  map.setSrcCluster(source);
  map.setDstCluster(destination);
  warpTransform(map);
  // Replaces what warpTransform has just set: the mesh takes the pose and the centre of the graph
  // itself.
  principalAltE = {graphA.principalMatE, graphA.center()};
  return map;
}

ets_Float3DVec vtp_Mesh::center() const {
  ets_Double3DVec sum;
  for (const ets_Float3DVec& position : posArrE) sum += position;
  // The sum is kept in double precision for large meshes, and an empty mesh divides by 1 instead
  // of 0.
  return ets_Float3DVec(sum * (1.0 / std::max(posArrE.size(), 1)));
}

ets_FloatRect vtp_Mesh::boundingRect() const { return ets_FloatPolygon(posArrE).boundingRect(); }

float vtp_Mesh::distance(int32 id1A, int32 id2A) const {
  constexpr char kSignature[] = "float vtp_Mesh::distance( int32 id1A, int32 id2A ) const";
  const int32 index1 = idArrE.index(id1A), index2 = idArrE.index(id2A);
  if (index1 == idArrE.size()) throw ert_Error("%s:\nid1 (%i) not in mesh", kSignature, id1A);
  if (index2 == idArrE.size()) throw ert_Error("%s:\nid2 (%i) not in mesh", kSignature, id2A);
  return static_cast<float>((posArrE[index1] - posArrE[index2]).norm());
}

// Triangles that face away are passed over. Where several front sides overlap, the first in the
// array wins, not the nearest.
int32 vtp_Mesh::triangleAt(const ets_Float2DVec& pA) const {
  ets_Triangle3D triangle;
  for (int32 i = 0; i < triagArrE.size(); ++i) {
    triangle.set(posArrE, triagArrE[i]);
    if (triangle.normal().z > 0 && triangle.containsXY(pA)) return i;
  }
  return -1;
}

// An edge inside the surface belongs to two triangles, one at the border to a single one. An edge
// that no triangle has counts as border too.
bool vtp_Mesh::isBorderEdge(const ets_Int2DVec& edgeA) const {
  return std::count_if(triagArrE.begin(), triagArrE.end(),
                       [&](const ets_Int3DVec& triangle) { return hasEdge(triangle, edgeA); }) <= 1;
}

// mirroredA is written only when all three corners have a mirror vertex, and keeps their order.
bool vtp_Mesh::symTriangle(const ets_Int3DVec& triangleA, ets_Int3DVec& mirroredA) const {
  const ets_Int3DVec mirrored(symMapE[triangleA.x], symMapE[triangleA.y], symMapE[triangleA.z]);
  if (mirrored.x < 0 || mirrored.y < 0 || mirrored.z < 0) return false;
  mirroredA = mirrored;
  return true;
}

// Triangles (0,1,2) and (2,1,3) run their common edge as 1-2 and 2-1, which gives true. (0,1,2)
// and (1,2,3) both run it as 1-2, which gives false.
bool vtp_Mesh::commonSurface(const ets_Int3DVec& t1A, const ets_Int3DVec& t2A) {
  // On one surface the triangles on both sides of an edge run it in opposite directions.
  bool isOpposite = false;
  for (const ets_Int2DVec& edge1 : edges(t1A)) {
    for (const ets_Int2DVec& edge2 : edges(t2A)) {
      if (edge1 == edge2) return false;
      isOpposite |= edge1 == ets_Int2DVec(edge2.y, edge2.x);
    }
  }
  if (isOpposite) return true;
  throw ert_Error("%s:\ntriangles (%i,%i,%i) and (%i,%i,%i) have no common edge",
                  "bool vtp_Mesh::commonSurface( const ets_Int3DVec& t1A, const ets_Int3DVec& t2A )", t1A.x, t1A.y,
                  t1A.z, t2A.x, t2A.y, t2A.z);
}

egp_SpatialGraph vtp_Mesh::toGraph(bool withEdgesA) const {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < posArrE.size(); ++i) {
    // With edges every vertex becomes a node, even without an id, because the edges below use
    // vertex indices as node indices.
    if (idArrE[i] < 0 && !withEdgesA) continue;
    egp_SpatialNode& node = graph.addNode();
    node.idE = idArrE[i];
    node.posE = posArrE[i];
  }
  if (withEdgesA) {
    for (const ets_Int3DVec& triangle : triagArrE) {
      for (const ets_Int2DVec& edge : edges(triangle)) graph.addEdge(edge.x, edge.y);
    }
  }
  graph.principalMatE = principalAltE.matE;
  return graph;
}

int32 vtp_Mesh::addVertex(const ets_Float3DVec& posA, int32 idA) {
  posArrE.append(posA);
  idArrE.append(idA);
  symMapE.append(-1);
  return posArrE.size() - 1;
}

// Triangles and mirror entries that refer to the moved vertex are left for the caller to correct,
// as removeVertex does.
void vtp_Mesh::replaceByLastVertex(int32 indexA) {
  replaceByLast(posArrE, indexA);
  replaceByLast(idArrE, indexA);
  replaceByLast(symMapE, indexA);
}

// Each triangle at the edge becomes two: splitting 0-1 of (0,1,2) at the new vertex 3 leaves
// (3,1,2) in place and appends (0,3,2). Exchanging single corners keeps the direction.
void vtp_Mesh::splitEdge(const ets_Int2DVec& edgeA, const ets_Float3DVec& posA, int32 idA) {
  const int32 vertex = addVertex(posA, idA);
  // The count is taken before the loop, so the appended halves are not visited.
  for (int32 i = 0, count = triagArrE.size(); i < count; ++i) {
    if (!hasEdge(triagArrE[i], edgeA)) continue;
    triagArrE.append(triagArrE[i]);
    replaceCorner(triagArrE[i], edgeA.x, vertex);
    replaceCorner(triagArrE[triagArrE.size() - 1], edgeA.y, vertex);
  }
}

void vtp_Mesh::splitTriangle(int32 indexA, const ets_Float3DVec& posA, int32 idA) {
  const int32 vertex = addVertex(posA, idA);
  // The copy is needed because the entry is overwritten first. With the new vertex 3, (0,1,2)
  // becomes (3,1,2), (0,3,2) and (0,1,3), all in the old direction.
  const ets_Int3DVec triangle = triagArrE[indexA];
  triagArrE[indexA].x = vertex;
  triagArrE.append({triangle.x, vertex, triangle.z});
  triagArrE.append({triangle.x, triangle.y, vertex});
}

bool vtp_Mesh::removeVertex(int32 indexA) {
  if (indexA < 0 || indexA >= posArrE.size()) return false;
  for (int32 i = 0; i < triagArrE.size();) {
    if (hasCorner(triagArrE[i], indexA)) {
      // The index stays, because the triangle moved here from the end has not been looked at yet.
      replaceByLast(triagArrE, i);
    } else {
      ++i;
    }
  }
  // This has to come before the last vertex moves to indexA, or its mirror partner would lose the
  // link as well.
  symMapE.replace(indexA, -1);
  replaceByLastVertex(indexA);
  // The new size is the old index of the moved vertex. Removing 1 of 5 vertices moves vertex 4 to
  // 1, so references to 4 become 1.
  const int32 moved = posArrE.size();
  symMapE.replace(moved, indexA);
  for (ets_Int3DVec& triangle : triagArrE) replaceCorner(triangle, moved, indexA);
  return true;
}

// p1A must lie in a front triangle. If p2A lies in one too, the gap between them is closed;
// otherwise a new vertex at p2A is joined to the border edge that the way crosses. A result of
// false leaves the mesh unchanged.
bool vtp_Mesh::extend(const ets_Float2DVec& p1A, const ets_Float2DVec& p2A, int32 idA) {
  const int32 index1 = triangleAt(p1A), index2 = triangleAt(p2A);
  if (index1 < 0) return false;
  const ets_Int3DVec t1 = triagArrE[index1];
  if (index2 >= 0) return closeGap(t1, triagArrE[index2]);

  // The way crosses the line of an edge at the fraction s1 / s2 of its length, and leaves the triangle there when both
  // are negative.
  const ets_Int2DVec start(p1A), way(p2A - p1A);
  const ets_Float2DVec across(ets_Int2DVec(way.y, -way.x));
  for (const ets_Int2DVec& edge : edges(t1)) {
    const ets_Float2DVec e0 = posArrE[edge.x].xy(), e1 = posArrE[edge.y].xy();
    // For an edge from (0,0) to (10,0) and a way from (4,5) to (4,-5), across is (-10,0), s1 is
    // -40 and s2 is -100: the way crosses at 0.4 of the edge.
    const double s1 = ets_Float2DVec(start - ets_Int2DVec(e0)) * across, s2 = (e1 - e0) * across;
    if (!(s2 < s1 && s1 < 0) || !isBorderEdge(edge)) continue;
    // The new vertex lies in the plane of the triangle.
    ets_Triangle3D triangle;
    triangle.set(posArrE, t1);
    const ets_Float3DVec n = triangle.normal(), a = triangle.p1;
    // Solves the equation of the plane for z. The division holds because triangleAt returns only
    // triangles whose normal has a positive z.
    const float z = a.z + (n.x * (a.x - p2A.x) + n.y * (a.y - p2A.y)) / n.z;
    const int32 vertex = addVertex({p2A.x, p2A.y, z}, idA);
    // The edge is taken in reverse, so the new triangle faces the same way as its neighbour.
    triagArrE.append({edge.y, edge.x, vertex});
    return true;
  }
  return false;
}

// Joins two triangles that have one corner in common by a third, if their sides next to the gap are free.
bool vtp_Mesh::closeGap(const ets_Int3DVec& t1A, const ets_Int3DVec& t2A) {
  const auto c1 = corners(t1A), c2 = corners(t2A);
  const auto isShared = [&](int32 cornerA) { return hasCorner(t2A, cornerA); };
  // Two common corners would mean that the triangles already meet at an edge, and three that they
  // are the same.
  if (std::count_if(c1.begin(), c1.end(), isShared) != 1) return false;
  const int32 shared = *std::find_if(c1.begin(), c1.end(), isShared);
  const auto freeNeighbour = [&](const std::array<int32, 3>& cornersA) {
    int32 found = -1;
    for (const int32 corner : cornersA) {
      // If both edges at the shared corner are free, the later corner of the triangle is taken.
      if (corner != shared && isBorderEdge({corner, shared})) found = corner;
    }
    return found;
  };
  const int32 x1 = freeNeighbour(c1), x2 = freeNeighbour(c2);
  if (x1 < 0 || x2 < 0 || x1 == x2) return false;
  ets_Int3DVec gap(shared, x1, x2);
  // The gap has an edge in common with each triangle, so commonSurface does not throw here.
  // Swapping two corners turns its direction to suit the first triangle; if it then does not suit
  // the second, the two face different ways and are not joined.
  if (!commonSurface(t1A, gap)) std::swap(gap.y, gap.z);
  if (!commonSurface(t2A, gap)) return false;
  triagArrE.append(gap);
  return true;
}
