#include "recognition/vpt/SclPreCue.h"

#include "images/eim/FilterWarp.h"
#include "mathematics/egp/Alignment.h"
#include "recognition/vpi/CodedPicture.h"
#include "recognition/vpt/Roll.h"
#include "tracking/vde/ImageTrafo.h"
#include "tracking/vde/RefDistance.h"

void vpt_SclPreCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  const auto list = [this](ebs_Fields& blockA) {
    blockA("id =    ", idE);
    blockA("image = ", imageE);
    blockA("graph = ", graphE);
    blockA("binary size = ", binarySizeE);
    blockA("hash =        ", hashE);
  };
  if (fieldsA.reading() && fieldsA.version() < 101) return list(fieldsA);
  vpi_checkedBlock(fieldsA, "esm_InStream& vpt_SclPreCue::read( esm_InStream& inA )", list);
}

void vpt_SclPreCue::updateHash() {
  binarySizeE = 0;
  hashE = 0;
  ebs_ByteArr bytes;
  writeBytes(bytes, esm_IO_BINARY);
  binarySizeE = bytes.size();
  for (int32 i = 0; i < bytes.size(); ++i) hashE += uint32(bytes[i]) << i % 4;
}

void vpt_SclPreCueCreator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("ref graph =    ", refGraphE);
  fieldsA("ref distance = ", refDistanceE);
  fieldsA("ref center =   ", refCenterE);
  fieldsA("ref width =    ", refWidthE);
  fieldsA("ref height =   ", refHeightE);
  fieldsA("scl thr =      ", sclThrE);
}

void vpt_SclPreCueCreator::createPreCue(const eim_Image& imageA, const egp_SpatialGraph& graphA, int32 idA,
                                        evc_PreCue& preCueA) const {
  constexpr char kSignature[] =
      "void vpt_SclPreCueCreator::createPreCue( const eim_Image& imageA, const egp_SpatialGraph& graphA, int32 idA, "
      "evc_PreCue& preCueA ) const";
  auto* const preCue = dynamic_cast<vpt_SclPreCue*>(&preCueA);
  if (!preCue) {
    throw ert_Error("%s:\ninvalid preCueA (%s); must be vpt_SclPreCue", kSignature, preCueA.classId().name());
  }
  const eim_ByteImage* const luminance = vpi_planes(imageA, false, kSignature).yPtrE;
  if (!luminance) {
    throw ert_Error("%s:\nunsupported imageA (%s); must be eim_ByteImage or eim_SegmLCByteImage", kSignature,
                    imageA.classId().name());
  }
  // The size of a pixel of the cut-out: in the units of the reference graph, then in pixels of the picture.
  const float unit = vde_RefDistance(0, 1, 0).distance(*refGraphE) / refDistanceE;
  if (!(unit > 0) || !std::isfinite(unit)) throw ert_Error("%s:\nreference graph has no eye nodes", kSignature);
  const ets_Float3DAlt pose = egp_rigidAlt(*refGraphE, graphA);
  const ets_Float3DVec center = pose.map(refGraphE->center() + refCenterE * unit);
  const float scale = float(std::cbrt(double(pose.matE.det()))) * unit;
  const ets_Float2DVec size = vpt_turnedSize(pose.matE, refWidthE, refHeightE);

  vpt_SclPreCue made;
  made.idE = idA;
  made.graphE = graphA;
  if (sclThrE <= scale && sclThrE < 2) {
    ets_Float3DAlt alt;
    alt.setScaling(1 / scale, {});
    alt.vecE = ets_Float3DVec(size.x / 2, size.y / 2, 0) - center * (1 / scale);
    eim_filterWarp(made.imageE, *luminance, alt.float2DAlt(), ebs_round(size.x), ebs_round(size.y), 3, true);
    made.graphE.transform(alt);
  } else {
    ets_FloatRect rect(center.xy(), size.x * scale, size.y * scale);
    rect.vecMax += ets_Float2DVec(1, 1);
    const ets_IntRect section = ets_IntRect(rect) & luminance->rect();
    const int32 factor = sclThrE > scale ? 1 : ebs_toInt32(scale);
    if (!section.isEmpty()) {
      vde_DownscaleImageTrafo(section, factor).process(*luminance, graphA, made.imageE, made.graphE);
    }
  }
  made.updateHash();
  *preCue = made;
}
