#include "recognition/vfr/QualityFilter.h"

#include <array>
#include <bit>

#include "images/eim/FloatImage.h"
#include "mathematics/vop/FFT2D.h"
#include "recognition/vfr/Face.h"

namespace {

// Calls the action with x and y of each pixel of an area that lies in the polygon.
template <class Action>
void forPixelsInside(const ets_FloatPolygon& polygonA, const ets_IntRect& areaA, Action actionA) {
  if (polygonA.size() < 3) return;
  ets_FloatRect box = polygonA.boundingRect();
  box.expand(1);  // for the pixels on its sides
  const ets_IntRect area = ets_IntRect(box) & areaA;
  for (int32 y = area.vecMin.y; y < area.vecMax.y; ++y) {
    for (int32 x = area.vecMin.x; x < area.vecMax.x; ++x) {
      if (polygonA.inside(x, y)) actionA(x, y);
    }
  }
}

// Calls the action with the grays of a landmark's pixel and its neighbours, as far as they are in the image.
template <class Action>
void forGraysAround(const egp_SpatialNode& nodeA, const eim_ByteImage& imageA, Action actionA) {
  const int64 column = ebs_toInt32(nodeA.posE.x), row = ebs_toInt32(nodeA.posE.y);
  for (int64 y = std::max<int64>(row - 1, 0); y <= std::min<int64>(row + 1, imageA.height() - 1); ++y) {
    for (int64 x = std::max<int64>(column - 1, 0); x <= std::min<int64>(column + 1, imageA.width() - 1); ++x) {
      actionA(imageA.row(y)[x]);
    }
  }
}

int32 bits(int32 valueA) { return std::bit_width(uint32(std::max(valueA, 0))); }

void measureGrays(const eim_ByteImage& imageA, const ets_FloatPolygon& faceA, vfr_Quality& qualityA) {
  std::array<int32, 256> histogram{};
  forPixelsInside(faceA, imageA.rect(), [&](int32 x, int32 y) { ++histogram[imageA.row(y)[x]]; });
  int32 levels = 0;
  for (int32 gray = 0; gray < 256; ++gray) {
    if (histogram[gray] == 0) continue;
    qualityA.minimum = std::min(qualityA.minimum, gray);
    qualityA.maximum = gray;
    if (gray < 255 && histogram[gray] > 10) ++levels;
  }
  qualityA.levelBits = bits(levels);
  qualityA.rangeBits = bits(qualityA.maximum - qualityA.minimum);
}

}  // namespace

void vfr_QualityFilter::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("ref graph =\t\t\t\t", refGraphE);
  fieldsA("scale factor =\t\t\t\t", scaleFactorE);
  fieldsA("work width =\t\t\t\t", workWidthE);
  fieldsA("low frequency band =\t\t", lowFrequencyBandE);
  fieldsA("middle frequency band =\t", middleFrequencyBandE);
  fieldsA("high frequency band =\t\t", highFrequencyBandE);
  fieldsA("saturation range =\t\t\t", saturationRangeE);
  fieldsA("feature node on/off =\t\t", featureNodeOnOffE);
  fieldsA("saturation intensity threshold = ", saturationIntensityThresholdE);
  fieldsA("saturation area threshold = ", saturationAreaThresholdE);
  fieldsA("output further info = ", outputFurtherInfoE);
}

void vfr_QualityFilter::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const egp_SpatialGraph& face = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  egp_SpatialGraph ref = *refGraphE;
  if (featureNodeOnOffE.size() < ref.nodeCount()) {
    throw ert_Error("%s:\nfeature node on/off has only %i entries for %i nodes",
                    "void vfr_QualityFilter::inProcess() const", featureNodeOnOffE.size(), ref.nodeCount());
  }
  ref.scaleAboutCenter(scaleFactorE);
  const vfr_AlignedFace aligned(image, face, ref, workWidthE);

  qualityE.reset();
  measureGrays(image, face.convexHull(), *qualityE);
  measureContrast(aligned.imageE, ref);
  measureFrequencies(aligned.imageE, ref.convexHull());
  qualityE->quality = static_cast<float>(qualityE->frequencyRatio * 100.0 / qualityE->contrast);
  findSaturation(image, face, ref);
  if (!outputFurtherInfoE) return;
  qualityE->graph = aligned.graphE;
  showSaturation(image, face.convexHull());
}

void vfr_QualityFilter::measureContrast(const eim_ByteImage& alignedFaceA, const egp_SpatialGraph& refA) const {
  double count = 0, sum = 0, squareSum = 0;
  for (int32 i = 0; i < refA.nodeCount(); ++i) {
    if (featureNodeOnOffE[i] != 1) continue;
    forGraysAround(refA.node(i), alignedFaceA, [&](int32 grayA) {
      ++count;
      sum += grayA;
      squareSum += grayA * grayA;
    });
  }
  const double mean = sum / count, variance = squareSum / count - mean * mean;
  qualityE->nodeMean = static_cast<float>(mean);
  qualityE->contrast = static_cast<float>(variance / (qualityE->rangeBits * qualityE->rangeBits));
}

void vfr_QualityFilter::measureFrequencies(const eim_ByteImage& alignedFaceA, const ets_FloatPolygon& hullA) const {
  double count = 0, sum = 0;
  forPixelsInside(hullA, alignedFaceA.rect(), [&](int32 x, int32 y) {
    const int32 gray = alignedFaceA.row(y)[x];
    ++count;
    sum += gray;
    if (gray >= saturationThreshold()) ++qualityE->saturatedCount;
  });
  const float mean = static_cast<float>(sum / count);
  eim_FloatImage pattern(alignedFaceA.width(), alignedFaceA.height());
  pattern.fill(0);
  forPixelsInside(hullA, alignedFaceA.rect(),
                  [&](int32 x, int32 y) { pattern.row(y)[x] = alignedFaceA.row(y)[x] - mean; });
  egc_FFT2D(pattern, pattern, false);

  double middle = 0, others = 0;
  for (int32 y = 0; y < pattern.height(); ++y) {
    for (int32 x = 0; x < pattern.width(); ++x) {
      const int32 fx = x - pattern.width() / 2, fy = y - pattern.height() / 2;
      const float frequency = static_cast<float>(std::sqrt(double(fx * fx + fy * fy)));
      const bool isMiddle = middleFrequencyBandE < frequency && frequency < highFrequencyBandE;
      (isMiddle ? middle : others) += pattern.row(y)[x];
    }
  }
  qualityE->frequencyRatio = static_cast<float>(middle / others);
}

void vfr_QualityFilter::findSaturation(const eim_ByteImage& imageA, const egp_SpatialGraph& faceA,
                                       const egp_SpatialGraph& refA) const {
  qualityE->nodeFlags.size(refA.nodeCount());
  qualityE->nodeFlags.fill(1);
  qualityE->saturated =
      qualityE->saturatedCount > saturationAreaThresholdE && qualityE->maximum > saturationIntensityThresholdE;
  if (!qualityE->saturated) return;
  for (int32 i = 0; i < refA.nodeCount(); ++i) {
    const int32 index = faceA.nodeIndex(refA.node(i).idE);
    if (index < 0) continue;
    forGraysAround(faceA.node(index), imageA, [&](int32 grayA) {
      if (grayA > saturationThreshold()) qualityE->nodeFlags[i] = 0;
    });
  }
}

void vfr_QualityFilter::showSaturation(const eim_ByteImage& imageA, const ets_FloatPolygon& hullA) const {
  eim_ByteImage& mask = qualityE->saturationMask;
  mask.size(imageA.width(), imageA.height());
  mask.fill(1);
  if (!qualityE->saturated) return;
  ets_FloatRect box = dcr().boundingBox();
  box.vecMax += {1, 1};
  forPixelsInside(hullA, ets_IntRect(box) & imageA.rect(),
                  [&](int32 x, int32 y) { mask.row(y)[x] = imageA.row(y)[x] <= saturationThreshold(); });
}
