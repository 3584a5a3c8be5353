#include "recognition/vqc/CueCreator.h"

#include "recognition/vfr/Face.h"

namespace {

constexpr char kProcess[] =
    "float vqc_CueCreator::process( const eim_Image& imageA, const egp_SpatialGraph& graphA, float scoreA, evc_Cue& "
    "cueA ) const";

// By which a template is multiplied to be 1 like itself.
float invNorm(float selfSimA) { return selfSimA > 1e-20f ? float(1 / std::sqrt(double(selfSimA))) : 1; }

template <class Relator>
const Relator* normRelator(const ebs_RefTo<evc_Relator>& relatorA) {
  const auto* const relator = dynamic_cast<const Relator*>(relatorA.ptr());
  if (relatorA && !relator) {
    throw ert_Error("%s:\nrelE must be NULL or %s", kProcess, Relator::staticClassId().name());
  }
  return relator;
}

}  // namespace

void vqc_Quantizer::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("vec map = ", vecMapE);
  fieldsA("qtm exp = ", qtmExpE);
  fieldsA("idx arr = ", idxArrE);
  fieldsA("thr arr = ", thrArrE);
}

void vqc_Quantizer::map(const ets_FloatVec& fVecA, vqc_Cue& cueA) const {
  constexpr char kSignature[] = "void vqc_Quantizer::map( const ets_FloatVec& fVecA, vqc_Cue& cueA ) const";
  const ets_FloatVec vec = vecMapE ? vecMapE->map(fVecA) : fVecA;
  cueA.size(idxArrE.size(), qtmExpE);
  if (vec.size() == 0) return;
  const int64 thresholds = (int64(1) << qtmExpE) - 1;
  if (idxArrE.size() * thresholds > thrArrE.size()) throw ert_Error("%s:\nthrArrE has incorrect size", kSignature);
  for (int32 i = 0; i < idxArrE.size(); ++i) {
    const int32 index = idxArrE[i];
    if (index < 0 || index >= vec.size()) throw ert_Error("%s:\nthe vector has no element %i", kSignature, index);
    cueA.set(i, vqc_quantizeValue(vec[index], thrArrE.data() + i * thresholds, qtmExpE));
  }
}

uint32 vqc_quantizeValue(float valueA, const float* thresholdsA, int32 bitsA) {
  uint32 value = 0xFFFFFFFF >> (32 - bitsA);
  for (uint32 step = uint32(1) << (bitsA - 1); step > 0; step /= 2) {
    if (valueA < thresholdsA[value - step]) value -= step;
  }
  return value;
}

vqc_Cue vqc_quantizedFace(const vqc_Quantizer& quantizerA, const ets_FloatVec& vecA, const eim_Image& imageA,
                          int32 formatIdA, const vqc_Relator* relatorPtrA) {
  vqc_Cue cue;
  quantizerA.map(vecA, cue);
  cue.formatIdE = formatIdA;
  const auto* const gray = dynamic_cast<const eim_ByteImage*>(&imageA);
  if (gray) cue.imageStampE = vfr_imageStamp(*gray, 32000);
  if (relatorPtrA) cue.invNormE = invNorm(relatorPtrA->rawSim(cue, cue));
  return cue;
}

void vqc_CueCreator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("fvc =           ", fvcE);
  fieldsA("qtz =           ", qtzE);
  fieldsA("rel =           ", relE);
  fieldsA("cue format id = ", cueFormatIdE);
  fieldsA("cue pid = ", cuePidE, 101);
}

const ebs_ClassId& vqc_CueCreator::imageClass() const { return eim_ByteImage::staticClassId(); }

void vqc_CueCreator::process(const eim_Image& imageA, const egp_SpatialGraph& graphA, float scoreA,
                             evc_Cue& cueA) const {
  if (!fvcE) throw ert_Error("%s:\nmissing or incorrect fvcE", kProcess);
  if (!qtzE) throw ert_Error("%s:\nmissing or incorrect qtzE", kProcess);
  if (!(cueA.classId() == cuePidE)) {
    throw ert_Error("%s:\ncueA (%s) must be %s", kProcess, cueA.classId().name(), cuePidE.name());
  }
  ets_FloatVec vec;
  fvcE->process(imageA, graphA, vec);
  if (auto* const cue = dynamic_cast<vqc_Cue*>(&cueA)) {
    *cue = vqc_quantizedFace(*qtzE, vec, imageA, cueFormatIdE, normRelator<vqc_Relator>(relE));
  } else if (auto* const advancedCue = dynamic_cast<vqc_AdvancedCue*>(&cueA)) {
    vqc_AdvancedCue made;
    made.copy(vqc_quantizedFace(*qtzE, vec, imageA, cueFormatIdE, nullptr));
    const auto* const relator = normRelator<vqc_AdvancedRelator>(relE);
    made.setHeader(cueFormatIdE, scoreA, relator ? invNorm(relator->rawSim(made, made)) : 1);
    made.finalize();
    *advancedCue = made;
  } else {
    throw ert_Error("%s:\nUnhandled cue type '%s'", kProcess, cueA.classId().name());
  }
}
