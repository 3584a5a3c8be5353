#include "cues/egc/HomCueImages.h"

#include "cues/egc/Phases.h"

namespace {

float between(float aA, float bA, float fractionA) { return aA + fractionA * (bA - aA); }

// Writes row yA of an image of widthA pixels, which a smaller response gives by interpolation, to every strideA-th
// value.
void upsampleRow(const eim_FloatImage& responseA, const ets_Float2DVec&, int32 widthA, int32 yA, float* outA,
                 int32 strideA) {
  const int32 size = responseA.width(), shift = ebs_safeLog2(widthA / size), block = 1 << shift;
  const float* const upper = responseA.row(yA >> shift);
  const float* const lower = responseA.row(((yA >> shift) + 1) % size);
  const float fraction = float(yA % block) / block;
  for (int32 x = 0; x < size; ++x) {
    const int32 next = (x + 1) % size;
    const float left = between(upper[x], lower[x], fraction), right = between(upper[next], lower[next], fraction);
    for (int32 i = 0; i < block; ++i, outA += strideA) *outA = left + i * (right - left) / block;
  }
}

// The phases of a response change slowly, since the frequency offsetA was taken out: they are interpolated the short
// way around, and the wave of that frequency is put back.
void upsampleRow(const eim_AbsPhaseImage& responseA, const ets_Float2DVec& offsetA, int32 widthA, int32 yA,
                 ebs_AbsPhase* outA, int32 strideA) {
  const int32 size = responseA.width(), shift = ebs_safeLog2(widthA / size), block = 1 << shift;
  const ebs_AbsPhase* const upper = responseA.row(yA >> shift);
  const ebs_AbsPhase* const lower = responseA.row(((yA >> shift) + 1) % size);
  const int32 row = yA % block;
  const auto turn = [shift](const ebs_Phase& from, const ebs_Phase& to) {
    return static_cast<int16>(to.units() - from.units()) >> shift;
  };
  const auto column = [&](int32 x) {
    return ebs_AbsPhase{between(upper[x].absE, lower[x].absE, float(row) / block),
                        egc_turned(upper[x].phaseE, turn(upper[x].phaseE, lower[x].phaseE) * row)};
  };
  const int32 step = egc_phaseStep(offsetA, 1, 0);
  ebs_AbsPhase left = column(0);
  for (int32 x = 0; x < size; ++x) {
    const ebs_AbsPhase right = column((x + 1) % size);
    const int32 carrier = egc_phaseStep(offsetA, x * block, yA), perPixel = turn(left.phaseE, right.phaseE) + step;
    for (int32 i = 0; i < block; ++i, outA += strideA) {
      *outA = {left.absE + i * (right.absE - left.absE) / block, egc_turned(left.phaseE, carrier + i * perPixel)};
    }
    left = right;
  }
}

// All wavelets of one row, then the next: so the jets of a row stay in the cache.
template <class Response, class JetArr>
void upsample(const ert_TmplArr<Response>& responsesA, const egc_FrqTrafo& frqTrafoA, JetArr& cueArrA) {
  const int32 width = frqTrafoA.imageWidth();
  for (int32 y = 0; y < width; ++y) {
    for (int32 i = 0; i < responsesA.size(); ++i) {
      upsampleRow(responsesA[i], frqTrafoA.kernel(i).kOffset(), width, y, cueArrA.jet(y * width) + i,
                  cueArrA.jetSize());
    }
    for (int32 x = 0; x < width; ++x) egc_normalize(cueArrA.jet(y * width + x), cueArrA.jetSize());
  }
}

}  // namespace

template <class JetArr>
void egc_HomCueImg<JetArr>::init(int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA) {
  const int64 pixels = int64(widthA) * heightA;
  widthE = heightE = 0;
  cueArrE.init(widthA < 0 || pixels > INT32_MAX ? -1 : static_cast<int32>(pixels), gaborParamA);
  widthE = widthA;
  heightE = heightA;
}

template <class JetArr>
void egc_HomCueImg<JetArr>::imageFields(ebs_Fields& fieldsA, const char* widthLabelA, const char* heightLabelA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, classId());
  fieldsA(widthLabelA, widthE);
  fieldsA(heightLabelA, heightE);
  fieldsA("cue arr = ", cueArrE);
  if (fieldsA.reading() && (widthE < 0 || heightE < 0 || int64(widthE) * heightE != cueArrE.size())) {
    fieldsA.error("%s: %i jets are no image of %i x %i", classId().name(), cueArrE.size(), widthE, heightE);
  }
}

template <class JetArr>
int32 egc_HomCueImg<JetArr>::index(int32 xA, int32 yA) const {
  return egc_wrapIndex(yA, heightE) * widthE + egc_wrapIndex(xA, widthE);
}

template class egc_HomCueImg<egc_AbsHomCueArr>;
template class egc_HomCueImg<egc_APhHomCueArr>;

void egc_AbsHomCueImg::fields(ebs_Fields& fieldsA) { imageFields(fieldsA, "width =       ", "height =      "); }

const egc_AbsCue& egc_AbsHomCueImg::cue(float xA, float yA) const {
  const egc_Position position(xA, yA);
  return cueArrE.cue(index(position.x, position.y));
}

evc_CueCollection& egc_AbsHomCueImg::extractCues(const ege_Cluster2D& clusterA,
                                                 evc_CueCollection& outCueCollectionA) const {
  return egc_extractAbsCues(*this, cueArrE.gaborParam(), clusterA, outCueCollectionA);
}

evc_CueCollection& egc_extractAbsCues(const evc_CueImage& cueImageA, const egc_GaborParam& gaborParamA,
                                      const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) {
  auto* const cues = dynamic_cast<egc_AbsHomCueArr*>(&outCueCollectionA);
  if (!cues) {
    throw ert_Error(
        "evc_CueCollection& extractCues( const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA ) const: "
        "cannot store cues in '%s'",
        outCueCollectionA.classId().name());
  }
  cues->init(clusterA.size(), gaborParamA);
  for (int32 i = 0; i < clusterA.size(); ++i) {
    cues->cue(i, dynamic_cast<const egc_AbsCue&>(cueImageA.cue(clusterA[i])));
  }
  return outCueCollectionA;
}

void egc_APhHomCueImg::fields(ebs_Fields& fieldsA) { imageFields(fieldsA, "width =   ", "height =  "); }

const egc_APhCue& egc_APhHomCueImg::cue(float xA, float yA) const {
  const egc_Position position(xA, yA);
  const egc_APhCue& stored = cueArrE.cue(index(position.x, position.y));
  if (position.dx == 0 && position.dy == 0) return stored;
  *cueE = stored;
  for (int32 i = 0; i < stored.valuesE.size(); ++i) {
    ebs_Phase& phase = cueE->valuesE[i].phaseE;
    phase = egc_turned(phase, egc_phaseStep(stored.gaborParamE.kArr()[i], position.dx, position.dy));
  }
  return *cueE;
}

evc_CueCollection& egc_APhHomCueImg::extractCues(const ege_Cluster2D&, evc_CueCollection&) const {
  throw ert_NotImplementedError(
      "evc_CueCollection& egc_APhHomCueImg::extractCues( const ege_Cluster2D& clusterA, evc_CueCollection& "
      "outCueCollectionA ) const: function is not implemented");
}

evc_CueImage& egc_AbsHomTrf::transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const {
  auto& cueImage = output<egc_AbsHomCueImg>(outCueImageA);
  const egc_FrqTrafo& frqTrafo = responses(imageA, *responsesE);
  cueImage.init(imageA.width(), imageA.height(), gaborParamE);
  upsample(*responsesE, frqTrafo, cueImage.cueArr());
  return cueImage;
}

evc_CueImage& egc_APhHomTrf::transform(const eim_Image& imageA, evc_CueImage& outCueImageA) const {
  auto& cueImage = output<egc_APhHomCueImg>(outCueImageA);
  const egc_FrqTrafo& frqTrafo = responses(imageA, *responsesE);
  cueImage.init(imageA.width(), imageA.height(), gaborParamE);
  upsample(*responsesE, frqTrafo, cueImage.cueArr());
  return cueImage;
}
