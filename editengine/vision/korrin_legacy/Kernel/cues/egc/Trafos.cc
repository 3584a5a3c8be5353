#include "cues/egc/Trafos.h"

#include "cues/egc/HomCueImages.h"
#include "cues/egc/PyrCueImages.h"
#include "cues/egc/SpcCueImage.h"

namespace {

template <class Trafo>
ert_TmplPtr<Trafo> make(const egc_GaborParam& gaborParamA) {
  const auto trafo = ert_make<Trafo>();
  trafo->setGaborParam(gaborParamA);
  return trafo;
}

}  // namespace

ebs_ObjectPtr egc_createTrafo(const ebs_ClassId& cueCidA, const egc_GaborParam& gaborParamA, int32 precisionA) {
  const bool isAbs = cueCidA.isKindOf(egc_AbsCue::staticClassId());
  if (!isAbs && !cueCidA.isKindOf(egc_APhCue::staticClassId())) {
    throw ert_Error(
        "ebs_ObjectPtr egc_createTrafo( const ebs_ClassId& cueCidA, const egc_GaborParam& gaborParamA, int32 "
        "precisionA ): cannot create trfo object for cue '%s' ",
        cueCidA.name());
  }
  if (isAbs && (precisionA == 0 || precisionA == 2)) {
    const auto trafo = make<egc_AbsPyrTrf>(gaborParamA);
    trafo->subPixelPrecisionE = precisionA == 2;
    return trafo;
  }
  if (isAbs && precisionA == 1) return make<egc_AbsHomTrf>(gaborParamA);
  if (precisionA == 0) return make<egc_APhPyrTrf>(gaborParamA);
  if (precisionA == 1) return make<egc_APhHomTrf>(gaborParamA);
  return make<egc_APhSpcTrf>(gaborParamA);
}
