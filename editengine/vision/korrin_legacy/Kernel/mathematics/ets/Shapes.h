#pragma once

#include "mathematics/ets/Rects.h"

// Polygons are closed: the last vertex connects to the first. They cannot be created by class, nor cloned.

class ets_FloatPolygon : public ets_Float2DVecArr {
  ebs_CLASS(ets_FloatPolygon, ":");
  using ets_Float2DVecArr::ets_Float2DVecArr;

  // Without vertices it runs from the greatest float to the lowest.
  ets_FloatRect boundingRect() const;
  // Positive when the vertices go counter-clockwise, where y points up.
  double area() const;
  // Points on an edge belong to the polygon on one of its sides: of several that cover a plane, one contains the point.
  bool inside(float xA, float yA) const;
};

class ets_IntPolygon : public ets_Int2DVecArr {
  ebs_CLASS(ets_IntPolygon, ":");
  using ets_Int2DVecArr::ets_Int2DVecArr;
  explicit ets_IntPolygon(const ets_IntRect& rectA);
  explicit ets_IntPolygon(const ets_FloatRect& rectA) : ets_IntPolygon(ets_IntRect(rectA)) {}
  // Coordinates are cut towards zero.
  explicit ets_IntPolygon(const ets_Float2DVecArr& arrA);
};

// The points start + t * direction.
struct ets_Line {
  ets_Line() = default;
  ets_Line(const ets_Double2DVec& startA, const ets_Double2DVec& directionA) : start(startA), direction(directionA) {}
  void set(const ets_Double2DVec& startA, const ets_Double2DVec& directionA) { *this = {startA, directionA}; }

  // The t of this line's point that lies on the other; the greatest float when the lines are parallel.
  double intersectionParam(const ets_Line& lineA) const;

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

  ets_Double2DVec start;
  ets_Double2DVec direction;
};

using ets_LineArr = ert_TmplArr<ets_Line>;

// A triangle of a mesh.
class ets_Triangle3D : public ebs_Object {
  ebs_CLASS(ets_Triangle3D);

  ets_Triangle3D() = default;
  ets_Triangle3D(const ets_Float3DVec& p1A, const ets_Float3DVec& p2A, const ets_Float3DVec& p3A)
      : p1(p1A), p2(p2A), p3(p3A) {}

  void fields(ebs_Fields& fieldsA) override;

  // The corners are those points that indexA names. Throws when there are no such points.
  void set(const ets_Float3DVecArr& pointsA, const ets_Int3DVec& indexA);
  void set(const ets_Float2DVecArr& pointsA, const ets_Int3DVec& indexA);
  // The same for points that lie as three floats each behind one another.
  void setFromFloats(const ebs_FloatArr& floatsA, const ets_Int3DVec& indexA);

  // Upright on the triangle; as long as twice its area.
  ets_Float3DVec normal() const { return (p2 - p1) ^ (p3 - p2); }

  // Of the triangle as seen along z.
  ets_FloatRect boundingRectXY() const;
  // Nothing lies inside a triangle without area.
  bool containsXY(const ets_Float2DVec& pA) const;

  ets_Float3DVec p1;
  ets_Float3DVec p2;
  ets_Float3DVec p3;
};
