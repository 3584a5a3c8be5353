#include "network_detectors/vtp/RenderImageTrafo.h"

#include "foundation/ebs/Limits.h"

void vtp_RenderImageTrafo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("ref mesh =           ", refMeshE);
    fieldsA("target mesh =        ", targetMeshE);
    fieldsA("warp target mesh =   ", warpTargetMeshE);
    fieldsA("target distance =    ", targetDistanceE);
    fieldsA("target pose =        ", targetPoseE);
    fieldsA("target offset =      ", targetOffsetE);
    fieldsA("width =              ", widthE);
    fieldsA("height =             ", heightE);
    fieldsA("renderer =           ", rendererE);
    fieldsA("mirror light limit = ", mirrorLightLimitE);
    fieldsA("mirror pan limit =   ", mirrorPanLimitE);
  });
  const bool isSize = std::max(widthE, heightE) <= INT16_MAX && int64(widthE) * heightE <= ebs_MAX_PIXELS / 4;
  if (fieldsA.reading() && !isSize) {
    fieldsA.error("there is no image of %i x %i pixels", widthE, heightE);
  }
}

void vtp_RenderImageTrafo::process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA,
                                   eim_Image& outImageA) const {
  egp_SpatialGraph outGraph;
  process(inImageA, inGraphA, outImageA, outGraph);
}

void vtp_RenderImageTrafo::process(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
                                   egp_SpatialGraph& outGraphA) const {
  if (!refMeshE) throw ert_Error("refMeshE not defined");
  if (!rendererE) throw ert_Error("missing or invalid rendererE");
  if (!(targetDistanceE.valueE > 0)) {
    throw ert_Error("the target distance of the nodes (%i,%i) is not positive", targetDistanceE.id1E,
                    targetDistanceE.id2E);
  }
  vtp_Model model = createModel(inImageA, inGraphA);
  place(model, inGraphA);
  if (needsMirroring(model, inGraphA)) {
    vtp_Renderer mirrored = *rendererE;
    mirrored.mirrorTextureE = !mirrored.mirrorTextureE;
    mirrored.render(model, outImageA, widthE, heightE);
  } else {
    rendererE->render(model, outImageA, widthE, heightE);
  }
  outGraphA = model.toGraph();
  outGraphA.principalMatE.normalizeDet();
}

// The face with the skin that the image shows, where it is.
vtp_Model vtp_RenderImageTrafo::createModel(const eim_Image& inImageA, const egp_SpatialGraph& inGraphA) const {
  // The texture has about twice the resolution of the output.
  const float distance = targetDistanceE.distance(inGraphA);
  const float scale = targetDistanceE.valueE / (distance > 0 ? distance : 1);
  vtp_Mesh mesh = *refMeshE;
  const ege_RBFMap3D warp = mesh.warp(inGraphA);
  vtp_Model model;
  model.create(mesh, inImageA, true, std::max(1, ebs_round(0.5 / scale)));
  if (!targetMeshE) return model;

  if (targetMeshE->posArrE.size() != mesh.posArrE.size()) {
    throw ert_Error("the target mesh has %i vertices, the reference mesh %i", targetMeshE->posArrE.size(),
                    mesh.posArrE.size());
  }
  vtp_Mesh target = *targetMeshE;
  if (warpTargetMeshE) target.warpTransform(warp);
  model.copy(target);
  return model;
}

// Turns and scales the face as the output shall show it.
void vtp_RenderImageTrafo::place(vtp_Model& modelA, const egp_SpatialGraph& inGraphA) const {
  ets_Float3DMat toFront = ets_Float3DMat::identity();
  if (!targetMeshE || warpTargetMeshE) {
    toFront = inGraphA.principalMatE;
    toFront.invert();
    toFront.normalizeDet();
  }
  const float distance = modelA.distance(targetDistanceE.id1E, targetDistanceE.id2E);
  const float scale = targetDistanceE.valueE / (distance > 0 ? distance : 1);
  const ets_Float3DMat mat = vde_poseMat(targetPoseE, vde_ROLL_TILT_PAN) * toFront * scale;
  const ets_Float3DVec center(widthE * 0.5f + targetOffsetE.x, heightE * 0.5f + targetOffsetE.y, 0);
  modelA.transform({mat, center - mat.map(modelA.center())});
}

bool vtp_RenderImageTrafo::needsMirroring(const vtp_Model& modelA, const egp_SpatialGraph& inGraphA) const {
  return (mirrorLightLimitE > 0 && modelA.light(true)[0] < -mirrorLightLimitE) ||
         (mirrorPanLimitE > 0 && vde_poseVec(inGraphA.principalMatE, vde_ROLL_TILT_PAN).y < -mirrorPanLimitE);
}
