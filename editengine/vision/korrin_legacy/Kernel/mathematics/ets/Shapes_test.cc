#include "mathematics/ets/Shapes.h"

#include <cfloat>
#include <numbers>

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/ets/Alt.h"

namespace {

using testing::HasSubstr;

constexpr float kPi = std::numbers::pi;

class Random {
 public:
  int32 below(int32 limitA) { return (seedE = ebs_randomInt(seedE)) % limitA; }
  // From -1 to 1.
  double real() { return below(2000001) / 1e6 - 1; }
  ets_Double3DVec vec() { return {real(), real(), real()}; }

 private:
  uint32 seedE = 3;
};

void expectNear(const ets_Double3DVec& vecA, const ets_Double3DVec& expectedA) {
  EXPECT_LT((vecA - expectedA).norm(), 1e-5) << vecA.x << ", " << vecA.y << ", " << vecA.z << " for " << expectedA.x
                                             << ", " << expectedA.y << ", " << expectedA.z;
}

TEST(Shapes, ShareThePointsOfAPlane) {
  // Triangles that fill a square, with corners at whole numbers.
  const ets_Float2DVec a(0, 0), b(40, 0), c(40, 40), d(0, 40);
  std::vector<std::array<ets_Float2DVec, 3>> triangles = {{a, b, c}, {a, c, d}};
  // Twice the area of a triangle: exact.
  const auto turn = [](const ets_Float2DVec& p, const ets_Float2DVec& q, const ets_Float2DVec& r) {
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
  };
  Random random;
  for (int32 n = 0; n < 100; ++n) {
    const ets_Float2DVec p(random.below(40), random.below(40));
    for (size_t i = 0; i < triangles.size(); ++i) {
      const auto [q, r, s] = triangles[i];
      if (turn(q, r, p) <= 0 || turn(r, s, p) <= 0 || turn(s, q, p) <= 0) continue;
      triangles[i] = {q, r, p};
      triangles.push_back({r, s, p});
      triangles.push_back({s, q, p});
      break;
    }
  }
  ASSERT_GT(triangles.size(), 100u);
  for (int32 i = 0; i < 41 * 41; ++i) {
    const ets_Float2DVec p(i % 41, i / 41);
    int32 polygons = 0, meshTriangles = 0;
    bool onEdge = false;
    for (auto [q, r, s] : triangles) {
      for (const auto& [from, to] : {std::pair(q, r), std::pair(r, s), std::pair(s, q)}) {
        onEdge |= turn(from, to, p) == 0 && (from - p) * (to - p) <= 0;
      }
      if (polygons % 2) std::swap(q, s);
      polygons += ets_FloatPolygon{q, r, s}.inside(p.x, p.y);
      meshTriangles += ets_Triangle3D(ets_Float3DVec(q), ets_Float3DVec(r), ets_Float3DVec(s)).containsXY(p);
    }
    // Polygons own their edges on one side only.
    ASSERT_EQ(polygons, p.x > 0 && p.y < 40) << p.x << ", " << p.y;
    ASSERT_TRUE(onEdge || meshTriangles == 1) << p.x << ", " << p.y;
  }
  EXPECT_FALSE((ets_FloatPolygon{a, c}).inside(20, 20));
  EXPECT_FALSE(ets_Triangle3D().containsXY({1, 1}));
  EXPECT_FALSE(ets_Triangle3D({0, 0, 0}, {1, 1, 0}, {3, 3, 0}).containsXY({2, 2}));
  EXPECT_EQ((ets_FloatPolygon{a, b, c, d}).area(), 1600);
  EXPECT_EQ((ets_FloatPolygon{d, c, b, a}).area(), -1600);
}

TEST(Transforms, RotateAsQuaternionsDo) {
  Random random;
  for (int32 n = 0; n < 100; ++n) {
    const ets_Double3DVec axis = random.vec(), p = random.vec();
    const double angle = 4 * random.real();
    const ets_Double3DVec q = axis.normalized() * std::sin(angle / 2);
    const ets_Double3DVec rotated = p + 2 * (q ^ ((q ^ p) + p * std::cos(angle / 2)));
    const ets_Float3DMat mat = ets_rotationMat(ets_Float3DVec(axis.normalized() * angle));
    expectNear(mat.map(ets_Float3DVec(p)), rotated);
    EXPECT_NEAR(mat.det(), 1, 1e-5);
  }
  expectNear(ets_rotationMat({0, 0, kPi / 2}).map({1, 0, 0}), {0, 1, 0});
  EXPECT_TRUE(ets_rotationMat({}) == ets_Float3DMat::identity());
}

TEST(Transforms, ComposeAndInvert) {
  Random random;
  const auto mat = [&] {
    return ets_Float3DMat::fromRows(random.vec(), random.vec(), random.vec()) + ets_Float3DMat::identity() * 2;
  };
  for (int32 n = 0; n < 20; ++n) {
    const ets_Float3DAlt f(mat(), ets_Float3DVec(random.vec())), g(mat(), ets_Float3DVec(random.vec()));
    const ets_Float3DVec p(random.vec());
    expectNear((f * g).map(p), f.map(g.map(p)));
    expectNear(f.inverse().map(f.map(p)), p);

    const ets_Float2DAlt f2 = f.float2DAlt(), g2 = g.float2DAlt();
    const ets_Float2DVec p2 = p.xy();
    expectNear(ets_Float3DVec((f2 * g2).map(p2)), ets_Float3DVec(f2.map(g2.map(p2))));
    expectNear(ets_Float3DVec(f2.inverse().map(f2.map(p2))), ets_Float3DVec(p2));

    const ets_Triangle3D from({0, 0, 0}, ets_Float3DVec(random.vec()), {5, 1, 0});
    const ets_Triangle3D to(ets_Float3DVec(random.vec()), ets_Float3DVec(random.vec()), ets_Float3DVec(random.vec()));
    const ets_Float2DAlt alt = ets_triangleAlt(from, to);
    for (const auto corner : {&ets_Triangle3D::p1, &ets_Triangle3D::p2, &ets_Triangle3D::p3}) {
      expectNear(ets_Float3DVec(alt.map((from.*corner).xy())), ets_Float3DVec((to.*corner).xy()));
    }
  }
  ets_Float2DAlt alt;
  alt.rotation(kPi / 2, {1, 1});
  expectNear(ets_Float3DVec(alt.map({2, 1})), {1, 2, 0});
  // What has no inverse.
  const ets_Float2DMat flat(1, 2, 2, 4);
  EXPECT_TRUE(ets_Float2DAlt(flat, {1, 1}).inverse() == ets_Float2DAlt(flat, {-3, -6}));
  ets_Float3DMat flat3D(1, 2, 3, 4, 5, 6, 7, 8, 9);
  flat3D.invert();
  EXPECT_TRUE(flat3D == ets_Float3DMat());
  // Equality of maps alone would only ask for their kind.
  EXPECT_FALSE(alt == ets_Float2DAlt());
}

TEST(Points, MeasureAndRound) {
  constexpr struct {
    float x1, y1, x2, y2, angle;
  } kAngles[] = {{1, 0, 0, 1, kPi / 2}, {0, 1, 1, 0, -kPi / 2}, {1, 0, -2, 0, kPi},
                 {-1, 0, 2, 0, kPi},    {0, 0, -1, -1, 0},      {3, 3, 1, 0, -kPi / 4}};
  for (const auto& [x1, y1, x2, y2, angle] : kAngles) {
    EXPECT_FLOAT_EQ(ets_Float2DVec(x1, y1).angle({x2, y2}), angle) << x1 << ", " << y1;
  }
  ets_Float2DVec zero, vec(3, 4);
  EXPECT_EQ(zero.normalize(), 0);
  EXPECT_EQ(vec.normalize(), 5);
  EXPECT_TRUE(vec == ets_Float2DVec(0.6f, 0.8f));
  // Whole numbers neither wrap nor overflow.
  EXPECT_TRUE(ets_Int2DVec(INT32_MAX, -7) + ets_Int2DVec(1, 2) == ets_Int2DVec(INT32_MAX, -5));
  EXPECT_TRUE(ets_Int2DVec(5, -5) * 0.5 == ets_Int2DVec(2, -2));
  EXPECT_TRUE(ets_Int2DVec(ets_Float2DVec(1e20f, NAN)) == ets_Int2DVec(INT32_MAX, 0));
}

TEST(Rects, CutAndRound) {
  const ets_IntRect rect(0, 0, 10, 10);
  EXPECT_TRUE((rect & ets_IntRect(5, 5, 20, 20)) == ets_IntRect(5, 5, 10, 10));
  EXPECT_TRUE((rect & ets_IntRect(20, 20, 30, 30)) == ets_IntRect(20, 20, 20, 20));
  EXPECT_TRUE(rect.inside(0, 0));
  EXPECT_FALSE(rect.inside(10, 5));

  const ets_FloatRect box(-0.5f, 1.7f, 2.5f, 3.2f);
  EXPECT_TRUE(ets_IntRect(box) == ets_IntRect(0, 1, 2, 3));
  const std::pair<ebs_FloatConvType, ets_IntRect> roundings[] = {
      {ebs_ROUND, {0, 2, 3, 3}}, {ebs_FLOOR, {-1, 1, 2, 3}}, {ebs_CEIL, {0, 2, 3, 4}}};
  for (const auto& [type, expected] : roundings) {
    ets_IntRect rounded;
    rounded.import(box, type);
    EXPECT_TRUE(rounded == expected) << type;
  }

  ets_FloatRect shrunk(0, 0, 10, 10);
  shrunk.expand(-6);
  EXPECT_TRUE(shrunk == ets_FloatRect(4, 4, 4, 4));
  EXPECT_TRUE(ets_FloatRect({5, 5}, 4, 2).scaledAboutCenter(2) == ets_FloatRect(1, 3, 9, 7));
  EXPECT_TRUE(ets_FloatRect(20, 20, 30, 30).cropResized({10, 10, 110, 60}, 50, 100) == ets_FloatRect(5, 20, 10, 40));

  const ets_FloatRect from(0, 0, 1, 1), to(10, 10, 12, 12);
  EXPECT_TRUE(from.alt(to, ets_TRANS_SCALE) == ets_Float2DAlt({2, 0, 0, 2}, {10, 10}));
  EXPECT_TRUE(from.alt(to, ets_TRANS) == ets_Float2DAlt({1, 0, 0, 1}, {10.5f, 10.5f}));
  EXPECT_THAT(ert_messageOf([&] { from.alt(to, ets_TRANS_SCALE_XYZ); }),
              HasSubstr("altType 'ets_TRANS_SCALE_XYZ' is not handled"));
}

TEST(Line, MeetsAnother) {
  const ets_Line line({0, 0}, {2, 2});
  EXPECT_EQ(line.intersectionParam({{4, 0}, {0, 3}}), 2);
  EXPECT_EQ(line.intersectionParam({{4, 0}, {1, 1}}), double(FLT_MAX));
}

}  // namespace
