#include "recognition/vfr/Face.h"

#include "images/eim/HistEqualization.h"

void vfr_setEyeDistance(egp_SpatialGraph& refGraphA, float eyeDistanceA) {
  const float distance = vfr_eyeDistance(refGraphA);
  if (!(distance > 0)) {
    throw ert_Error("%s:\nreference graph has no eye nodes",
                    "void vfr_setEyeDistance( egp_SpatialGraph& refGraphA, float eyeDistanceA )");
  }
  refGraphA.scaleAboutCenter(eyeDistanceA / distance);
}

void vfr_placeReference(egp_SpatialGraph& refGraphA, float eyeDistanceA, int32 imageWidthA) {
  vfr_setEyeDistance(refGraphA, eyeDistanceA);
  const float middle = imageWidthA / 2;
  refGraphA.translate(ets_Float3DVec(middle, middle, 0) - refGraphA.center());
}

vfr_AlignedFace::vfr_AlignedFace(const eim_ByteImage& faceImageA, const egp_SpatialGraph& faceGraphA,
                                 const egp_SpatialGraph& refGraphA, int32 widthA)
    : graphE(refGraphA) {
  const ets_Float2DAlt alt = vfr_faceAlt(faceGraphA, refGraphA);
  imageE.warp(faceImageA, alt, widthA, widthA);
  egp_SpatialGraph landmarks = faceGraphA;
  landmarks.mapXY(alt);
  graphE.mapXY(vfr_faceMap(refGraphA, landmarks));
}

void vfr_AlignedFace::equalize() { eim_HistEqualization().equalize(imageE, ets_IntRect(graphE.boundingBox()), imageE); }

eim_ByteImage vfr_patchAt(const eim_ByteImage& imageA, const ets_Float2DVec& positionA, int32 widthA) {
  if (imageA.size() == 0 || widthA < 1) throw ert_Error("vfr_patchAt: there is no patch of width %i", widthA);
  const ets_Int2DVec center = ets_Int2DVec().import(positionA, ebs_ROUND);
  eim_ByteImage patch(widthA, widthA);
  for (int32 y = 0; y < widthA; ++y) {
    const uint8* const row =
        imageA.row(int32(std::clamp<int64>(int64(center.y) - widthA / 2 + y, 0, imageA.height() - 1)));
    for (int32 x = 0; x < widthA; ++x) {
      patch.row(y)[x] = row[std::clamp<int64>(int64(center.x) - widthA / 2 + x, 0, imageA.width() - 1)];
    }
  }
  return patch;
}

uint32 vfr_imageStamp(const eim_ByteImage& imageA, int32 sampleCountA) {
  const int32 steps = std::max(ebs_toInt32(std::sqrt(sampleCountA)), 1);
  const int32 stepX = std::max(imageA.width() / steps, 1), stepY = std::max(imageA.height() / steps, 1);
  uint32 sums[2] = {uint32(imageA.width()), uint32(imageA.height())};
  for (int32 y = 0, odd = 0; y < imageA.height(); y += stepY, odd ^= 1) {
    for (int32 x = odd * (stepX / 2); x < imageA.width(); x += stepX) sums[odd] += imageA.row(y)[x];
  }
  const uint32 stamp = (sums[1] & 0xFFFF) + (sums[0] << 16);
  return stamp ? stamp : 1;
}

ets_Float2DAlt vfr_rotateImage(const eim_Image& srcImageA, eim_ByteImage& dstImageA, float angleA) {
  const float width = srcImageA.width(), height = srcImageA.height();
  ets_Float2DAlt alt;
  alt.rotation(angleA, ets_Float2DVec(srcImageA.width() >> 1, srcImageA.height() >> 1));
  ets_Float2DVec min = alt.map({0, 0}), max = min;
  for (const ets_Float2DVec& corner : {ets_Float2DVec(width, 0), ets_Float2DVec(0, height), {width, height}}) {
    const ets_Float2DVec turned = alt.map(corner);
    min = {std::min(min.x, turned.x), std::min(min.y, turned.y)};
    max = {std::max(max.x, turned.x), std::max(max.y, turned.y)};
  }
  alt.vecE -= min;
  dstImageA.warp(srcImageA, alt, ebs_round(max.x - min.x), ebs_round(max.y - min.y));
  return alt;
}
