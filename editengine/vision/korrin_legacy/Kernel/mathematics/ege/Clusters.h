#pragma once

#include "mathematics/ets/Alt.h"

class egr_Graphics;

// Sets of points: the positions of landmarks, of sampling points, of the vertices of a mesh. Their order matters: point
// i of one set corresponds to point i of another. Angles are in radians.

template <class Vec, class Map>
class ege_Object : public ebs_Object {
 public:
  virtual Vec center() const = 0;
  virtual void translate(const Vec& offsetA) = 0;
  virtual void scale(float factorA, const Vec& centerA) = 0;
  virtual void transform(const Map& mapA) = 0;
  // Draws x and y, moved by the offset.
  virtual void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const = 0;
};

class ege_Object2D : public ege_Object<ets_Float2DVec, ets_VectorMap2D> {
  ebs_ABSTRACT_CLASS(ege_Object2D);

  virtual void rotate(float angleA, const ets_Float2DVec& centerA) = 0;
  // Becomes objectA as it lies in the section sectionA of its image after that was scaled to widthA x heightA.
  virtual void rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) = 0;
  // The way back.
  virtual void invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) = 0;
};

class ege_Object3D : public ege_Object<ets_Float3DVec, ets_VectorMap3D> {
  ebs_ABSTRACT_CLASS(ege_Object3D);

  void fields(ebs_Fields& fieldsA) override;
};

// What the sets of two and three dimensions have in common, beside all that ert_TmplArr offers.
template <class Self, class Object, class Vec, class Map>
class ege_Cluster : public Object, public ert_TmplArr<Vec> {
 public:
  using value_type = Vec;
  using iterator = Vec*;
  using const_iterator = const Vec*;

  void free() override { this->clear(); }

  int32 size() const { return ert_TmplArr<Vec>::size(); }
  // Keeps the points while they fit the block; otherwise all become 0.
  virtual void size(int32 sizeA) { ert_TmplArr<Vec>::size(sizeA); }
  virtual void add(const Vec& pointA) { this->append(pointA); }
  // All points of another set, which may be this one.
  virtual void add(const Self& clusterA);
  // Point indexA becomes point srcIndexA of the other set.
  virtual void set(int32 indexA, const Self& clusterA, int32 srcIndexA) { (*this)[indexA] = clusterA[srcIndexA]; }

  // Of an empty set 0.
  Vec center() const override;
  void translate(const Vec& offsetA) override;
  void scale(float factorA, const Vec& centerA) override;
  void transform(const Map& mapA) override;
  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const override;

 protected:
  // Whether the classes are the same and all coordinates exactly equal.
  bool equals(const ebs_Object& objectA) const override;
};

class ege_Cluster3D;

// Also takes x and y of an ege_Cluster3D.
class ege_Cluster2D : public ege_Cluster<ege_Cluster2D, ege_Object2D, ets_Float2DVec, ets_VectorMap2D> {
  ebs_CLASS(ege_Cluster2D, ":");

  ege_Cluster2D() = default;
  explicit ege_Cluster2D(const ege_Cluster3D& clusterA);

  void fields(ebs_Fields& fieldsA) override;

  // Of an empty set the empty rectangle at 0.
  ets_FloatRect boundingBox() const;
  // The root of the mean squared distance from the centre.
  float rmsRadius() const;
  // The transform of the given type that carries these points onto those of clusterA, as nearly as it can. Throws when
  // there are not as many, and for ets_TRANS_SCALE_XYZ.
  ets_Float2DAlt alt(const ege_Cluster2D& clusterA, ets_AltType altTypeA) const;

  void rotate(float angleA, const ets_Float2DVec& centerA) override;
  void rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) override;
  void invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) override;

  // Becomes nxA x nyA points, row by row, with the given distances.
  void grid(float x0A, float y0A, int32 nxA, int32 nyA, float dxA, float dyA);
  void grid(float x0A, float y0A, int32 nxA, int32 nyA, float dA) { grid(x0A, y0A, nxA, nyA, dA, dA); }
  // The outer points lie on the sides of the rectangle.
  void grid(int32 nxA, int32 nyA, const ets_FloatRect& rectA);

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Also takes the points of an ege_Cluster2D, with z = 0.
class ege_Cluster3D : public ege_Cluster<ege_Cluster3D, ege_Object3D, ets_Float3DVec, ets_VectorMap3D> {
  ebs_CLASS(ege_Cluster3D, ":");

  ege_Cluster3D() = default;
  explicit ege_Cluster3D(const ege_Cluster2D& clusterA);

  void fields(ebs_Fields& fieldsA) override;

  // As for two dimensions. Throws for ets_RIGID_MIRROR and the types after it; ets_RIGID mirrors when that fits better.
  ets_Float3DAlt alt(const ege_Cluster3D& clusterA, ets_AltType altTypeA) const;

  // Becomes nxA x nyA x nzA points: x varies fastest, then y.
  void grid(float x0A, float y0A, float z0A, int32 nxA, int32 nyA, int32 nzA, float dxA, float dyA, float dzA);

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Points with a radius each, which follows the scale of transforms. New points have radius 0.
class ege_BallCluster2D : public ege_Cluster2D {
  ebs_CLASS(ege_BallCluster2D, ":");

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  using ege_Cluster2D::size;
  void size(int32 sizeA) override;
  void add(const ets_Float2DVec& pointA) override;
  void add(const ege_Cluster2D& clusterA) override;
  void set(int32 indexA, const ege_Cluster2D& clusterA, int32 srcIndexA) override;

  void scale(float factorA, const ets_Float2DVec& centerA) override;
  void scale(float factorA) { scale(factorA, center()); }
  void transform(const ets_VectorMap2D& mapA) override;
  void rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) override;
  void invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA, int32 widthA, int32 heightA) override;
  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const override;

  // As many as there are points.
  ets_FloatVec radiusArrE;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  using ege_Cluster2D::append;  // would leave the radii behind

  // The radii of objectA, when it has some, or else the present ones, scaled.
  void takeRadii(const ege_Object2D& objectA, float factorA);
};

class ege_Cluster2DArr : public ets_ElementArr<ege_Cluster2DArr, ege_Cluster2D> {
  ebs_CLASS(ege_Cluster2DArr, ":");
  using ets_ElementArr::ets_ElementArr;

  void fields(ebs_Fields& fieldsA) override;
};

class ege_Cluster3DArr : public ets_ElementArr<ege_Cluster3DArr, ege_Cluster3D> {
  ebs_CLASS(ege_Cluster3DArr, ":");
  using ets_ElementArr::ets_ElementArr;

  void fields(ebs_Fields& fieldsA) override;
};

// Pose estimation under weak perspective: carries srcA so that its picture, seen along z, lies on dstA, by a rotation
// with one scale, made of the best linear map, and a translation in x and y. A picture of points in one plane allows
// two poses; the result is the one that turns their plane less. Throws when there are not as many points, or when they
// lie in one line, as fewer than three do.
ets_Float3DAlt ege_rigidAlt(const ege_Cluster3D& srcA, const ege_Cluster2D& dstA);

// The matrix that maps the points of srcA onto those of dstA best, both taken from their centres.
struct ege_LinearFit {
  ege_LinearFit(const ert_TmplArr<ets_Float3DVec>& srcA, const ert_TmplArr<ets_Float3DVec>& dstA);

  // For points in one plane: changes the first two rows in the direction that the fit does not know so that they become
  // those of a rotation with one scale. Both ways to do so map the points alike; see ege_rigidAlt for the choice.
  void completePicture();

  // Directions in which srcA does not extend map to 0.
  ets_Float3DMat matE;
  int32 rankE = 0;          // the number of the others
  ets_Double3DVec normalE;  // when that is two: the direction upright on them, with z >= 0
};
