#include "network_detectors/vtp/Mesh.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/FloatImage.h"
#include "images/eim/TestImages.h"
#include "network_detectors/vtp/Library.h"
#include "network_detectors/vtp/Model.h"
#include "network_detectors/vtp/Pixels.h"
#include "network_detectors/vtp/Symmetry.h"
#include "network_detectors/vtp/TestFace.h"

namespace {

using testing::HasSubstr;

// Of all triangles as seen along z; those that are turned away count as negative.
double area(const vtp_Mesh& meshA) {
  double sum = 0;
  ets_Triangle3D triangle;
  for (const ets_Int3DVec& corners : meshA.triagArrE) {
    triangle.set(meshA.posArrE, corners);
    sum += triangle.normal().z / 2;
  }
  return sum;
}

// One triangle, whose first two vertices mirror each other.
vtp_Model triangle() {
  vtp_Model mesh;
  for (const ets_Float3DVec& position : {ets_Float3DVec(0, 0, 1), {10, 0, 2}, {0, 10, 3}})
    mesh.posArrE.append(position);
  mesh.refArrE = mesh.posArrE;
  mesh.idArrE = {7, 8, -1};
  mesh.symMapE = {1, 0, -1};
  mesh.triagArrE.append({0, 1, 2});
  return mesh;
}

class Mesh : public testing::Test {
 protected:
  Mesh() { vtp_initLib(); }
};

TEST_F(Mesh, SplittingKeepsTheSurfaceAndRemovingTheIndices) {
  vtp_Model model;
  model.copy(vtp_TestFace().mesh);
  const double before = area(model);
  EXPECT_GT(before, 10000);
  uint32 seed = 1;
  const auto random = [&](int32 limitA) { return int32((seed = ebs_randomInt(seed)) >> 8) % limitA; };
  for (int32 i = 0; i < 100; ++i) {
    const int32 index = random(model.triagArrE.size());
    const ets_Int3DVec t = model.triagArrE[index];
    const ets_Float3DVec a = model.posArrE[t.x], b = model.posArrE[t.y], c = model.posArrE[t.z];
    if (i % 2) {
      model.splitTriangle(index, (a + b + c) * (1 / 3.0), -1);
    } else {
      model.splitEdge({t.y, t.z}, (b + c) * 0.5, -1);
    }
  }
  EXPECT_NEAR(area(model), before, 0.1);
  for (int32 i = 0; i < 300; ++i) {
    const int32 last = model.posArrE.size() - 1, index = random(last);
    const ets_Float3DVec moved = model.posArrE[last];
    ASSERT_TRUE(model.removeVertex(index));
    ASSERT_EQ(model.posArrE[index], moved);
    ASSERT_TRUE(model.refArrE.isEqual(model.posArrE));
    model.checkIntegrity();
    for (int32 k = 0; k < last; ++k) {
      // Partners stay partners, or have none.
      ASSERT_TRUE(model.symMapE[k] < 0 || model.symMapE[model.symMapE[k]] == k);
    }
  }
  EXPECT_LT(area(model), before);
  EXPECT_FALSE(model.removeVertex(model.posArrE.size()));

  vtp_Model small = triangle();
  EXPECT_TRUE(small.removeVertex(0));
  EXPECT_TRUE(small.symMapE.isEqual(ebs_IntArr{-1, -1}));
  EXPECT_EQ(small.triagArrE.size(), 0);
}

TEST_F(Mesh, GrowsToTheSideOfTheNewPoint) {
  for (const ets_Float2DVec& target : {ets_Float2DVec(-20, 1), {3, -9}, {15, 12}}) {
    vtp_Model mesh = triangle();
    ASSERT_TRUE(mesh.extend({2, 2}, target, 5));
    EXPECT_EQ(mesh.idArrE[3], 5);
    EXPECT_EQ(mesh.posArrE[3], ets_Float3DVec(target.x, target.y, 1 + target.x / 10 + target.y / 5));
    // No point has both triangles.
    ets_Triangle3D first, second;
    first.set(mesh.posArrE, mesh.triagArrE[0]);
    second.set(mesh.posArrE, mesh.triagArrE[1]);
    EXPECT_GT(second.normal().z, 0);
    for (float x = -20.5; x < 20; ++x) {
      for (float y = -20.3; y < 20; ++y) EXPECT_FALSE(first.containsXY({x, y}) && second.containsXY({x, y}));
    }
  }
  vtp_Model mesh = triangle();
  EXPECT_FALSE(mesh.extend({-5, -5}, {20, 20}, 5));  // begins beside the mesh

  // A triangle between two others that meet in a corner.
  vtp_Mesh fan;
  for (const ets_Float3DVec& position : {ets_Float3DVec(0, 0, 0), {10, 0, 0}, {10, 5, 0}, {5, 10, 0}, {0, 10, 0}}) {
    fan.posArrE.append(position);
  }
  fan.triagArrE.append({0, 1, 2});
  fan.triagArrE.append({4, 0, 3});
  EXPECT_TRUE(fan.extend({8, 2}, {2, 8}, 5));
  EXPECT_EQ(fan.posArrE.size(), 5);
  EXPECT_EQ(fan.triangleAt({6, 6}), 2);
}

TEST_F(Mesh, CommonSurfacesRunTheirEdgeInOppositeDirections) {
  EXPECT_TRUE(vtp_Mesh::commonSurface({0, 1, 2}, {2, 1, 3}));
  EXPECT_FALSE(vtp_Mesh::commonSurface({0, 1, 2}, {0, 1, 3}));
  EXPECT_THAT(ert_messageOf([] {
                vtp_Mesh::commonSurface({0, 1, 2}, {2, 3, 4});
              }),
              HasSubstr("triangles (0,1,2) and (2,3,4) have no common edge"));
}

TEST_F(Mesh, BecomesAGraphWithEachEdgeOnce) {
  vtp_Model mesh = triangle();
  mesh.splitTriangle(0, {3, 3, 3}, 9);
  EXPECT_EQ(mesh.toGraph().nodeCount(), 3);  // one vertex is no landmark
  EXPECT_EQ(mesh.toGraph(true).nodeCount(), 4);
  EXPECT_EQ(mesh.toGraph(true).edgeCount(), 6);
  EXPECT_THAT(ert_messageOf([&] { mesh.distance(7, 10); }), HasSubstr("id2 (10) not in mesh"));
}

TEST_F(Mesh, StreamsWithWrongIndicesAreRefused) {
  ebs_testStreams(triangle());
  const struct {
    const char* name;
    void (*spoil)(vtp_Model&);
  } cases[] = {
      {"corner", [](vtp_Model& model) { model.triagArrE[0].y = 3; }},
      {"mirror vertex", [](vtp_Model& model) { model.symMapE[2] = 3; }},
      {"ids", [](vtp_Model& model) { model.idArrE.append(1); }},
      {"places in the texture", [](vtp_Model& model) { model.refArrE.free(); }},
  };
  for (const auto& [name, spoil] : cases) {
    vtp_Model model = triangle();
    spoil(model);
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(model, esm_IO_BINARY)); }), HasSubstr(name));
  }
}

TEST_F(Mesh, LandmarksOfBothSidesArePartners) {
  ebs_IntAssoc names;
  names.add("LeftEye", 1);
  names.add("RightEye", 2);
  names.add("Nose", 3);
  names.add("LeftEar", 4);
  const ebs_ObjectISet map = vtp_symmetryMap(names);
  EXPECT_EQ(map.size(), 2);
  EXPECT_EQ(map.toInt32(1), 2);
  EXPECT_EQ(map.toInt32(2), 1);
  names.add("Left####", 5);
  EXPECT_THAT(ert_messageOf([&] { vtp_symmetryMap(names); }), HasSubstr("partial string '####'"));
}

TEST_F(Mesh, PixelsAreInterpolated) {
  const eim_RGBByteImage colors = eim_testPicture(8, 6);
  const eim_ByteImage gray(colors);
  // In the middle of a pixel it is that pixel; between four, their mean; outside, almost the nearest.
  EXPECT_FLOAT_EQ(vtp_floatPixel(gray, {3.5, 2.5}), gray.row(2)[3]);
  EXPECT_FLOAT_EQ(vtp_floatPixel(gray, {3, 2}),
                  (gray.row(1)[2] + gray.row(1)[3] + gray.row(2)[2] + gray.row(2)[3]) / 4.0f);
  EXPECT_NEAR(vtp_floatPixel(gray, {-7, 99}), gray.row(5)[0], 3);
  EXPECT_GE(vtp_floatPixel(gray, {NAN, NAN}), 0);
  EXPECT_NEAR(vtp_rgbVec(colors, {3.5, 2.5}).y, colors.row(2)[3].gE, 1e-3);
  eim_RGBByteImage even(2, 2);
  even.fill(90, 90, 90);
  EXPECT_FLOAT_EQ(vtp_floatPixel(even, {1, 1}), 89.9991f);
  EXPECT_EQ(vtp_floatPixel(eim_ByteImage(1, 9), {0, 0}), 0);
  EXPECT_THAT(ert_messageOf([] {
                vtp_rgbVec(eim_FloatImage(2, 2), {1, 1});
              }),
              HasSubstr("eim_ByteImage or eim_RGBByteImage required"));
}

}  // namespace
