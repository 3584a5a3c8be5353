#pragma once

#include "images/eim/ByteImage.h"
#include "mathematics/egp/Alignment.h"

// What the modules, creators and comparisons of this library share: a face is its picture and its landmarks, of which
// nodes 0 and 1 are the eyes.

// In x and y; -1 when an eye is missing.
inline float vfr_eyeDistance(const egp_SpatialGraph& graphA) { return graphA.nodeDistance(0, 1); }

// The nodes that a setting selects: those of the group with this number, or all by -1.
constexpr egp_GroupMask vfr_groupMask(int32 bitA) {
  return bitA < 0 || bitA > 31 ? egp_ALL_NODES : egp_GroupMask(uint32(1) << bitA);
}

// Scales reference landmarks about their centre until their eyes are so far apart. Throws when they have no two eyes.
void vfr_setEyeDistance(egp_SpatialGraph& refGraphA, float eyeDistanceA);
// The same, and then moves their centre to the middle of a square image.
void vfr_placeReference(egp_SpatialGraph& refGraphA, float eyeDistanceA, int32 imageWidthA);

// The transform, mirrored if need be, that brings a face to the reference landmarks.
inline ets_Float2DAlt vfr_faceAlt(const egp_SpatialGraph& graphA, const egp_SpatialGraph& refGraphA) {
  return egp_alt(graphA, refGraphA, ets_RIGID_MIRROR);
}
// The warp from reference landmarks onto those of a face. Nodes that the face lacks follow their neighbours.
inline ege_RBFMap2D vfr_faceMap(const egp_SpatialGraph& refGraphA, const egp_SpatialGraph& graphA) {
  return egp_createRBFMap(refGraphA, graphA, ets_RIGID_MIRROR, ege_RBF_LINEAR);
}

// A face in a picture of its own, which is a square, with the reference landmarks on those of the face. Where the
// reference lies tells how large the face becomes.
struct vfr_AlignedFace {
  vfr_AlignedFace(const eim_ByteImage& faceImageA, const egp_SpatialGraph& faceGraphA,
                  const egp_SpatialGraph& refGraphA, int32 widthA);
  // Spreads the grays by how often they occur in the box of the landmarks.
  void equalize();

  eim_ByteImage imageE;
  egp_SpatialGraph graphE;
};

// The pixels around a landmark, from its nearest pixel; outside the image its nearest pixels repeat.
eim_ByteImage vfr_patchAt(const eim_ByteImage& imageA, const ets_Float2DVec& positionA, int32 widthA);

// A number that tells pictures apart, from about so many of their pixels; never 0.
uint32 vfr_imageStamp(const eim_ByteImage& imageA, int32 sampleCountA);

// Turns a picture by an angle in radians into one that is just large enough for it. Returns the transform from the old
// points to the new ones.
ets_Float2DAlt vfr_rotateImage(const eim_Image& srcImageA, eim_ByteImage& dstImageA, float angleA);
