/*
 * Gets a cascade's opinion of a face as a mean over slightly shifted windows, and reads the
 * settings for this from old and new streams. The patch is cut with a border around the cascade's
 * window and prepared for that window size, after which vote() slides the window over it; a
 * picture must therefore come from patch() before it is voted on. With a window of 20 pixels and a
 * border of 2 the patch has 24 pixels a side, and 5 x 5 = 25 places are asked.
 */
#include "patch_detectors/vlf/local/PatchVoting.h"

#include "foundation/ebs/Limits.h"
#include "mathematics/vop/SclOps.h"
#include "patch_detectors/vlf/Pyramid.h"
#include "patch_detectors/vlf/local/PatchImageTrafo.h"

vlf_Picture vlf_PatchVoting::patch(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                                   const char* signatureA) const {
  if (!dynamic_cast<const eim_ByteImage*>(&imageA)) {
    throw ert_Error("%s:\nimageA must be eim_ByteImage", signatureA);
  }
  const auto& trafo = vlf_required<vde_ImageTrafo>(trafoE, signatureA, "patch trafo missing", "invalid patch trafo");
  // Computed in 64 bits, because doubling a large borderE could overflow 32 before the check below
  // sees it.
  const int64 width = patchSizeE.widthE + 2 * int64(borderE), height = patchSizeE.heightE + 2 * int64(borderE);
  const bool isSize = patchSizeE.widthE > 0 && patchSizeE.heightE > 0 && width * height <= ebs_MAX_PIXELS / 4;
  if (!isSize || borderE < 0 || borderE > ebs_MAX_STEPS / 2) {
    throw ert_Error("%s:\ninvalid patch size (%i x %i) or border (%i)", signatureA, patchSizeE.widthE,
                    patchSizeE.heightE, borderE);
  }
  vlf_Picture patch;
  // Has to come before the transform runs: one without a size of its own, such as trafoField()
  // makes for old streams, takes the size that it finds here.
  patch.pixelsE.size(width, height);
  trafo.process(imageA, graphA, patch.pixelsE);
  // Transforms may have a size of their own.
  if (patch.pixelsE.width() != width || patch.pixelsE.height() != height) {
    throw ert_Error("%s:\npatch trafo gives %i x %i pixels in place of %i x %i", signatureA, patch.pixelsE.width(),
                    patch.pixelsE.height(), int32(width), int32(height));
  }
  patch.prepare(patchSizeE);
  return patch;
}

float vlf_PatchVoting::vote(const vlf_Feature& featureA, vlf_Picture& patchA, const char* signatureA) const {
  if (featureA.patchWidth() != patchSizeE.widthE || featureA.patchHeight() != patchSizeE.heightE) {
    throw ert_Error("%s:\nfeature is made for patches of %i x %i pixels", signatureA, featureA.patchWidth(),
                    featureA.patchHeight());
  }
  const int32 stages = featureA.activeStages();
  float sum = 0;
  vlf_Opinion opinion;
  for (int32 y = 0; y <= 2 * borderE; ++y) {
    for (int32 x = 0; x <= 2 * borderE; ++x) {
      opinion.reset();
      featureA.evaluate(patchA.window(x, y), opinion);
      const bool isRejected = opinion.statusE == vlf_Opinion::REJECTED;
      // A rejected window still counts, with a weight that depends on the stages it reached, so
      // the mean falls gradually as the face gets less certain.
      sum += isRejected ? opinion.weight(stageBaseE, stages) : opinion.confidenceE;
    }
  }
  const float places = 2 * borderE + 1;
  return sum / (places * places);
}

void vlf_PatchVoting::trafoField(ebs_Fields& fieldsA, const char* labelA) {
  if (fieldsA.version() > 100) return fieldsA(labelA, trafoE);
  ebs_ObjectRef refGraph;
  vde_RefDistance distance(0, 1, 0);
  fieldsA("ref graph =", refGraph);
  fieldsA("ref distance =", distance.valueE);
  // The width and height of -1 leave the size to patch(), as old streams hold none for the
  // transform.
  trafoE.share(ert_make<vlf_PatchImageTrafo>(refGraph, false, -1, -1, distance, ets_Float2DVec()));
}

void vlf_PatchVoting::operatorField(ebs_Fields& fieldsA, const char* labelA, ebs_ObjectRef& operatorA,
                                    float offsetChangeA) {
  if (fieldsA.version() > 100) return fieldsA(labelA, operatorA);
  float factor = 0, offset = 0;
  fieldsA("conf factor =", factor);
  fieldsA("conf offset =", offset);
  operatorA.share(ert_make<vop_LogitSclOp>(factor, offset + offsetChangeA, 0.0f, 1.0f));
}
