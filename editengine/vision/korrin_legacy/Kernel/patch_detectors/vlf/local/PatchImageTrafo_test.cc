/*
 * Checks the patch transform on drawn faces whose right answers are known. A small 3-D face is
 * turned, scaled and moved into an image, a bright spot is drawn at each landmark, and the
 * transform is run on image and landmarks together. The tests then look at the patch and the
 * returned graph, which must agree: where a node ends up, its spot must be too. A second test
 * compares a face with its mirror image, and a third covers the accepted image types, the patch
 * size and the error messages.
 */
#include "patch_detectors/vlf/local/PatchImageTrafo.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/UVByteImage.h"
#include "mathematics/egp/TestGraph.h"
#include "patch_detectors/vlf/Library.h"
#include "tracking/vde/Pose.h"

namespace {

using testing::HasSubstr;

// The eyes, the tip of the nose and the corners of the mouth.
egp_SpatialGraph face() { return egp_testGraph({{-30, -20, 0}, {30, -20, 0}, {0, 8, 25}, {-20, 30, 5}, {20, 30, 5}}); }

// The face as it lies in an image, with this pose in degrees.
egp_SpatialGraph faceInImage(const ets_Float3DVec& poseA, float scaleA) {
  // Turns and scales the face around 0 and only then moves it, so that the nodes' origin comes to
  // lie at (150, 140) in the image whatever the pose.
  egp_SpatialGraph graph = face();
  graph.principalMatE = vde_poseMat(poseA, vde_ROLL_TILT_PAN);
  const ets_Float3DMat mat = graph.principalMatE;
  graph.transform(mat * scaleA, {});
  // Set again after the transform, so that the graph's pose is the rotation alone, without scaleA.
  graph.principalMatE = mat;
  graph.translate(ets_Float3DVec(150, 140, 0));
  return graph;
}

// A dark image with a bright spot at each node, the brighter, the greater its id.
eim_ByteImage spotsAt(const egp_SpatialGraph& graphA) {
  // Large enough for the face around (150, 140) at the scales used here.
  eim_ByteImage image(300, 280);
  for (int32 y = 0; y < image.height(); ++y) {
    for (int32 x = 0; x < image.width(); ++x) {
      double light = 0;
      for (int32 i = 0; i < graphA.nodeCount(); ++i) {
        const double distance = (graphA.node(i).posE.xy() - ets_Float2DVec(x, y)).norm();
        // The spots are cones that fade to nothing 12 pixels from their node. Where two overlap
        // the brighter one counts, not the sum, so a peak keeps its own height. With id 5 the peak
        // is 130 + 125 = 255, the most that a byte holds; greater ids would not fit.
        light = std::max(light, (130 + 25 * graphA.node(i).idE) * (1 - distance / 12));
      }
      image.row(y)[x] = ebs_toInt32(light);
    }
  }
  return image;
}

// Patches of 80 x 90 pixels in which the nodes 1 and 2, the eyes, are 40 pixels apart. They are 60
// apart in face(), so the layout shrinks to two thirds. The landmarks' centre belongs at the
// patch's centre plus the offset: (40 + 1, 45 - 2) = (41, 43), the point that the tests below
// expect.
vlf_PatchImageTrafo trafo() {
  return vlf_PatchImageTrafo(ebs_ObjectRef(face()), false, 80, 90, vde_RefDistance(1, 2, 40), {1, -2});
}

}  // namespace

// Runs poses, scales and both switches against each other, since each combination must bring the
// landmarks to the same centre and size.
TEST(PatchImageTrafo, BringsLandmarksIntoTheirPlaces) {
  vlf_initLib();
  // Tilt, pan and roll in degrees. The roll goes as far as upside down, because the patch has to
  // undo it entirely, while tilt and pan stay small.
  const ets_Float3DVec poses[] = {{0, 0, 0}, {0, 0, 70}, {0, 15, 180}, {-10, 20, -100}};
  for (const ets_Float3DVec& pose : poses) {
    // The eyes are 54 or 108 pixels apart before tilt and pan, so one pixel of the patch covers
    // about 1.35 or 2.7 of the image.
    for (const float scale : {0.9f, 1.8f}) {
      for (const bool depthFit : {false, true}) {
        for (const bool fullWarp : {false, true}) {
          SCOPED_TRACE(testing::Message() << pose.z << " " << scale << " " << depthFit << fullWarp);
          const egp_SpatialGraph graph = faceInImage(pose, scale);
          vlf_PatchImageTrafo patchTrafo = trafo();
          patchTrafo.depthFitE = depthFit;
          patchTrafo.fullWarpE = fullWarp;
          eim_ByteImage patch;
          egp_SpatialGraph moved;
          patchTrafo.process(spotsAt(graph), graph, patch, moved);
          ASSERT_EQ(patch.rect(), ets_IntRect(0, 0, 80, 90));

          // The pose keeps tilt and pan alone, the depth is that of the patch, and the spots went with the nodes.
          const ets_Float3DVec movedPose = vde_poseVec(moved.principalMatE, vde_ROLL_TILT_PAN);
          // Without the depth fit the landmarks are taken as flat, so the pose is only roughly
          // kept and gets 10 degrees of room instead of 0.1.
          EXPECT_LT((movedPose - ets_Float3DVec(pose.x, pose.y, 0)).norm(), depthFit ? 0.1 : 10);
          EXPECT_NEAR(moved.principalMatE.det(), 1, 1e-4);
          // Measured in three dimensions, so the 40 pixels hold for a panned face too only if the
          // depth was scaled along with x and y.
          EXPECT_NEAR((moved.node(0).posE - moved.node(1).posE).norm(), 40, depthFit ? 0.1 : 4);
          EXPECT_LT((ets_Float2DVec(moved.center().xy()) - ets_Float2DVec(41, 43)).norm(), 0.01);
          for (int32 i = 0; i < moved.nodeCount(); ++i) {
            const ets_Int2DVec at = ets_Int2DVec().import(moved.node(i).posE.xy(), ebs_ROUND);
            // A spot loses a twelfth of its peak per image pixel, so 0.85 of the peak allows 12 *
            // 0.15 = 1.8 image pixels for rounding to a whole patch pixel and for resampling.
            EXPECT_GT(patch.row(at.y)[at.x], 0.85 * (130 + 25 * moved.node(i).idE)) << i;
          }
        }
      }
    }
  }

  // The eyes alone are enough.
  const egp_SpatialGraph graph = faceInImage({0, 0, 50}, 1);
  vlf_PatchImageTrafo patchTrafo = trafo();
  // With two nodes the centre lies halfway between the eyes. At 40 pixels apart they belong 20 to
  // the left and right of (41, 43), which gives x = 21 and x = 61.
  patchTrafo.refGraphE = egp_testGraph({{-30, 0, 0}, {30, 0, 0}});
  eim_ByteImage patch;
  egp_SpatialGraph moved;
  patchTrafo.process(spotsAt(graph), graph, patch, moved);
  EXPECT_LT((moved.node(0).posE - ets_Float3DVec(21, 43, 0)).norm(), 0.01);
  EXPECT_LT((moved.node(1).posE - ets_Float3DVec(61, 43, 0)).norm(), 0.01);
}

// A face that looks to the other side gives the same patch as its mirror image.
TEST(PatchImageTrafo, TurnsAllFacesToOneSide) {
  vlf_initLib();
  const egp_SpatialGraph graph = faceInImage({5, 20, 30}, 1.5);
  const eim_ByteImage image = spotsAt(graph);
  eim_ByteImage mirrored = image;
  mirrored.mirrorX();
  egp_SpatialGraph mirroredGraph = graph;
  // The ids 1 and 2 change places, as do 4 and 5, while 3, the tip of the nose, is its own
  // partner. The nodes keep their index, so node i is the same spot of the face in both graphs.
  const int32 partners[] = {2, 1, 3, 5, 4};
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    mirroredGraph.node(i).idE = partners[i];
    // Follows the pixels: mirrorX brings column x to width - 1 - x, so in this image x = 150
    // becomes 149.
    mirroredGraph.node(i).posE.x = image.width() - 1 - graph.node(i).posE.x;
  }
  // Mirroring keeps the tilt and turns the signs of pan and roll.
  mirroredGraph.principalMatE = vde_poseMat({5, -20, -30}, vde_ROLL_TILT_PAN);

  vlf_PatchImageTrafo patchTrafo = trafo();
  patchTrafo.enforcePositivePanE = true;
  eim_ByteImage patch, mirroredPatch;
  egp_SpatialGraph moved, mirroredMoved;
  // Works without a map of the ids, as the pan of 20 degrees is already positive and nothing has
  // to be mirrored. The mirrored face below has a pan of -20 and needs the map.
  patchTrafo.process(image, graph, patch, moved);
  EXPECT_THAT(ert_messageOf([&] { patchTrafo.process(mirrored, mirroredGraph, mirroredPatch); }),
              HasSubstr("nodeIdMapE not set"));
  patchTrafo.nodeIdMapE = ebs_IntArr{1, 2, 4, 5};
  for (const bool depthFit : {false, true}) {
    for (const bool fullWarp : {false, true}) {
      SCOPED_TRACE(testing::Message() << depthFit << fullWarp);
      patchTrafo.depthFitE = depthFit;
      patchTrafo.fullWarpE = fullWarp;
      patchTrafo.process(image, graph, patch, moved);
      patchTrafo.process(mirrored, mirroredGraph, mirroredPatch, mirroredMoved);
      int32 greatest = 0;
      for (int32 i = 0; i < patch.size(); ++i) {
        greatest = std::max(greatest, std::abs(int32(patch.data()[i]) - mirroredPatch.data()[i]));
      }
      EXPECT_LE(greatest, 2);
      for (int32 i = 0; i < graph.nodeCount(); ++i) {
        // The flip must give the mirrored nodes their first ids back at the same index, which is
        // why nodes can be compared one by one.
        EXPECT_EQ(moved.node(i).idE, mirroredMoved.node(i).idE);
        EXPECT_LT((moved.node(i).posE - mirroredMoved.node(i).posE).norm(), 0.01);
      }
      EXPECT_LT((moved.principalMatE.row(0) - mirroredMoved.principalMatE.row(0)).norm(), 1e-3);
      EXPECT_LT((moved.principalMatE.row(2) - mirroredMoved.principalMatE.row(2)).norm(), 1e-3);
    }
  }
}

TEST(PatchImageTrafo, KnowsWhichImagesItTakes) {
  vlf_initLib();
  vlf_PatchImageTrafo patchTrafo = trafo();
  const egp_SpatialGraph graph = faceInImage({}, 1);
  eim_ByteImage gray(20, 24);
  eim_UVByteImage color(300, 280), out;
  // Chrominance images are taken as long as fullWarpE is off; the same call is refused further
  // down once it is on.
  patchTrafo.process(color, graph, out);
  EXPECT_EQ(out.rect(), ets_IntRect(0, 0, 80, 90));
  EXPECT_THAT(ert_messageOf([&] { patchTrafo.process(gray, graph, out); }),
              HasSubstr("combination in-image (eim_ByteImage) and out-image (eim_UVByteImage) is not yet supported"));
  patchTrafo.fullWarpE = true;
  EXPECT_THAT(ert_messageOf([&] { patchTrafo.process(color, graph, out); }), HasSubstr("fullWarpE = true"));
  // With -1 the output image's present size counts, so gray keeps its 20 x 24 pixels.
  patchTrafo.widthE = patchTrafo.heightE = -1;
  patchTrafo.process(spotsAt(graph), graph, gray);
  EXPECT_EQ(gray.rect(), ets_IntRect(0, 0, 20, 24));
  // Both ids name the same node, so there is no distance that could be brought to 40 pixels.
  patchTrafo.refDistanceE.set(1, 1, 40);
  EXPECT_THAT(ert_messageOf([&] { patchTrafo.process(gray, graph, gray); }), HasSubstr("invalid ref distance"));

  // A full warp takes longer, the more landmarks there are.
  egp_SpatialGraph large = graph;
  while (large.nodeCount() < 1000) large.addNode();
  // About a million pixels with 1000 landmarks. The reference distance is still the invalid one
  // from above, so the size has to be checked before it for this message to appear.
  patchTrafo.widthE = patchTrafo.heightE = 1001;
  EXPECT_THAT(ert_messageOf([&] { patchTrafo.process(gray, large, gray); }),
              HasSubstr("1001 x 1001 pixels is too large"));
}
