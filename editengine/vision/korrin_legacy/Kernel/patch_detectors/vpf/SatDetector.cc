#include "patch_detectors/vpf/SatDetector.h"

#include <cmath>

#include "patch_detectors/vlf/SearchLimit.h"
#include "patch_detectors/vpf/PoseFeature.h"
#include "tracking/vde/Pose.h"

namespace {

// Lets any feature find what there is at the scanner's present scale.
void scan(const vpf_Feature& featureA, vpf_SatScanner& scannerA, const vpf_Search& searchA, vpf_Hits& hitsA) {
  if (const auto* const searching = dynamic_cast<const vpf_SearchFeature*>(&featureA)) {
    return searching->scan(scannerA, searchA, hitsA);
  }
  hitsA.infosE.size(0);
  scannerA.forPositions([&] { hitsA.add(scannerA, scannerA.activity(featureA, searchA.minVarE)); });
}

}  // namespace

void vpf_SatDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(106, classId());
  fieldsA("patch width =   ", patchWidthE);
  fieldsA("patch height =  ", patchHeightE);
  fieldsA("min def scale = ", minDefScaleE);
  fieldsA("max def scale = ", maxDefScaleE);
  fieldsA("scale step =    ", scaleStepE);
  fieldsA("overlap thr =   ", overlapThrE);
  fieldsA("border width =  ", borderWidthE);
  fieldsA("border height = ", borderHeightE);
  fieldsA("ref graph = ", refGraphE);
  fieldsA("ref id 1 =  ", refId1E);
  fieldsA("ref id 2 =  ", refId2E);
  if (fieldsA.version() < 106) readPreFilter(fieldsA);
  fieldsA("hit limit = ", hitLimitE, 101);
  if (fieldsA.version() < 102) readPreFeature(fieldsA);
  featureE.field(fieldsA, "feature = ", classId().name());
  if (fieldsA.version() == 103) {
    ebs_ObjectRef turnedFeature;  // never used
    fieldsA("feature r45 =", turnedFeature);
  }
  fieldsA("compact features = ", compactFeaturesE, 105);
  fieldsA("min contrast = ", minContrastE, 105);
  if (!fieldsA.reading()) return;
  minScaleE = maxScaleE = -1;
  changeRollRange(rollMinE, rollRangeE);  // of the model before, which this one may not handle
  channelsE.reset();
  init();
}

// Older models chose features for a first look here. Those that did so are refused.
void vpf_SatDetector::readPreFilter(ebs_Fields& fieldsA) {
  bool hasPreFilter = false;
  fieldsA("pre filter =", hasPreFilter);
  if (hasPreFilter) {
    throw ert_Error("esm_InStream& %s::read( esm_InStream& inA ):\npre filter: deprecated functionality",
                    classId().name());
  }
  if (fieldsA.version() >= 102) return;
  int32 stride = 0;
  float activity = 0;
  fieldsA("pre scan stride =", stride);
  fieldsA("pre scan activity =", activity);
}

void vpf_SatDetector::readPreFeature(ebs_Fields& fieldsA) {
  ebs_ObjectRef feature;
  fieldsA("pre feature =", feature);
  if (feature) {
    throw ert_Error(
        "esm_InStream& %s::read( esm_InStream& inA ):\npre-feature definition was moved to class vpf_SatFeature",
        classId().name());
  }
}

ets_Int2DVec vpf_SatDetector::featureSize() const {
  return featureE.size() > 0 ? ets_Int2DVec(featureE[0]->patchWidth(), featureE[0]->patchHeight()) : ets_Int2DVec();
}

void vpf_SatDetector::init() const {
  if (featureE.size() == 0) return;
  const auto check = [this](int32 sizeA, int32 featureSizeA, const char* nameA) {
    const char* const fault = sizeA < 1 ? "not specified" : sizeA != featureSizeA ? "inconsistent" : nullptr;
    if (fault) throw ert_Error("void %s::init() const:\npatch %s %s", classId().name(), nameA, fault);
  };
  check(width(), featureSize().x, "width");
  check(height(), featureSize().y, "height");
  if (channelsE->empty()) channelsE = setupFeature();
  scannerE->patchWidthE = width();
  scannerE->patchHeightE = height();
  scannerE->minScaleE = minScaleE != -1 ? minScaleE : minDefScaleE;
  scannerE->maxScaleE = maxScaleE != -1 ? maxScaleE : maxDefScaleE;
  scannerE->scaleStepE = scaleStepE;
  scannerE->borderWidthE = borderWidthE;
  scannerE->borderHeightE = borderHeightE;
}

vpf_SatDetector::Channels vpf_SatDetector::featureChannels(const char* signatureA) const {
  if (compactFeaturesE) vpf_checkCompactContrast(minContrastE, signatureA);
  Channels channels;
  for (int32 i = 0; i < featureE.size(); ++i) {
    channels.emplace_back().share(featureE[i].ref());
    auto* const feature = dynamic_cast<vpf_SearchFeature*>(channels.back().ptr());
    if (compactFeaturesE && feature) feature->compactFeatures();
  }
  return channels;
}

const egp_SpatialGraph& vpf_SatDetector::refGraph(int32 indexA) const {
  init();
  const Channels& channels = *channelsE;
  if (indexA >= 0 && indexA < std::ssize(channels)) {
    return channels[indexA]->hasGraph() ? channels[indexA]->graph() : refGraph();
  }
  if (indexA == 0) return refGraph();
  throw ert_Error("egp_SpatialGraph& %s::refGraph( int32 indexA ) const:\nindexA is out of range", classId().name());
}

bool vpf_SatDetector::landmarks(const vde_DetInfo& infoA, const eim_Image*, egp_SpatialGraph& graphA, float&) const {
  graphA = refGraph(infoA.gdxE);
  vde_placeGraph(infoA, width(), height(), graphA);
  return true;
}

bool vpf_SatDetector::changeRange(float minDistA, float maxDistA) {
  const ebs_String signature =
      ebs_String::fromFormat("void %s::setRange( float minDistA, float maxDistA )", classId().name());
  const float distance = refDistance(refGraph(), refId1E, refId2E, signature.c_str());
  minScaleE = std::max(std::min(minDistA, maxDistA) / distance, 1.0f);
  maxScaleE = maxDistA / distance;
  return true;
}

bool vpf_SatDetector::changeRollRange(float startA, float extentA) {
  const bool handlesRoll = featureE.size() > 0 && featureE[0]->handlesRoll();
  rollMinE = handlesRoll ? startA : 0;
  rollRangeE = handlesRoll ? extentA : 0;
  return handlesRoll;
}

template <class Function>
void vpf_SatDetector::forScales(const eim_ByteImage& imageA, const ets_IntRect& regionA, Function scanA) const {
  vpf_SatScanner& scanner = *scannerE;
  scanner.assign(imageA, regionA);
  const float minDeviation = float(width()) * height() * minContrastE;
  const vpf_Search search{rollMinE, rollRangeE, overlapThrE, minDeviation * minDeviation};
  vlf_SearchLimit limit(regionA);
  while (scanner.positions() > 0) {
    limit.count(scanner.positions());
    scanA(scanner, search);
    if (!scanner.nextScale()) break;
  }
}

int32 vpf_SatDetector::process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const {
  const eim_ByteImage& image = byteImage(imageA);
  init();
  if (channelsE->empty()) {
    throw ert_Error(
        "int32 %s::process( const eim_ByteImage& imageA, vde_DetInfoArr& infoArrA ) const:\nfeature missing",
        classId().name());
  }
  const ets_IntRect region = vlf_scanRegion(image, regionA);
  vpf_Hits hits;
  infoArrA.size(0);
  forScales(image, region, [&](vpf_SatScanner& scanner, const vpf_Search& search) {
    int32 number = 0;
    for (const ebs_RefTo<vpf_Feature>& feature : *channelsE) {
      scan(*feature, scanner, search, hits);
      for (vde_DetInfo& info : hits.infosE) info.gdxE = number;
      infoArrA.append(hits.infosE);
      ++number;
    }
  });
  infoArrA.suppressOverlaps(overlapThrE, width(), height());
  hits.bestE.gdxE = 0;  // features do not tell their own number
  return report(hits.bestE, hitLimitE, region, infoArrA);
}

int32 vpf_SatDetector::report(vde_DetInfo bestA, int32 minHitsA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) {
  if (infoArrA.removeBelowHits(minHitsA) == 0) {
    if (bestA.actE >= 0) bestA.actE = -1;
    infoArrA.append(bestA);
  }
  for (vde_DetInfo& info : infoArrA) {
    info.actE = static_cast<float>(std::tanh(0.5 * (0.01f * info.actE)));
    info.ulsE += ets_Float3DVec(regionA.vecMin.x, regionA.vecMin.y, 0);
  }
  return infoArrA.size();
}

bool vpf_PyramidSatDetector::convertFrom(const ebs_Object& objectA) {
  const auto* const detector = dynamic_cast<const vpf_SatDetector*>(&objectA);
  if (!detector) return false;
  vpf_SatDetector::operator=(*detector);
  return true;
}

vpf_SatDetector::Channels vpf_PyramidSatDetector::setupFeature() const {
  Channels channels = featureChannels("void vpf_PyramidSatDetector::setupFeature() const");
  for (int32 i = 0; i < featureE.size(); ++i) {
    const auto* const feature = dynamic_cast<const vpf_PoseFeature*>(featureE[i].ptr());
    if (!feature || !feature->mirrorXFlagE) continue;
    const auto mirrored = ert_make<vpf_PoseFeature>(*feature);
    mirrored->mirrorX();
    channels.emplace_back().share(mirrored);
  }
  return channels;
}

int32 vpf_PyramidSatDetector::channels() const {
  init();
  return static_cast<int32>(channelsE->size());
}

vpf_PoseFeature* vpf_PyramidSatDetector::poseFeature(int32 channelA) const {
  if (channelA < 0 || channelA >= channels()) {
    throw ert_Error("vpf_PyramidSatDetector: there are %i channels, but no %i", channels(), channelA);
  }
  return dynamic_cast<vpf_PoseFeature*>((*channelsE)[channelA].ptr());
}

float vpf_PyramidSatDetector::setChannelParameter(int32 channelA, float minDistA, float maxDistA) {
  const vpf_PoseFeature* const feature = poseFeature(channelA);
  if (!feature) return 0;
  const float distance =
      refDistance(feature->refGraphE, feature->refId1E, feature->refId2E,
                  "void vpf_PyramidSatDetector::setChannelParameter( int32 channelA, float minDistA, float maxDistA )");
  minScaleE = feature->refDistanceScaleFactorE * minDistA / distance;
  maxScaleE = maxDistA > 0 ? maxDistA / distance : -1;
  if (maxDistA > 0) minScaleE = std::min(minScaleE, maxScaleE);
  minScaleE = std::max(minScaleE, 1.0f);
  return distance;
}

int32 vpf_PyramidSatDetector::pyramidProcess(int32 channelA, const eim_ByteImage& imageA, const ets_IntRect& regionA,
                                             vde_DetInfoArr& infoArrA) const {
  constexpr char kSignature[] =
      "int32 vpf_PyramidSatDetector::pyramidProcess( const eim_ByteImage& imageA, vde_DetInfoArr& infoArrA ) const";
  if (channels() == 0) throw ert_Error("%s:\nfeature missing", kSignature);
  const vpf_PoseFeature* const feature = poseFeature(channelA);
  if (!feature) throw ert_Error("%s only support vpf_PoseFeature\n", kSignature);
  const ets_IntRect region = vlf_scanRegion(imageA, regionA);
  vpf_Hits hits;
  infoArrA.size(0);
  forScales(imageA, region, [&](vpf_SatScanner& scanner, const vpf_Search& search) {
    feature->scan(scanner, search, hits);
    infoArrA.append(hits.infosE);
  });
  infoArrA.suppressOverlapsSamePose(overlapThrE, width(), height());
  return report(hits.bestE, feature->hitLimitE, region, infoArrA);
}

void vpf_PyramidSatDetector::setGraphId(int32 channelA, ebs_ObjectList& graphListA) {
  if (vpf_PoseFeature* const feature = poseFeature(channelA)) feature->setGraphId(graphListA);
}
