#include "recognition/vfv/ImageTrafoCreators.h"

#include <numbers>

#include "recognition/vfs/VecMaps.h"
#include "recognition/vfv/Gabor.h"

namespace {

ets_FloatVec sampleJet(const vfv_CueInfo& infoA, const eim_ByteImage& imageA, const ebs_ClassId& cidA) {
  const ebs_String signature = ebs_String::fromFormat(
      "void %s::getJet( const vfv_CueInfo& infoA, const eim_ByteImage& imageA, const vfv_Gabor& gaborA, ets_FloatVec& "
      "jetA ) const",
      cidA.name());
  if (infoA.sigmaE == 0) throw ert_Error("%s:\nsigma == 0", signature.c_str());
  return vfv_jet(infoA, imageA, infoA.positionE.xy(), vfv_surfaceRotation(infoA.surfaceE), signature.c_str())
      .normalized();
}

ets_FloatVec samplePatch(const vfv_CueInfo& infoA, const eim_ByteImage& imageA,
                         const ebs_RefTo<eim_ImageVecMap>& localImgVecMapA, const ebs_ClassId& cidA) {
  const ebs_String signature = ebs_String::fromFormat(
      "void %s::getData( const vfv_CueInfo& infoA, const eim_ByteImage& imageA, ets_FloatVec& vecA ) const",
      cidA.name());
  if (localImgVecMapA && infoA.ivmapE) {
    throw ert_Error("%s:\nlocalImgVecMapE and ivmap in cue info cannot both be specified at the same time",
                    signature.c_str());
  }
  ets_Float2DMat turn;
  turn.setRotation(float(infoA.angleE * std::numbers::pi / 180));
  const ets_Float2DMat toImage = vfv_planeMat(vfv_surfaceRotation(infoA.surfaceE)) * turn;
  const eim_ByteImage patch = vfv_patch(infoA, imageA, infoA.positionE.xy(), toImage, signature.c_str());
  const ebs_RefTo<eim_ImageVecMap>& imageMap = localImgVecMapA ? localImgVecMapA : infoA.ivmapE;
  const ets_FloatVec vec = imageMap ? imageMap->map(patch) : vfs_imageToNormVec(patch);
  return infoA.mapE ? infoA.mapE->map(vec) : vec;
}

}  // namespace

void vfv_ImageTrafoCueModelFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("image trafo = ", imageTrafoE);
    fieldsA("fvc =         ", fvcE);
  });
}

const vfv_CueModelFvc& vfv_ImageTrafoCueModelFvc::cueModelFvc() const {
  if (!fvcE) {
    throw ert_Error("%s:\nmissing or incorrect fvcE",
                    "const vfv_CueModelFvc& vfv_ImageTrafoCueModelFvc::cueModelFvc() const");
  }
  return *fvcE;
}

void vfv_ImageTrafoCueModelFvc::cueModel(const vfv_CueModel& modelA) {
  cueModelFvc();
  fvcE->cueModel(modelA);
}

float vfv_ImageTrafoCueModelFvc::process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                                         ets_FloatVec& vecA) const {
  if (!fvcE) refuse("invalid or missing fvcE");
  if (!imageTrafoE) return fvcE->process(imageA, graphA, vecA);
  eim_ByteImage image;
  egp_SpatialGraph graph;
  imageTrafoE->process(imageA, graphA, image, graph);
  return fvcE->process(image, graph, vecA);
}

void vfv_ImageTrafoFvc::list(ebs_Fields& fieldsA, Placement* placementPtrA,
                             ebs_RefTo<eim_ImageVecMap>* localImgVecMapPtrA) {
  fieldsA("image trafo =       ", imageTrafoE);
  if (placementPtrA) {
    fieldsA("ref graph =         ", placementPtrA->refGraphE);
    fieldsA("ref distance =      ", placementPtrA->refDistanceE);
    fieldsA("origin id =         ", placementPtrA->originIdE);
  }
  fieldsA("cue model =         ", cueModelE);
  fieldsA("symmetrize model =  ", symmetrizeModelE);
  if (localImgVecMapPtrA) fieldsA("local img vec map = ", *localImgVecMapPtrA);
  fieldsA("local vector map =  ", localVectorMapE);
  fieldsA("conf map =          ", confMapE);
  fieldsA("global vector map = ", globalVectorMapE);
}

ege_RBFMap2D vfv_ImageTrafoFvc::warpTo(const egp_SpatialGraph& graphA) const {
  const Placement& placement = *this->placement();
  egp_SpatialGraph reference = *placement.refGraphE;
  const float distance = placement.refDistanceE.distance(reference);
  if (!(distance > 0)) refuse("reference graph has no eye nodes");
  reference.scaleAboutCenter(placement.refDistanceE.valueE / distance);
  if (placement.originIdE >= 0) {
    const int32 origin = reference.nodeIndex(placement.originIdE);
    if (origin < 0) refuse("originIdE (%i) on in ref graph", placement.originIdE);
    reference.translate(-reference.node(origin).posE);
  }
  return egp_createRBFMap(reference, graphA, ets_LINEAR, ege_RBF_LINEAR);
}

float vfv_ImageTrafoFvc::process(const eim_Image& imageA, const egp_SpatialGraph& graphA, ets_FloatVec& vecA) const {
  eim_ByteImage image;
  egp_SpatialGraph graph;
  const bool isMapped = placement();
  if (!imageTrafoE) {
    image = imageA;
  } else if (isMapped) {
    imageTrafoE->process(imageA, graphA, image, graph);
  } else {
    imageTrafoE->process(imageA, graphA, image);
  }
  const ege_RBFMap2D warp = isMapped ? warpTo(imageTrafoE ? graph : graphA) : ege_RBFMap2D();
  const vfv_SymCueModel bothSides(model(), isMapped ? 0 : image.width() * 0.5f);
  const vfv_CueModel& places = symmetrizeModelE ? static_cast<const vfv_CueModel&>(bothSides) : model();
  const int32 step = symmetrizeModelE ? 2 : 1;
  ets_FloatVec vec;
  for (int32 i = 0; i < places.size(); i += step) {
    ets_FloatVec data;
    for (int32 side = 0; side < step; ++side) {
      vfv_CueInfo info = places.cueInfo(i + side);
      if (isMapped) {
        const ets_Float2DVec position = warp.map(info.positionE.xy());
        info.positionE = {position.x, position.y, 0};
      }
      data.append(sample(info, image));
    }
    vec.append(localVectorMapE ? localVectorMapE->map(data) : data);
  }
  const float confidence = confMapE ? confMapE->map(vec) : 1;
  vecA = globalVectorMapE ? globalVectorMapE->map(vec) : vec;
  return confidence;
}

void vfv_ImageTrafoFixedGaborFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { list(fieldsA, nullptr, nullptr); });
}

ets_FloatVec vfv_ImageTrafoFixedGaborFvc::sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const {
  return sampleJet(infoA, imageA, staticClassId());
}

void vfv_ImageTrafoMappedGaborFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { list(fieldsA, &placementE, nullptr); });
}

ets_FloatVec vfv_ImageTrafoMappedGaborFvc::sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const {
  return sampleJet(infoA, imageA, staticClassId());
}

void vfv_ImageTrafoFixedPatchFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  if (fieldsA.isText() && fieldsA.reading() && fieldsA.in().peekCheck("{")) {
    fieldsA.block([&] { list(fieldsA, nullptr, &localImgVecMapE); });
    return;
  }
  fieldsA.optional("image trafo =       ", imageTrafoE);
  fieldsA.optional("cue model =         ", cueModelE);
  fieldsA.optional("symmetrize model =  ", symmetrizeModelE, 101);
  fieldsA.optional("local img vec map = ", localImgVecMapE);
  fieldsA.optional("local vector map =  ", localVectorMapE);
  fieldsA.optional("conf map =          ", confMapE);
  fieldsA.optional("global vector map = ", globalVectorMapE);
}

ets_FloatVec vfv_ImageTrafoFixedPatchFvc::sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const {
  return samplePatch(infoA, imageA, localImgVecMapE, staticClassId());
}

void vfv_ImageTrafoMappedPatchFvc::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] { list(fieldsA, &placementE, &localImgVecMapE); });
}

ets_FloatVec vfv_ImageTrafoMappedPatchFvc::sample(const vfv_CueInfo& infoA, const eim_ByteImage& imageA) const {
  return samplePatch(infoA, imageA, localImgVecMapE, staticClassId());
}
