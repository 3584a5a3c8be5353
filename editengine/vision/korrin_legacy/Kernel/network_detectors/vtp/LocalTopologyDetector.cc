/*
 * Places the landmarks of a face by running a sequence of detectors and fits on a crop of the
 * image. The crop and the graph moved into it go to a Face, which keeps the state between the
 * steps, and the graph it ends with is mapped back to the image. Detectors add observations to a
 * plain view and, given a symmetry map, to a mirrored one. A fit merges the two and moves the
 * graph from which later detectors start, so the order of the steps matters.
 */
#include "network_detectors/vtp/LocalTopologyDetector.h"

#include "foundation/ebs/Limits.h"
#include "images/eim/FilterWarp.h"
#include "mathematics/egp/Alignment.h"
#include "network_detectors/vtp/Pixels.h"
#include "network_detectors/vtp/Symmetry.h"

namespace {

constexpr char kProcess[] =
    "float vtp_LocalTopologyDetector::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, "
    "egp_SpatialGraph& outGraphA ) const";

// A picture of the face, where its landmarks should be, and where they were seen.
struct View {
  float detect(const vtp_Detector& detectorA) { return detectorA.process(image, graph, detection); }

  eim_ByteImage image;
  egp_SpatialGraph graph;
  vtp_Detection detection;
};

// The face as the steps of a sequence see and change it.
class Face {
 public:
  // Without a symmetry map there is no mirrored view.
  Face(const vtp_Topology& topologyA, const ebs_ObjectISet* symmetryMapA, View viewA)
      : topologyE(topologyA), symmetryMapE(symmetryMapA), viewE(std::move(viewA)) {
    // The ids have to be set before the view is copied, so that the mirrored detection has them as
    // well.
    viewE.detection.setIds(topologyE.idArrE);
    if (!symmetryMapE) return;
    mirroredE = viewE;
    mirroredE.image.mirrorX();
    mirrorGraph();
  }

  const egp_SpatialGraph& graph() const { return viewE.graph; }

  // Returns the confidence of a detector, and 0 for other steps.
  float run(const ebs_Object& stepA) {
    // Both views are searched with the same detector, so one that allows mirroring can contribute
    // two confidences to the score.
    if (const auto* const detector = dynamic_cast<const vtp_Detector*>(&stepA)) {
      const float confidence = viewE.detect(*detector);
      return symmetryMapE && detector->allowMirroring() ? confidence + mirroredE.detect(*detector) : confidence;
    }
    if (const auto* const fit = dynamic_cast<const vtp_TopologyFit*>(&stepA)) {
      this->fit(*fit);
    } else if (const auto* const command = dynamic_cast<const ebs_StringObj*>(&stepA)) {
      if (command->stringE != "reset detection") {
        throw ert_Error("%s:\ninvalid command '%s'", kProcess, command->stringE.c_str());
      }
      viewE.detection.clear();
      mirroredE.detection.clear();
    } else {
      throw ert_Error("%s:\ninvalid object in sequence '%s'", kProcess, stepA.classId().name());
    }
    return 0;
  }

 private:
  // The step is taken by value because setTopology changes it, while the sequence is shared and
  // constant.
  void fit(vtp_TopologyFit fitA) {
    fitA.setTopology(topologyE, viewE.graph);
    if (symmetryMapE) takeMirroredDetection();
    ets_Float3DMat pose;
    // Merged observations are not cleared here, whether the fit is good or not, so they count
    // again in the next fit until the sequence resets them.
    if (!vtp_TopologyFit::isGood(fitA.fitGraph(viewE.detection, pose, viewE.graph))) return;
    pose.normalizeScale();
    viewE.graph.principalMatE = pose;
    // The mirrored view has to follow the moved graph, or its detectors would go on searching at
    // the old places.
    if (symmetryMapE) mirrorGraph();
  }

  // Positions are mirrored back and ids exchanged before the merge, which matches by id. In a crop
  // 200 wide, what was seen at x = 50 under the id of one eye becomes an observation of the other
  // eye at x = 150.
  void takeMirroredDetection() {
    vtp_Detection& mirrored = mirroredE.detection;
    mirrored.mirror(viewE.image.width());
    mirrored.mapIds(*symmetryMapE);
    viewE.detection.merge(mirrored);
    // Restores the ids that mapIds exchanged, and empties the vectors so that the next fit does
    // not merge them a second time.
    mirrored.setIds(topologyE.idArrE);
  }

  void mirrorGraph() {
    mirroredE.graph = viewE.graph;
    vtp_mirrorGraph(mirroredE.graph, viewE.image.width(), *symmetryMapE);
  }

  // Neither the topology nor the symmetry map is owned: both must outlive the Face.
  const vtp_Topology& topologyE;
  const ebs_ObjectISet* symmetryMapE;
  View viewE, mirroredE;
};

}  // namespace

void vtp_LocalTopologyDetector::fields(ebs_Fields& fieldsA) {
  ebs_ObjectRef overrides;  // serve once, and are not written again
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("topology =       ", topologyE);
    fieldsA("pose estimator = ", poseEstimatorE);
    fieldsA("crop distance =  ", cropDistanceE);
    fieldsA("crop offset =    ", cropOffsetE);
    fieldsA("crop width =     ", cropWidthE);
    fieldsA("crop height =    ", cropHeightE);
    fieldsA("symmetry map =   ", symmetryMapE);
    fieldsA("sequence =       ", sequenceE);
    fieldsA("detector overrides = ", overrides);
  });
  if (fieldsA.writing()) return;
  // The product is taken in 64 bits, since 70000 x 70000 = 4900000000 does not fit into 32.
  if (std::min(cropWidthE, cropHeightE) < 1 || int64(cropWidthE) * cropHeightE > ebs_MAX_PIXELS) {
    fieldsA.error("a crop of %i x %i pixels is out of range", cropWidthE, cropHeightE);
  }
  // A stream may give the map as an association of ids. It is converted once here, before the
  // class check, and is written as a set from then on.
  if (const auto* const names = dynamic_cast<const ebs_IntAssoc*>(symmetryMapE.ptr())) {
    symmetryMapE = ebs_ObjectRef(vtp_symmetryMap(*names));
  }
  ebs_checkClass<ebs_ObjectISet>(symmetryMapE, fieldsA.in());
  if (sequenceE) configureSequence(overrides);
}

// A detector may stand in the sequence together with settings of its own. The overrides are settings for all.
void vtp_LocalTopologyDetector::configureSequence(const ebs_ObjectRef& overridesA) {
  for (int32 i = 0; i < sequenceE->size(); ++i) {
    ebs_ObjectRef& step = (*sequenceE)[i];
    const auto* const pair = dynamic_cast<const ebs_ObjectCollection*>(step.ptr());
    if (pair && pair->size() == 2) {
      const ebs_ObjectPtr detector = pair->objectPtr(0), settings = pair->objectPtr(1);
      if (dynamic_cast<const vtp_Detector*>(detector.ptr()) && dynamic_cast<const ebs_ObjectSSet*>(settings.ptr())) {
        step = *detector;
        step->copy(*settings);
      }
    }
    // The overrides come after a detector's own settings, and so win where both set the same
    // value.
    if (overridesA && dynamic_cast<const vtp_Detector*>(step.ptr())) step->copy(*overridesA);
  }
}

float vtp_LocalTopologyDetector::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                         egp_SpatialGraph& outGraphA) const {
  const eim_ByteImage& image = vtp_byteImage(imageA, kProcess);
  const ebs_ObjectArr& sequence = *sequenceE;
  ets_Float3DMat pose = inGraphA.principalMatE;
  if (poseEstimatorE) poseEstimatorE->process(inGraphA, pose);
  View view;
  const ets_Float3DAlt toCrop = cut(image, inGraphA, view.image);
  view.graph = inGraphA;
  view.graph.transform(toCrop);
  // The pose is set after the transform, so the scale of the crop does not get into it.
  view.graph.principalMatE = pose;

  Face face(*topologyE, symmetryMapE ? &symmetryMapE.object<ebs_ObjectISet>() : nullptr, std::move(view));
  float score = 0;
  for (int32 i = 0; i < sequence.size(); ++i) score += face.run(sequence.object(i));
  // outGraphA is first written here, after all steps, so it stays as it was if one of them throws.
  outGraphA = face.graph();
  outGraphA.transform(toCrop.inverse());
  outGraphA.principalMatE.normalizeScale();
  return score;
}

ets_Float3DAlt vtp_LocalTopologyDetector::cut(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
                                              eim_ByteImage& cropA) const {
  egp_SpatialGraph model = topologyE->meanGraph();
  model.scaleAboutCenter(cropDistanceE->scaleOf(model, kProcess));
  const ets_Float3DAlt toImage = egp_rigidAlt(model, graphA);
  // The matrix is a rotation times a scale, so the length of a row is that scale. At 2.5, a crop
  // 200 wide covers 500 pixels of the image.
  const float pixel = static_cast<float>(toImage.matE.row(0).norm());  // of the crop, in the image
  ets_Float3DVec center = toImage.map(model.center() + cropOffsetE);
  // With no depth in the centre, the way to the crop has no shift along z.
  center.z = 0;

  ets_Float3DAlt toCrop;
  if (pixel < 1) {  // a small face keeps its size, and the crop ends with the image
    const float halfWidth = cropWidthE * pixel / 2, halfHeight = cropHeightE * pixel / 2;
    // At a pixel of 0.5 a crop 200 wide takes a section of 100 image pixels. The shift below uses
    // the corner after clipping, so it also holds for faces at the border of the image.
    const ets_IntRect section =
        imageA.rect() & ets_IntRect(ebs_round(center.x - halfWidth), ebs_round(center.y - halfHeight),
                                    ebs_round(center.x + halfWidth), ebs_round(center.y + halfHeight));
    cropA.copy(imageA, section);
    toCrop.vecE = ets_Float3DVec(-section.vecMin.x, -section.vecMin.y, 0);
  } else {
    toCrop.matE *= 1 / pixel;
    // The shift is chosen so that the centre of the face lands in the middle of the crop, at (100,
    // 100) for 200 x 200.
    toCrop.vecE = ets_Float3DVec(cropWidthE * 0.5, cropHeightE * 0.5, 0) - toCrop.matE.map(center);
    eim_filterWarp(cropA, imageA, toCrop.float2DAlt(), cropWidthE, cropHeightE, 3.0f, true);
  }
  return toCrop;
}
