#include "recognition/vfv/FaceCreators.h"

#include <numbers>

#include "images/eim/FilterWarp.h"
#include "images/eim/HistEqualization.h"
#include "recognition/vfr/Face.h"
#include "recognition/vfs/VecMaps.h"
#include "recognition/vfv/Gabor.h"
#include "tracking/vde/ImageTrafo.h"
#include "tracking/vde/Pose.h"

const eim_ByteImage& vfv_CueModelFvc::grayImage(const eim_Image& imageA) const {
  const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA);
  if (!image) refuse("imageA must be eim_ByteImage");
  return *image;
}

const vfv_CueModel& vfv_CueModelFvc::model() const {
  if (!cueModel()) refuse("cue model missing");
  return *cueModel();
}

void vfv_CueModelFvc::refuse(const char* formatA, ...) const {
  va_list args;
  va_start(args, formatA);
  const std::string reason = ert_format(formatA, args);
  va_end(args);
  throw ert_Error(
      "float %s::process( const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const:\n%s",
      classId().name(), reason.c_str());
}

ets_Float3DMat vfv_UprightFvc::Face::surfaceMat(const vfv_CueInfo& infoA, float maxDepthAngleA) const {
  ets_Float3DMat mat = head.matE * vfv_surfaceRotation(infoA.surfaceE);
  vfv_limitDepthAngle(mat, maxDepthAngleA);
  return mat;
}

vfv_UprightFvc::Face vfv_UprightFvc::uprightFace(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
                                                 const vfv_CueModel& modelA) const {
  const egp_SpatialGraph head = vfv_centeredFace(*refGraphE, eyeDistanceE);
  // The head as it is turned to the viewer, but upright.
  ets_Float3DMat pose = egp_rigidAlt(head, graphA).matE;
  const double scale = pose.row(0).norm();
  if (scale > 0) pose *= float(1 / scale);
  ets_Float3DVec angles = vde_poseVec(pose, vde_ROLL_TILT_PAN);
  angles.z = 0;
  const ets_Float3DMat upright = vde_poseMat(angles, vde_ROLL_TILT_PAN);
  egp_SpatialGraph seenHead = head, places = vfv_createGraph(modelA);
  seenHead.transform(upright, {});
  places.transform(upright, {});
  ets_FloatRect box = places.boundingBox();
  box.expand(borderE);
  seenHead.translate(ets_Float2DVec(0, 0) - box.vecMin);

  Face face;
  const ets_Float2DAlt toFace = vfr_faceAlt(graphA, seenHead);
  eim_filterWarp(face.image, imageA, toFace, ebs_round(box.width()), ebs_round(box.height()), 3, true);
  egp_SpatialGraph landmarks = graphA;
  landmarks.mapXY(toFace);
  face.head = egp_rigidAlt(head, landmarks);
  egp_SpatialGraph placedHead = head;
  placedHead.transform(face.head);
  face.warp = vfr_faceMap(placedHead, landmarks);
  if (histEqualizationE) eim_HistEqualization().equalize(face.image, face.image);
  return face;
}

float vfv_UprightFvc::process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const {
  const eim_ByteImage& image = grayImage(imageA);
  const vfv_SymCueModel places(model());
  checkModel(places);
  const Face face = uprightFace(image, graphA, places);
  ets_FloatVec vec;
  for (int32 i = 0; i < places.size(); i += 2) {
    const vfv_CueInfo sides[2] = {places.cueInfo(i), places.cueInfo(i + 1)};
    double weights[2];
    for (int32 k = 0; k < 2; ++k) {
      weights[k] = std::exp(-face.head.matE.map(sides[k].surfaceE).normalized().z * weightExpE);
    }
    for (int32 k = 0; k < 2; ++k) {
      vec.append(sample(sides[k], face) * float(weights[k] / (weights[0] + weights[1])));
    }
  }
  vecA = vectorMapE ? vectorMapE->map(vec) : vec;
  return 1;
}

void vfv_AdvancedFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("ref graph =               ", refGraphE);
  fieldsA("eye distance =            ", eyeDistanceE);
  fieldsA("border =                  ", borderE);
  fieldsA("cue model =               ", cueModelE);
  fieldsA("hist equalization =       ", histEqualizationE);
  fieldsA("max gabor depth angle =   ", maxDepthAngleE);
  fieldsA("weight exp =              ", weightExpE);
  fieldsA("vector map =              ", vectorMapE);
}

ets_FloatVec vfv_AdvancedFvc::sample(const vfv_CueInfo& infoA, const Face& faceA) const {
  constexpr char kSignature[] = "void vfv_AdvancedFvc::getJet(....)";
  if (infoA.sigmaE == 0) throw ert_Error("%s:\nsigma == 0", kSignature);
  return vfv_jet(infoA, faceA.image, faceA.position(infoA), faceA.surfaceMat(infoA, maxDepthAngleE), kSignature)
      .normalized();
}

void vfv_PatchFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("ref graph =         ", refGraphE);
  fieldsA("eye distance =      ", eyeDistanceE);
  fieldsA("border =            ", borderE);
  fieldsA("cue model =         ", cueModelE);
  fieldsA("hist equalization = ", histEqualizationE);
  fieldsA("max depth angle =   ", maxDepthAngleE);
  fieldsA("weight exp =        ", weightExpE);
  fieldsA("vector map =        ", vectorMapE);
}

void vfv_PatchFvc::checkModel(const vfv_CueModel& modelA) const {
  for (int32 i = 1; i < modelA.size(); ++i) {
    if (modelA.cueInfo(i).radiusE != modelA.cueInfo(0).radiusE) refuse("radius mismatch");
  }
}

ets_FloatVec vfv_PatchFvc::sample(const vfv_CueInfo& infoA, const Face& faceA) const {
  const eim_ByteImage patch =
      vfv_patch(infoA, faceA.image, faceA.position(infoA), vfv_planeMat(faceA.surfaceMat(infoA, maxDepthAngleE)),
                "void vfv_PatchFvc::getData(....)");
  const ets_FloatVec vec = vfs_imageToNormVec(patch);
  return infoA.mapE ? infoA.mapE->map(vec) : vec;
}

void vfv_CompactFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("ref graph =         ", refGraphE);
  fieldsA("eye distance =      ", eyeDistanceE);
  fieldsA("scale margin =      ", scaleMarginE);
  fieldsA("cue model =         ", cueModelE);
  fieldsA("symmetric =         ", symmetricE);
  fieldsA("hist equalization = ", histEqualizationE);
  fieldsA("max depth angle =   ", maxDepthAngleE);
  fieldsA("weight influence =  ", weightInfluenceE, 101);
  fieldsA("vector map =        ", vectorMapE);
}

float vfv_CompactFvc::process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const {
  const eim_ByteImage& image = grayImage(imageA);
  const vfv_SymCueModel bothSides(model());
  const vfv_CueModel& places = symmetricE ? static_cast<const vfv_CueModel&>(bothSides) : model();
  const egp_SpatialGraph head = vfv_centeredFace(*refGraphE, eyeDistanceE);
  const ets_Float3DAlt inPicture = egp_rigidAlt(head, graphA);
  const double scale = std::sqrt(std::max(vfv_planeMat(inPicture.matE).det(), 0.01));

  // The part that the waves reach.
  constexpr float kFar = std::numeric_limits<float>::max();
  ets_FloatRect reach(kFar, kFar, -kFar, -kFar);
  for (int32 i = 0; i < places.size(); ++i) {
    const vfv_CueInfo info = places.cueInfo(i);
    const ets_Float2DVec position = inPicture.map(info.positionE).xy();
    const float radius = float(info.effRadius() * scale);
    reach.vecMin = {std::min(reach.vecMin.x, position.x - radius), std::min(reach.vecMin.y, position.y - radius)};
    reach.vecMax = {std::max(reach.vecMax.x, position.x + radius), std::max(reach.vecMax.y, position.y + radius)};
  }
  ets_IntRect region;
  region.vecMin = ets_Int2DVec().import(reach.vecMin, ebs_FLOOR);
  region.vecMax = ets_Int2DVec().import(reach.vecMax, ebs_CEIL);
  region = region & image.rect();
  if (region.isEmpty()) refuse("the face lies outside the image");
  const int32 factor = ebs_round(std::max(scale - scaleMarginE, 1.0));
  eim_ByteImage patch;
  egp_SpatialGraph landmarks;
  vde_DownscaleImageTrafo(region, factor).process(image, graphA, patch, landmarks);

  const ets_Float3DAlt inPatch = egp_rigidAlt(head, landmarks);
  egp_SpatialGraph placedHead = head;
  placedHead.transform(inPatch);
  const ege_RBFMap2D warp = vfr_faceMap(placedHead, landmarks);
  if (histEqualizationE) eim_HistEqualization().equalize(patch, patch);

  const double least = std::cos(maxDepthAngleE * std::numbers::pi / 180);
  ets_FloatVec vec;
  for (int32 i = 0; i < places.size(); ++i) {
    const vfv_CueInfo info = places.cueInfo(i);
    const ets_FloatVec jet =
        vfv_jet(info, patch, warp.map(inPatch.map(info.positionE).xy()),
                inPatch.matE * vfv_surfaceRotation(info.surfaceE), "void vfv_CueInfo::getAbsGaborJet(....)");
    const double facing = std::max(-inPatch.matE.map(info.surfaceE).normalized().z - least, 0.0);
    vec.append(jet.normalized() * float(1 - weightInfluenceE + facing * weightInfluenceE));
  }
  vecA = vectorMapE ? vectorMapE->map(vec) : vec;
  return 1;
}

eim_ByteImage vfv_patch(const vfv_CueInfo& infoA, const eim_ByteImage& imageA, const ets_Float2DVec& posA,
                        const ets_Float2DMat& toImageA, const char* signatureA) {
  if (!(infoA.radiusE >= 1)) throw ert_Error("%s:\nradius < 1", signatureA);
  const int32 width = ebs_round(2 * infoA.radiusE);
  ets_Float2DMat toPatch = toImageA;
  toPatch.invert();
  const ets_Float2DVec middle((width - 1) * 0.5f, (width - 1) * 0.5f);
  eim_ByteImage patch;
  eim_filterWarp(patch, imageA, ets_Float2DAlt(toPatch, middle - toPatch.map(posA)), width, width, 3, true);
  if (infoA.spinE < 0) patch.mirrorX();
  return patch;
}
