#pragma once

#include "images/eim/TestImages.h"
#include "tracking/vde/Detector.h"

// For tests: things that can be found in pictures, and a detector that really looks for them.

// A patch unlike any other place, the same for the same number.
inline eim_ByteImage vde_testPatch(int32 numberA, int32 sizeA) {
  eim_ByteImage coarse(sizeA / 2, sizeA / 2), patch;
  uint32 seed = 1000 + numberA;
  for (uint8& pixel : coarse) pixel = (seed = ebs_randomInt(seed)) >> 9;
  patch.rescale(coarse, sizeA, sizeA);
  return patch;
}

// Blends the patch into the image, scaled, with its upper left corner at a position.
inline void vde_paste(eim_ByteImage& imageA, const eim_ByteImage& patchA, int32 xA, int32 yA, double scaleA = 1,
                      double weightA = 1) {
  eim_ByteImage scaled;
  scaled.rescale(patchA, ebs_toInt32(patchA.width() * scaleA), ebs_toInt32(patchA.height() * scaleA));
  for (int32 y = 0; y < scaled.height(); ++y) {
    for (int32 x = 0; x < scaled.width(); ++x) {
      uint8& pixel = imageA.row(yA + y)[xA + x];
      pixel = ebs_toInt32(weightA * scaled.row(y)[x] + (1 - weightA) * pixel);
    }
  }
}

// The normalised correlation of the patch with the image at a position.
inline float vde_correlation(const eim_ByteImage& imageA, const eim_ByteImage& patchA, int32 xA, int32 yA) {
  double a = 0, b = 0, aa = 0, bb = 0, ab = 0;
  for (int32 y = 0; y < patchA.height(); ++y) {
    const uint8* const imageRow = imageA.row(yA + y) + xA;
    const uint8* const patchRow = patchA.row(y);
    int32 rowA = 0, rowB = 0, rowAA = 0, rowBB = 0, rowAB = 0;
    for (int32 x = 0; x < patchA.width(); ++x) {
      rowA += imageRow[x];
      rowB += patchRow[x];
      rowAA += imageRow[x] * imageRow[x];
      rowBB += patchRow[x] * patchRow[x];
      rowAB += imageRow[x] * patchRow[x];
    }
    a += rowA, b += rowB, aa += rowAA, bb += rowBB, ab += rowAB;
  }
  const double n = patchA.size(), variances = (aa - a * a / n) * (bb - b * b / n);
  return variances > 0 ? static_cast<float>((ab - a * b / n) / std::sqrt(variances)) : 0;
}

// Finds a patch at several sizes. Its landmarks are two opposite corners.
class vde_TestDetector : public vde_Detector {
 public:
  explicit vde_TestDetector(const eim_ByteImage& patchA) : patchE(patchA) {}

  int32 width() const override { return patchE.width(); }
  int32 height() const override { return patchE.height(); }

  int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const override {
    const eim_ByteImage& image = byteImage(imageA);
    const ets_IntRect region = regionA.isEmpty() ? image.rect() : regionA;
    infoArrA.clear();
    for (const float scale : {1.0f, 1.5f, 2.0f}) {
      eim_ByteImage scaled;
      scaled.rescale(patchE, ebs_toInt32(width() * scale), ebs_toInt32(height() * scale));
      for (int32 y = region.vecMin.y; y + scaled.height() <= region.vecMax.y; ++y) {
        for (int32 x = region.vecMin.x; x + scaled.width() <= region.vecMax.x; ++x) {
          const float act = 4 * vde_correlation(image, scaled, x, y) - 3;
          if (act > 0) infoArrA.append(vde_DetInfo(ets_Float3DVec(x, y, scale), act, 1, 2, 3));
        }
      }
    }
    if (infoArrA.suppressOverlaps(0.3, width(), height()) == 0) infoArrA.append(vde_DetInfo({0, 0, 1}, -1));
    return infoArrA.size();
  }

 protected:
  bool landmarks(const vde_DetInfo& infoA, const eim_Image*, egp_SpatialGraph& graphA, float&) const override {
    const ets_FloatRect box = infoA.box(width(), height());
    graphA.free();
    for (const ets_Float2DVec& corner : {box.vecMin, box.vecMax}) {
      egp_SpatialNode& node = graphA.addNode();
      node.idE = graphA.nodeCount();
      node.posE = ets_Float3DVec(corner);
    }
    return true;
  }

 private:
  eim_ByteImage patchE;
};
