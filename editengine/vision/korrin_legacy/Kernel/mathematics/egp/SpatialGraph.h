#pragma once

#include "mathematics/ege/Clusters.h"
#include "mathematics/egp/RawGraph.h"

class eim_Image;

class egp_SpatialNode : public egp_RawNode {
  ebs_CLASS(egp_SpatialNode);

  void fields(ebs_Fields& fieldsA) override;

  ets_Float3DVec posE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
  // Also takes the id and the groups of any node.
  bool convertFrom(const ebs_Object& objectA) override;
};

// The landmarks of a face: nodes with positions in an image, whose z is 0 unless a model gives the depth. The principal
// matrix tells how the graph was turned and scaled since its model made it: the pose of the head. It follows each
// change that is made to all nodes, and stays when only some are moved.
//
// Each change works in place: to transform another graph, assign it first.
class egp_SpatialGraph : public egp_GraphOf<egp_SpatialNode, egp_RawGraph> {
  ebs_CLASS(egp_SpatialGraph);

  egp_SpatialGraph() = default;
  explicit egp_SpatialGraph(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  // The mean of the selected positions; without any, 0.
  ets_Float3DVec center(egp_GroupMask maskA = egp_ALL_NODES) const;
  // Of x and y; without any selected node, the empty rectangle at 0.
  ets_FloatRect boundingBox(egp_GroupMask maskA = egp_ALL_NODES) const;
  // Counter-clockwise, where y points up, from the lowest node on.
  ets_FloatPolygon convexHull() const;
  // Between two nodes, given by their ids, in x and y; -1 when one is missing.
  float nodeDistance(int32 id1A, int32 id2A) const;

  // The principal matrix without its scales, and its angle in the image plane in radians.
  ets_Float3DMat principalRotation() const;
  float principalAngle() const;

  // The positions of nodes as sets of points.
  ege_Cluster2D cluster2D(egp_GroupMask maskA = egp_ALL_NODES) const { return cluster2D(nodeIndexArr(maskA)); }
  ege_Cluster2D cluster2D(const ebs_IntArr& indexArrA) const;
  ege_Cluster3D cluster3D(const ebs_IntArr& indexArrA) const;
  // Gives each node the position of its point, and z = 0. Throws when there are not as many points as nodes.
  void setPositions(const ert_TmplArr<ets_Float2DVec>& posArrA);

  void translate(const ets_Float3DVec& offsetA, egp_GroupMask maskA = egp_ALL_NODES);
  void translate(const ets_Float2DVec& offsetA, egp_GroupMask maskA = egp_ALL_NODES);
  void transform(const ets_Float3DAlt& altA, egp_GroupMask maskA = egp_ALL_NODES);
  // Leaves z as it is.
  void transform(const ets_Float2DAlt& altA, egp_GroupMask maskA = egp_ALL_NODES);
  void transform(const ets_Float3DMat& matA, const ets_Float3DVec& centerA, egp_GroupMask maskA = egp_ALL_NODES);
  void scale(float factorA, const ets_Float3DVec& centerA, egp_GroupMask maskA = egp_ALL_NODES);
  void scaleAboutCenter(float factorA, egp_GroupMask maskA = egp_ALL_NODES);
  // In x and y, by an angle in radians from x to y.
  void rotateXY(double angleA, const ets_Float3DVec& centerA, egp_GroupMask maskA = egp_ALL_NODES);

  // Moves the nodes through a warp; the principal matrix follows what the warp does at the centre.
  void map(const ets_VectorMap3D& mapA, egp_GroupMask maskA = egp_ALL_NODES);
  // Sets z to 0.
  void mapXY(const ets_VectorMap2D& mapA, egp_GroupMask maskA = egp_ALL_NODES);
  // Becomes srcA warped in x and y as refGraphA was warped into warpedRefGraphA.
  void warpSimilarXY(const egp_SpatialGraph& srcA, const egp_SpatialGraph& refGraphA,
                     const egp_SpatialGraph& warpedRefGraphA, egp_GroupMask maskA = egp_ALL_NODES);
  // Becomes the graph as it lies in the section rectA of its image after that was scaled to widthA x heightA, with the
  // same principal matrix.
  void toImage(const ets_IntRect& rectA, int32 widthA, int32 heightA);

  // Gives each node the depth that a byte or float image shows around it: the mean of the nearest pixels that are not
  // 0, at least minAveragePixelsA where there are as many, times scaleA.
  void import(const eim_Image& imageA, float scaleA, int32 minAveragePixelsA);

  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA = {}) const override;
  void paint(const egr_Graphics& graphicsA, const ets_IntRect& rectA) const override;
  // Draws the principal matrix as three axes from the centre of the graph.
  void paintAxes(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA = {}) const;

  ets_Float3DMat principalMatE = ets_Float3DMat::identity();
  ebs_String spatialTagE;

 protected:
  bool equals(const ebs_Object& objectA) const override;
  // Also takes the nodes and edges of any graph.
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  // The lines of nodes and edges of a text.
  void writeElements(esm_OutStream& outA) const;
  void readElements(esm_InStream& inA);
};

// The matrix that maps the positions of srcA onto those of dstA best, both taken from their centres. Directions in
// which srcA does not extend map to 0. With completeA, a matrix without a third row, as of positions in an image, gets
// the one that makes it a rotation with one scale.
ets_Float3DMat egp_transformMat(const ert_TmplArr<ets_Float3DVec>& srcA, const ert_TmplArr<ets_Float3DVec>& dstA,
                                bool completeA);
