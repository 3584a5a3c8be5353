#include "patch_detectors/vcf/PrecisionDetector.h"

#include <cmath>

#include "patch_detectors/vcf/Image3C.h"

namespace {

// Whatever the model asks for: the integral images take 32 bytes a pixel, and small tiles more time than their windows.
constexpr int32 kMaxTileSize = 1024, kMinTileSize = 16;

// A region of a colour image, halved as often as the scale allows.
class HalvedRegion {
 public:
  // The image must stay, and have chrominance for every pixel.
  HalvedRegion(const eim_SegmLCByteImage& imageA, const ets_IntRect& regionA) : imageE(imageA), regionE(regionA) {}

  // At first the whole image.
  const eim_SegmLCByteImage& image() const { return levelE == 0 ? imageE : *halvedE; }
  int32 level() const { return levelE; }
  ets_Int2DVec corner() const { return levelE == 0 ? ets_Int2DVec() : regionE.vecMin; }

  // Until the scale is no more than 2^( level + exponentA ).
  void reduce(float scaleA, int32 exponentA) {
    while (scaleA > std::ldexp(1.0, levelE + exponentA) && part().width() > 1 && part().height() > 1) halve();
  }

 private:
  // The region as it lies in the image.
  ets_IntRect part() const { return levelE == 0 ? regionE : halvedE->rect(); }

  void halve() {
    const ets_IntRect part = this->part();
    const auto halved = ert_make<eim_SegmLCByteImage>();
    halved->size(part.width() / 2, part.height() / 2);
    const auto reducePlane = [&](const auto& sourceA, auto& targetA) {
      eim_meanOfFour(sourceA.row(part.vecMin.y) + part.vecMin.x, sourceA.width(), part.width(), part.height(),
                     targetA.data());
    };
    reducePlane(image().yImage(), halved->yImage());
    reducePlane(image().uvImage(), halved->uvImage());
    halvedE = halved;
    ++levelE;
  }

  const eim_SegmLCByteImage& imageE;
  ets_IntRect regionE;
  ert_TmplPtr<eim_SegmLCByteImage> halvedE;
  int32 levelE = 0;
};

}  // namespace

void vcf_ChannelArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("feature list = ", featureListE);
  if (fieldsA.writing()) return;
  constexpr char kRead[] = "esm_InStream& vcf_ChannelArr::read( esm_InStream& inA )";
  for (int32 i = 0; i < featureListE.size(); ++i) {
    const ebs_ObjectRef& feature = featureListE[i];
    if (!feature) throw ert_Error("%s:\nmissing feature", kRead);
    if (!feature->isKindOf(vcf_Feature::staticClassId())) {
      throw ert_Error("%s:\ninvalid feature (%s); must inherit vcf_Feature", kRead, feature->classId().name());
    }
  }
  channelsE.reset();
}

void vcf_ChannelArr::relaxStages(int32 stagesA) const {
  for (auto& channel : *channelsE) channel->activeStages(std::max(channel->stages() - stagesA, 1));
}

vcf_PrecisionDetector::vcf_PrecisionDetector() {
  useBorderInEffMaxScaleE = true;
  rollRefinementE = false;
}

void vcf_PrecisionDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  vcf_PatchSize patchSize(width(), height());
  fieldsA("patch size =            ", patchSize);
  groupingE.patchSizeE = {patchSize.widthE, patchSize.heightE};
  fieldsA("min distance =          ", minDistanceE);
  fieldsA("max distance =          ", maxDistanceE);
  fieldsA("min roll =              ", minRollE);
  fieldsA("max roll =              ", maxRollE);
  fieldsA("internal sensitivity =  ", internalSensitivityE);
  fieldsA("external sensitivity =  ", externalSensitivityE);
  fieldsA("min variance =          ", minVarianceE);
  fieldsA("scale step =            ", scaleStepE);
  fieldsA("border width =          ", borderE.widthE);
  fieldsA("border height =         ", borderE.heightE);
  fieldsA("split size =            ", splitSizeE);
  fieldsA("downscale exp =         ", downscaleExpE);
  fieldsA("border softening =      ", borderE.softeningE);
  fieldsA("overlap thr =           ", groupingE.overlapThrE);
  fieldsA("outlier roll dev =      ", groupingE.outlierRollDevE);
  fieldsA("outlier log scale dev = ", groupingE.outlierLogScaleDevE);
  fieldsA("outlier center dev =    ", groupingE.outlierCenterDevE);
  fieldsA("ref graph =             ", refGraphE);
  fieldsA("ref distance =          ", refDistanceE);
  fieldsA("pre channels =          ", preChannelsE);
  fieldsA("main channels =         ", mainChannelsE);
  fieldsA("pan map =               ", panMapE);
  fieldsA("tilt map =              ", tiltMapE);
  fieldsA("max objects =           ", maxObjectsE, 101);
  fieldsA("detections per object = ", detectionsPerObjectE, 101);
  if (fieldsA.reading()) searchE.reset();
}

void vcf_PrecisionDetector::init() const {
  if (splitSizeE < std::max(width(), height())) {
    throw ert_Error("void vcf_PrecisionDetector::init() const:\ninvalid value of split size (%i)", splitSizeE);
  }
  vlf_TwoStageDetector::init();
  if (maxObjectsE >= 0) searchE->maxObjects = ebs_round(maxObjectsE);
}

float vcf_PrecisionDetector::refDistance(const char* signatureA) const {
  if (!(refDistanceE > 0)) throw ert_Error("%s:\ninvalid value of ref distance (%g)", signatureA, refDistanceE);
  return refDistanceE;
}

const char* vcf_PrecisionDetector::processSignature() const {
  return "int32 vcf_PrecisionDetector::process( const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& "
         "infoArrA ) const";
}

bool vcf_PrecisionDetector::changeMaxObjects(float maxObjectsA) {
  if (maxObjectsA != maxObjectsE) searchE.reset();
  maxObjectsE = maxObjectsA;
  return true;
}

void vcf_PrecisionDetector::scan(const eim_Image& imageA, const ets_IntRect& regionA, float maxScaleA,
                                 vlf_HitList& hitsA) const {
  const auto* colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA);
  if (!colors) {
    throw ert_Error("%s:\nColor image required.\nInput image (%s) must be eim_SegmLCByteImage", processSignature(),
                    imageA.classId().name());
  }
  eim_SegmLCByteImage fullColors;
  if (colors->log2SizeRatio() != 0) {
    fullColors = *colors;
    fullColors.log2SizeRatio(0);
    colors = &fullColors;
  }
  colors->uvRow(0);  // throws when the two planes do not fit each other
  const int32 colorFormat = dynamic_cast<const vcf_Specs&>(mainChannelsE.channel(0).specs()).colorFormatE;
  const int32 maxHits = maxObjectsE >= 0 ? ebs_round(detectionsPerObjectE * maxObjectsE) : INT32_MAX;
  HalvedRegion region(*colors, regionA);
  vcf_Picture picture;
  for (float scale = searchE->minScale; scale < maxScaleA; scale *= scaleStepE) {
    region.reduce(scale, downscaleExpE);
    for (const ets_IntRect& tile : tiles(regionA, scale)) {
      if (hitsA.hits().size() >= maxHits) return;
      const ets_Float3DVec place = picture.imageE.create(region.image(), region.level(), region.corner(), tile, scale,
                                                         colorFormat, borderE.softeningE);
      picture.prepare(groupingE.patchSizeE);
      scanPicture(picture, tile, place.xy(), scale, hitsA);
    }
  }
}

std::vector<ets_IntRect> vcf_PrecisionDetector::tiles(const ets_IntRect& regionA, float scaleA) const {
  const auto scaled = [scaleA](double pixelsA) { return ebs_round(pixelsA * scaleA); };
  const ets_Int2DVec border(scaled(borderE.widthE), scaled(borderE.heightE));
  const ets_IntRect whole(regionA.vecMin - border, regionA.vecMax + border);
  // One side of the tiles: pairs of their first pixel and the one behind their last.
  const auto split = [&](int32 beginA, int32 endA, int32 patchSizeA) {
    const int32 size = endA - beginA, overlap = ebs_toInt32(std::ceil(patchSizeA * scaleA * 0.5));
    const int32 count =
        ebs_toInt32(std::ceil(size / (double(std::clamp(splitSizeE, kMinTileSize, kMaxTileSize)) * scaleA)));
    std::vector<std::pair<int32, int32>> parts;
    for (int32 i = 0; i < count; ++i) {
      const int32 begin = beginA + int64(size) * i / count, end = beginA + int64(size) * (i + 1) / count;
      parts.emplace_back(i > 0 ? begin - overlap : begin, i < count - 1 ? end + overlap : end);
    }
    return parts;
  };
  std::vector<ets_IntRect> tiles;
  const auto columns = split(whole.vecMin.x, whole.vecMax.x, width());
  for (const auto& [top, bottom] : split(whole.vecMin.y, whole.vecMax.y, height())) {
    for (const auto& [left, right] : columns) tiles.emplace_back(left, top, right, bottom);
  }
  return tiles;
}
