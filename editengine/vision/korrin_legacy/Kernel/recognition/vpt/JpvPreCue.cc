#include "recognition/vpt/JpvPreCue.h"

#include "images/eim/FilterWarp.h"
#include "mathematics/egp/Alignment.h"
#include "recognition/vpt/GraphCode.h"
#include "recognition/vpt/Roll.h"

namespace {

constexpr char kCreatePreCue[] =
    "void vpt_JpvPreCueCreator::createPreCue( const eim_Image& imageA, const egp_SpatialGraph& graphA, int32 idA, "
    "evc_PreCue& preCueA ) const";

}  // namespace

void vpt_Jpv::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  vpi_paramField<vpt_JpvParam>(fieldsA, "param = ", paramE);
}

void vpt_JpvPreCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  vpi_checkedBlock(fieldsA, "esm_InStream& vpt_JpvPreCue::read( esm_InStream& inA )", [this](ebs_Fields& blockA) {
    blockA("id =          ", idE);
    blockA("width =       ", pictureE.widthE);
    blockA("height =      ", pictureE.heightE);
    blockA("binary size = ", binarySizeE);
    blockA("y data =      ", pictureE.yDataE);
    blockA("uv data =     ", pictureE.uvDataE);
    blockA("graph data =  ", graphDataE);
    blockA("uv scale =    ", pictureE.uvScaleE);
    vpi_paramField<vpt_JpvParam>(blockA, "y param =     ", pictureE.yParamE);
    vpi_paramField<vpt_JpvParam>(blockA, "uv param =    ", pictureE.uvParamE);
  });
}

void vpt_JpvPreCue::getGraph(egp_SpatialGraph& graphA) const { graphA = vpt_graphDecode(graphDataE); }

void vpt_JpvPreCueCreator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("ref graph =    ", refGraphE);
  fieldsA("upright =      ", uprightE);
  fieldsA("allow color =  ", coderE.allowColorE);
  if (fieldsA.reading() && fieldsA.version() < 101) {
    refDistanceE.set(0, 1, 0);
    fieldsA("ref distance = ", refDistanceE.valueE);
  } else {
    fieldsA("ref distance = ", refDistanceE);
  }
  fieldsA("ref center =   ", refCenterE);
  fieldsA("ref width =    ", refWidthE);
  fieldsA("ref height =   ", refHeightE);
  fieldsA("uv scale = ", coderE.uvScaleE);
  vpi_paramField<vpt_JpvParam>(fieldsA, "y param =  ", coderE.yParamE);
  vpi_paramField<vpt_JpvParam>(fieldsA, "uv param = ", coderE.uvParamE);
  fieldsA("y ref contrast = ", coderE.yRefContrastE);
}

// The cut-out, and the transform from the picture's points to its own.
struct vpt_JpvPreCueCreator::Crop {
  // A part of the picture, scaled against the cut-out.
  template <class Image>
  Image cut(const Image& imageA, float scaleA) const {
    ets_Float2DAlt scaling;
    scaling.setScaling(scaleA, {});
    Image image;
    eim_filterWarp(image, imageA, scaling * altE.float2DAlt(), ebs_round(sizeE.x * scaleA), ebs_round(sizeE.y * scaleA),
                   3, true);
    return image;
  }

  ets_Float2DVec sizeE;
  ets_Float3DAlt altE;
};

vpt_JpvPreCueCreator::Crop vpt_JpvPreCueCreator::cropFor(const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph head = *refGraphE;
  const float distance = refDistanceE.distance(head);
  if (!(distance > 0)) throw ert_Error("%s:\nreference graph has no eye nodes", kCreatePreCue);
  head.scale(refDistanceE.valueE / distance, {});
  head.translate(ets_Float3DVec() - refCenterE - head.center());

  const ets_Float3DAlt pose = egp_rigidAlt(head, graphA);
  Crop crop;
  if (uprightE) {
    ets_FloatVec rigid = vde_rigidVec(pose.matE, vde_ROLL_TILT_PAN);
    rigid[0] = rigid[1] = 0;
    crop.sizeE = {refWidthE, refHeightE};
    crop.altE = ets_Float3DAlt(vde_rigidMat(rigid, vde_ROLL_TILT_PAN), pose.vecE).inverse();
  } else {
    const float scale = float(std::cbrt(double(pose.matE.det())));
    crop.sizeE = vpt_turnedSize(pose.matE, refWidthE, refHeightE);
    crop.altE.setScaling(1 / scale, {});
    crop.altE.vecE = pose.vecE * (-1 / scale);
  }
  crop.altE.vecE += ets_Float3DVec(crop.sizeE.x / 2, crop.sizeE.y / 2, 0);
  if (!std::isfinite(crop.altE.vecE.norm())) throw ert_Error("%s:\nthe landmarks form no face", kCreatePreCue);
  return crop;
}

void vpt_JpvPreCueCreator::createPreCue(const eim_Image& imageA, const egp_SpatialGraph& graphA, int32 idA,
                                        evc_PreCue& preCueA) const {
  auto* const preCue = dynamic_cast<vpt_JpvPreCue*>(&preCueA);
  if (!preCue) throw ert_Error("%s:\nincorrect preCueA (%s)", kCreatePreCue, preCueA.classId().name());
  const vpi_Planes planes = vpi_planes(imageA, coderE.allowColorE, kCreatePreCue);
  if (!planes.yPtrE) {
    throw ert_Error("%s:\nunsupported imageA (%s); must be eim_ByteImage or eim_SegmLCByteImage", kCreatePreCue,
                    imageA.classId().name());
  }
  const Crop crop = cropFor(graphA);
  egp_SpatialGraph graph = graphA;
  graph.transform(crop.altE);
  vpt_JpvPreCue made;
  made.idE = idA;
  made.graphDataE = vpt_graphEncode(graph);
  const eim_UVByteImage chrominance = planes.uvPtrE ? crop.cut(*planes.uvPtrE, coderE.uvScaleE) : eim_UVByteImage();
  made.pictureE = coderE.encode(crop.cut(*planes.yPtrE, 1), planes.uvPtrE ? &chrominance : nullptr);
  made.binarySizeE = vpi_binarySize(made);
  *preCue = made;
}
