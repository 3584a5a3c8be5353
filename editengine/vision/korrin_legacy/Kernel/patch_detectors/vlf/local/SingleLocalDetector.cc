/*
 * Finds an object by letting a cascade look at windows of a normalised image at several scales.
 * process() normalises the image, has scan() add the windows of one scale to the shared sums, and
 * turns the sums into a mean place and size for the reference graph. That graph is then carried
 * back into the input image and, if there is a merger, joined with the input landmarks.
 */
#include "patch_detectors/vlf/local/SingleLocalDetector.h"

#include <cmath>

#include "foundation/ebs/Limits.h"
#include "mathematics/egp/Alignment.h"
#include "mathematics/egp/GraphOperators.h"
#include "patch_detectors/vlf/Pyramid.h"
#include "patch_detectors/vlf/SearchLimit.h"
#include "tracking/vde/ImageTrafo.h"

namespace {

constexpr char kProcess[] =
    "float vlf_SingleLocalDetector::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, "
    "egp_SpatialGraph& outGraphA ) const )";

}  // namespace

// Over all windows of all scales.
struct vlf_SingleLocalDetector::Sums {
  double weight = 0;
  ets_Double2DVec center;  // weighted
  double logScale = 0;     // weighted
  int64 windows = 0;
};

void vlf_SingleLocalDetector::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("image trafo =      ", imageTrafoE);
  fieldsA("feature =          ", featureE);
  fieldsA("stage base =       ", stageBaseE);
  fieldsA("min scale =        ", minScaleE);
  fieldsA("max scale =        ", maxScaleE);
  fieldsA("scale step =       ", scaleStepE);
  fieldsA("stride =           ", strideE);
  fieldsA.optional("dense stage drop = ", denseStageDropE);
  fieldsA("ref graph =        ", refGraphE);
  fieldsA.optional("graph merger =     ", graphMergerE);
  fieldsA("conf map =         ", confMapE);
}

float vlf_SingleLocalDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                       egp_SpatialGraph& outGraphA) const {
  if (!imageTrafoE) throw ert_Error("%s:\nmissing or invalid image trafo", kProcess);
  if (!featureE) throw ert_Error("%s:\nmissing or invalid feature", kProcess);
  // A stride of 0 would keep the loops in scan() from ever moving on.
  if (strideE < 1) throw ert_Error("%s:\ninvalid stride (%i)", kProcess, strideE);
  if (minScaleE < maxScaleE && !(minScaleE > 0 && scaleStepE >= ebs_MIN_SCALE_STEP)) {
    throw ert_Error("%s:\ninvalid scale range (%g) or step (%g)", kProcess, minScaleE, scaleStepE);
  }

  eim_ByteImage image;
  egp_SpatialGraph graph;
  imageTrafoE->process(imageA, inGraphA, image, graph);
  // Leads from the normalised image back to the input. It must be computed here, as graph is
  // overwritten with the reference graph below.
  const ets_Float2DAlt toInput = egp_alt(graph, inGraphA, ets_RIGID);

  Sums sums;
  vlf_Pyramid pyramid(image, image.rect());
  vlf_Picture picture;
  vlf_SearchLimit limit(imageA.rect());
  for (float scale = minScaleE; scale < maxScaleE; scale *= scaleStepE) {
    pyramid.reduce(scale, picture.pixelsE);
    limit.count(picture.pixelsE.size());
    scan(picture, scale, sums);
  }
  // Without any weight the sums are 0 as well; a factor of 1 then avoids dividing by 0 and gives a
  // scale of exp(0) = 1.
  const double part = sums.weight > 0 ? 1 / sums.weight : 1;
  // The mean is taken over logarithms, so equal weights at the scales 2 and 8 give 4 and not 5.
  const double scale = std::exp(sums.logScale * part);
  // The reference graph is laid out from the window's corner, but the sums hold centres. A centre
  // at 100 with a window of 20 pixels at scale 3 puts the corner at 100 - 10 * 3 = 70.
  const ets_Double2DVec corner =
      sums.center * part - ets_Double2DVec(featureE->patchWidth() * 0.5, featureE->patchHeight() * 0.5) * scale;

  graph = *refGraphE;
  // The order matters: the corner is in pixels of the normalised image, so the graph is scaled
  // first, then moved there, and taken to the input last.
  graph.scale(scale, {});
  graph.translate(ets_Float2DVec(corner));
  graph.transform(toInput);
  outGraphA = graphMergerE ? graphMergerE->merge(inGraphA, graph) : graph;
  const float confidence = static_cast<float>(sums.weight / std::max<int64>(sums.windows, 1));
  return confMapE ? confMapE->map(confidence) : confidence;
}

void vlf_SingleLocalDetector::scan(vlf_Picture& pictureA, float scaleA, Sums& sumsA) const {
  const vlf_Feature& feature = *featureE;
  const vlf_PatchSize size(feature.patchWidth(), feature.patchHeight());
  // Starting half a stride inside, and ending as far from the other edge, leaves room for the
  // neighbours one pixel away. For a stride of 1 half is 0, and the grid visits those neighbours
  // anyway.
  const int32 stages = feature.activeStages(), half = strideE / 2;
  const int32 lastX = pictureA.pixelsE.width() - size.widthE - half,
              lastY = pictureA.pixelsE.height() - size.heightE - half;
  pictureA.prepare(size);
  double scaleWeight = 0;
  // Returns how many stages the window missed.
  const auto look = [&](int32 x, int32 y) {
    vlf_Opinion opinion;
    opinion.reset();
    feature.evaluate(pictureA.window(x, y), opinion);
    const double weight = opinion.weight(stageBaseE, stages);
    scaleWeight += weight;
    // Taken from the reduced picture back to the normalised image: x = 10 with a window of 20 at
    // scale 3 gives (10 + 10) * 3 = 60.
    sumsA.center += ets_Double2DVec(x + size.widthE * 0.5, y + size.heightE * 0.5) * scaleA * weight;
    ++sumsA.windows;
    return opinion.missingStages(stages);
  };
  for (int32 y = half; y <= lastY; y += strideE) {
    for (int32 x = half; x <= lastX; x += strideE) {
      // With the default of -1 even a window that missed no stage exceeds the limit, so no
      // neighbours are asked.
      if (look(x, y) > denseStageDropE || half == 0) continue;
      for (int32 dy = -1; dy <= 1; ++dy) {
        for (int32 dx = -1; dx <= 1; ++dx) {
          if (dx != 0 || dy != 0) look(x + dx, y + dy);
        }
      }
    }
  }
  sumsA.weight += scaleWeight;
  sumsA.logScale += scaleWeight * std::log(scaleA);
}
