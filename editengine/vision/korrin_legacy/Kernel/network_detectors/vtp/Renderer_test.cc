#include "foundation/ebs/ObjectTest.h"
#include "images/eim/FloatImage.h"
#include "images/eim/TestImages.h"
#include "network_detectors/vtp/Library.h"
#include "network_detectors/vtp/LightEstimator.h"
#include "network_detectors/vtp/RenderImageTrafo.h"
#include "network_detectors/vtp/TestFace.h"

namespace {

using testing::HasSubstr;

constexpr int32 kSize = vtp_TestFace::kImageSize;

class Rendering : public testing::Test {
 protected:
  Rendering() {
    vtp_initLib();
    trafoE.refMeshE = faceE.mesh;
    trafoE.rendererE = vtp_Renderer();
    trafoE.targetDistanceE = {0, 20, faceE.mesh.distance(0, 20)};
    trafoE.widthE = trafoE.heightE = kSize;
  }

  vtp_TestFace faceE;
  vtp_RenderImageTrafo trafoE;
};

double degreesBetween(const ets_Float3DVec& aA, const ets_Float3DVec& bA) {
  return std::acos(aA.normalized() * bA.normalized()) * 180 / std::acos(-1);
}

TEST_F(Rendering, ThePaintedLightIsFound) {
  for (const ets_Float3DVec& light : {ets_Float3DVec(0, 0, 1), {0.5, 0.2, 0.8}, {-0.4, 0.6, 0.5}}) {
    const float ambient = 0.7f;
    const eim_ByteImage image = vtp_TestFace::paint(
        [&](int32, int32, const ets_Float3DVec& normal) { return 120 * (light * normal + ambient) + 0.5; });
    vtp_Model model;
    model.create(faceE.mesh, image, true, 1);
    const ets_FloatVec found = model.light();
    EXPECT_LT(degreesBetween({found[0], found[1], found[2]}, light), 2);
    EXPECT_NEAR(found[3], ambient / std::sqrt(light.sqrNorm() + ambient * ambient), 0.03);
    EXPECT_NEAR(found.norm2(), 1, 1e-5);

    // The same through landmarks, of a face that is turned in the image, and in its own frame.
    egp_SpatialGraph graph = faceE.mesh.toGraph();
    graph.principalMatE = vde_poseMat({0, 0, 90}, vde_ROLL_TILT_PAN);
    vtp_LightEstimator estimator;
    estimator.meshE = faceE.mesh;
    estimator.refDistanceE = {0, 20, faceE.mesh.distance(0, 20) / 2};
    estimator.relativeE = true;
    const ets_FloatVec own = estimator.process(image, graph);
    EXPECT_LT(degreesBetween({own[0], own[1], own[2]}, {light.y, -light.x, light.z}), 2);

    estimator.refDistanceE.id1E = 9999;
    EXPECT_TRUE(estimator.process(image, graph).isEqual(ebs_FloatArr{0, 0, 0, 1}));
    estimator.refDistanceE.valueE = 0;
    EXPECT_THAT(ert_messageOf([&] { estimator.process(image, graph); }), HasSubstr("(9999,20)"));
  }
}

TEST_F(Rendering, FlatFacesTellNoLight) {
  for (ets_Float3DVec& position : faceE.mesh.posArrE) position.z = 0.3f * position.x + 0.1f * position.y;
  vtp_Model model;
  EXPECT_THAT(ert_messageOf([&] { model.light(); }), HasSubstr("missing texture"));
  model.create(faceE.mesh, eim_testNoise<eim_ByteImage>(kSize, kSize), false, 1);
  EXPECT_TRUE(model.light().isEqual(ebs_FloatArr{0, 0, 0, 1}));
}

TEST_F(Rendering, AModelTakesItsPartOfTheImage) {
  const eim_ByteImage image = eim_testNoise<eim_ByteImage>(kSize, kSize);
  const ets_IntRect bounds(faceE.mesh.boundingRect());
  vtp_Model model;
  model.create(faceE.mesh, image, true, 2);
  EXPECT_EQ(model.textureE->width(), bounds.width() / 2);
  const ets_Float3DVec first = faceE.mesh.posArrE[0] - ets_Float3DVec(bounds.vecMin.x, bounds.vecMin.y, 0);
  EXPECT_EQ(model.refArrE[0], first * 0.5);
  EXPECT_EQ(model.principalAltE.map(faceE.mesh.posArrE[0]), model.posArrE[0]);

  faceE.mesh.translate({3 * kSize, 0, 0});  // beside the image
  model.create(faceE.mesh, image, true, 1);
  EXPECT_EQ(model.textureE->width(), kSize);
  EXPECT_EQ(model.refArrE[0], faceE.mesh.posArrE[0]);
  EXPECT_THAT(ert_messageOf([&] { model.create(faceE.mesh, image, true, 0); }), HasSubstr("downscaleA < 1"));
}

// A picture that changes in both directions, and is alike on both sides of the face when it shall be.
eim_ByteImage pattern(bool isSymmetricA) {
  return vtp_TestFace::paint([&](int32 x, int32 y, const ets_Float3DVec&) {
    const double u = x + 0.5 - kSize / 2;
    return 128 + 60 * std::cos((isSymmetricA ? std::abs(u) : u + 20) / 12) + 50 * std::sin(y / 15.0);
  });
}

// Over the part of the columns from the given fractions on each side.
double meanDifference(const eim_ByteImage& aA, const eim_ByteImage& bA, double leftA, double rightA) {
  double sum = 0;
  int32 count = 0;
  for (int32 y = kSize / 4; y < kSize * 3 / 4; ++y) {
    for (int32 x = kSize * leftA; x < kSize * rightA; ++x, ++count) sum += std::abs(aA.row(y)[x] - bA.row(y)[x]);
  }
  return sum / count;
}

TEST_F(Rendering, AFaceTurnedAwayAndBackLooksTheSame) {
  const eim_ByteImage image = pattern(false);
  for (const float pan : {30, -30}) {
    SCOPED_TRACE(pan);
    eim_ByteImage turned, back;
    egp_SpatialGraph turnedGraph, backGraph;
    trafoE.targetPoseE = {0, pan, 0};
    trafoE.process(image, faceE.mesh.toGraph(), turned, turnedGraph);
    EXPECT_NEAR(vde_poseVec(turnedGraph.principalMatE, vde_ROLL_TILT_PAN).y, pan, 0.1);
    EXPECT_GT(meanDifference(turned, image, 0.25, 0.75), 10);
    trafoE.targetPoseE = {};
    trafoE.process(turned, turnedGraph, back, backGraph);
    EXPECT_LT(meanDifference(back, image, 0.25, 0.75), 3);
    for (int32 i = 0; i < backGraph.nodeCount(); ++i) {
      const egp_SpatialNode& node = backGraph.node(i);
      ASSERT_LT((node.posE - faceE.mesh.posArrE[node.idE]).xy().norm(), 0.5);
    }
    eim_RGBByteImage backColors;
    trafoE.process(eim_RGBByteImage(turned), turnedGraph, backColors);
    EXPECT_TRUE(eim_ByteImage(backColors).isEqual(back));
  }
}

TEST_F(Rendering, TheVisibleHalfStandsInForTheHiddenOne) {
  const eim_ByteImage image = pattern(true);
  for (const float pan : {60, -60}) {
    eim_ByteImage turned, back;
    egp_SpatialGraph graph;
    trafoE.rendererE->textureRenderMethodE = 0;
    trafoE.targetPoseE = {0, pan, 0};
    trafoE.process(image, faceE.mesh.toGraph(), turned, graph);
    trafoE.targetPoseE = {};
    trafoE.process(turned, graph, back);
    EXPECT_GT(meanDifference(back, image, 0.2, 0.8), 6);
    for (const int32 method : {vtp_Renderer::kBetterHalf, vtp_Renderer::kSymMorph}) {
      SCOPED_TRACE(testing::Message() << pan << ", " << method);
      trafoE.rendererE->textureRenderMethodE = method;
      trafoE.process(turned, graph, back);
      EXPECT_LT(meanDifference(back, image, 0.2, 0.8), 3);
    }
  }
}

TEST_F(Rendering, TheHalvesAreExchangedBeyondTheLimits) {
  const auto process = [&](const eim_ByteImage& image, float pan) {
    egp_SpatialGraph graph = faceE.mesh.toGraph();
    graph.transform(vde_poseMat({0, pan, 0}, vde_ROLL_TILT_PAN), graph.center());
    eim_ByteImage result;
    trafoE.process(image, graph, result);
    return result;
  };
  for (const float side : {1, -1}) {
    SCOPED_TRACE(side);
    const ets_Float3DVec light(0.4f * side, 0, 0.8);
    const eim_ByteImage image =
        vtp_TestFace::paint([&](int32, int32, const ets_Float3DVec& normal) { return 200 * (light * normal); });
    eim_ByteImage expected = image;
    if (side < 0) expected.mirrorX();
    trafoE.mirrorLightLimitE = 0.2f;
    EXPECT_LT(meanDifference(process(image, 0), expected, 0.25, 0.75), 3);
    trafoE.mirrorLightLimitE = -1;

    const eim_ByteImage plain = process(image, 30 * side);
    trafoE.mirrorPanLimitE = 20;
    EXPECT_EQ(process(image, 30 * side) == plain, side > 0);
    trafoE.mirrorPanLimitE = -1;
  }
}

TEST_F(Rendering, AnotherShapeTakesTheSkin) {
  const eim_ByteImage image = pattern(false);
  egp_SpatialGraph graph = faceE.mesh.toGraph();
  eim_ByteImage own, other;
  trafoE.process(image, graph, own);
  trafoE.targetMeshE = faceE.mesh;
  for (const bool warped : {true, false}) {
    trafoE.warpTargetMeshE = warped;
    trafoE.process(image, graph, other);
    EXPECT_LT(meanDifference(own, other, 0.25, 0.75), 0.1);
  }
  trafoE.targetMeshE->removeVertex(5);
  EXPECT_THAT(ert_messageOf([&] { trafoE.process(image, graph, own); }), HasSubstr("624 vertices"));
  trafoE.targetDistanceE.valueE = 0;
  EXPECT_THAT(ert_messageOf([&] { trafoE.process(image, graph, own); }), HasSubstr("nodes (0,20)"));
  trafoE.rendererE.release();
  EXPECT_THAT(ert_messageOf([&] { trafoE.process(image, graph, own); }), HasSubstr("missing or invalid rendererE"));
}

// Three squares side by side, whose skin the texture shows at the given places and, for the second, from behind.
class Strips : public Rendering {
 protected:
  static constexpr int32 kSide = 10;

  Strips() {
    for (int32 i = 0; i < 3; ++i) {
      const int32 first = modelE.posArrE.size(), left = (i + 1) * kSide;
      for (const ets_Int2DVec& corner : {ets_Int2DVec(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
        modelE.posArrE.append(ets_Float3DVec(left + corner.x * kSide, corner.y * kSide, 0));
        modelE.refArrE.append(
            ets_Float3DVec(i * kSide + (i == 1 ? 1 - corner.x : corner.x) * kSide, corner.y * kSide, 0));
        modelE.idArrE.append(-1);
        modelE.symMapE.append(-1);
      }
      modelE.triagArrE.append({first, first + 1, first + 2});
      modelE.triagArrE.append({first, first + 2, first + 3});
    }
    eim_ByteImage texture(3 * kSide, kSide);
    for (int32 y = 0; y < kSide; ++y) {
      for (int32 x = 0; x < 3 * kSide; ++x) texture.row(y)[x] = x < 15 ? 50 : 150;
    }
    modelE.textureE = texture;
  }

  vtp_Model modelE;
  eim_ByteImage imageE;
};

TEST_F(Strips, HiddenSkinIsFilledAndTheBackgroundFades) {
  vtp_Renderer renderer;
  renderer.backgroundSmoothingE = true;
  // Where the second square is missing, the face has a notch.
  vtp_Model notched = modelE;
  notched.triagArrE = {modelE.triagArrE[0], modelE.triagArrE[1], modelE.triagArrE[4], modelE.triagArrE[5]};
  for (const vtp_Model* const model : {&notched, &modelE}) {
    renderer.render(*model, imageE, 5 * kSide, kSide);
    const uint8* const row = imageE.row(kSide / 2);
    for (int32 x = 0; x < 5 * kSide; ++x) {
      SCOPED_TRACE(x);
      if (x < 10) {
        EXPECT_NEAR(row[x], 128 - 78 * std::pow(0.99, 10 - x), 0.51);
      } else if (x >= 40) {
        EXPECT_NEAR(row[x], 128 + 22 * std::pow(0.99, x - 39), 0.51);
      } else {
        EXPECT_NEAR(row[x], x < 20 ? 50 : x >= 30 ? 150 : 50 + 10 * (x - 20 + 0.5), 0.51);
      }
    }
  }

  renderer.backgroundSmoothingE = renderer.interpolateReversedE = false;
  renderer.render(modelE, imageE, 5 * kSide, kSide);
  const uint8* const row = imageE.row(kSide / 2);
  EXPECT_EQ(row[5], 128);
  EXPECT_EQ(row[25], 231);  // lit by 3 / sqrt( 11 )
  renderer.renderReversedE = true;
  renderer.render(modelE, imageE, 5 * kSide, kSide);
  EXPECT_EQ(row[21], 150);
  EXPECT_EQ(row[28], 50);
}

TEST_F(Strips, SurfacesAreShadedAndTheNearerOneIsSeen) {
  vtp_Renderer renderer;
  renderer.showTextureE = false;
  renderer.lightVecE = {0, 0, 2};
  renderer.lightColorE = {200, 100, 0};
  // The third square comes to stand half before the second, and turned away from the viewer.
  for (int32 i = 8; i < 12; ++i) modelE.posArrE[i] = ets_Float3DVec(55 - modelE.posArrE[i].x, modelE.posArrE[i].y, -5);
  eim_RGBByteImage image;
  renderer.render(modelE, image, 5 * kSide, kSide);
  EXPECT_EQ(image.row(5)[12], (ebs_RGBByte{200, 100, 0}));
  EXPECT_EQ(image.row(5)[17], renderer.fallbackColorE);
  EXPECT_EQ(image.row(5)[28], (ebs_RGBByte{200, 100, 0}));
  renderer.renderInsideE = true;
  renderer.render(modelE, image, 5 * kSide, kSide);
  EXPECT_EQ(image.row(5)[17], (ebs_RGBByte{200, 100, 0}));

  ebs_IntArr other;
  EXPECT_THAT(ert_messageOf([&] { renderer.render(modelE, other, 1, 1); }), HasSubstr("cannot render to ebs_IntArr"));
  EXPECT_THAT(ert_messageOf([&] { renderer.render(other, image, 1, 1); }),
              HasSubstr("cannot render object 'ebs_IntArr'"));
  eim_FloatImage floats;
  EXPECT_THAT(ert_messageOf([&] { renderer.render(modelE, floats, 1, 1); }),
              HasSubstr("int32 heightA ) const:\ntype of imageA (eim_FloatImage) not supported"));

  // A fine mesh has many triangles, each in a few rows. But not all of them may cover the image.
  modelE.triagArrE.size(100'000);
  modelE.triagArrE.fill({0, 1, 2});
  modelE.posArrE = {{0, 0, 0}, {2, 0, 0}, {0, 2, 0}};
  renderer.renderSurface(modelE, image, 10, 1000);
  modelE.posArrE = {{-9999, -9999, 0}, {9999, -9999, 0}, {0, 9999, 0}};
  EXPECT_THAT(ert_messageOf([&] { renderer.renderSurface(modelE, image, 1000, 1000); }),
              HasSubstr("too many large triangles"));
}

}  // namespace
