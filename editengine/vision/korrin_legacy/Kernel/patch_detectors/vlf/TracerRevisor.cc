#include "patch_detectors/vlf/TracerRevisor.h"

#include <cmath>

#include "images/eim/FilterWarp.h"
#include "mathematics/egp/Alignment.h"
#include "tracking/vde/Pose.h"

void vlf_TracerRevisor::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("main tracer ref = ", mainTracerRefE);
    fieldsA("post tracer ref = ", postTracerRefE);
    fieldsA("min stage =       ", minStageE);
  });
}

void vlf_TracerRevisor::attachSharedData(ebs_Object& sharedDataA) {
  for (auto* const tracer : {&mainTracerRefE, &postTracerRefE}) {
    if (*tracer) (*tracer)->attachSharedData(sharedDataA);
  }
}

void vlf_TracerRevisor::detachSharedData(ebs_Object& sharedDataA) {
  for (auto* const tracer : {&mainTracerRefE, &postTracerRefE}) {
    if (*tracer) (*tracer)->detachSharedData(sharedDataA);
  }
}

float vlf_TracerRevisor::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  const auto* const image = dynamic_cast<const eim_ByteImage*>(&imageA);
  if (!image) {
    throw ert_Error("%s:imageA (%s) must be eim_ByteImage\n",
                    "float vtr_Revisor::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, "
                    "egp_SpatialGraph& outGraphA ) const",
                    imageA.classId().name());
  }
  const vlf_Tracer& tracer = *mainTracerRefE;
  egp_SpatialGraph refGraph;
  tracer.getRefGraph(refGraph);

  // The face upright in the middle of a patch, with the tilt and pan that it had.
  egp_SpatialGraph places = refGraph;
  ets_Float3DVec pose = vde_poseVec(inGraphA.principalMatE, vde_ROLL_TILT_PAN);
  pose.z = 0;
  places.transform(vde_poseMat(pose, vde_ROLL_TILT_PAN), places.center());
  const vlf_PatchSize size = tracer.sampleSize();
  const ets_Float2DVec center(size.widthE * 0.5f, size.heightE * 0.5f);
  ets_Float2DAlt toPatch = egp_alt(inGraphA, places, ets_RIGID);
  toPatch.vecE += center;
  if (!(toPatch.matE.det() > 0)) return -1;  // the landmarks tell no size
  eim_ByteImage patch;
  eim_filterWarp(patch, *image, toPatch, size.widthE, size.heightE, 2.0f, true);

  vlf_WayPoint wayPoint;
  wayPoint.reset(center);
  tracer.evaluate(patch, wayPoint);
  if (wayPoint.statusE != 0 && (minStageE == -1 || wayPoint.stageE < minStageE)) return -1;
  // Accepted faces have margins above 0; the lowest that counts gives -1.
  const double margin = std::max(wayPoint.margin(), -0.5f);
  if (postTracerRefE) postTracerRefE->evaluate(patch, wayPoint);

  // From the reference graph to the patch, and on to the image.
  const ets_Float3DMat patchPose = vde_poseMat({wayPoint.tiltE, wayPoint.panE, wayPoint.rollE}, vde_ROLL_TILT_PAN);
  refGraph.transform(
      ets_Float3DAlt(patchPose * float(std::pow(10.0, wayPoint.lScaleE)), ets_Float3DVec(wayPoint.posE)));
  const ets_Float3DAlt toImage = ets_withDepth(toPatch.inverse());
  refGraph.transform(toImage);
  // The patch showed the face upright: its roll in the image is the patch's.
  refGraph.principalMatE = toImage.matE * patchPose;
  refGraph.principalMatE.normalizeDet();
  outGraphA = refGraph;
  return static_cast<float>(margin / (margin + 1));
}
