#include "recognition/vfr/Enums.h"

#include "foundation/ebs/EnumNames.h"

namespace {

const ebs_EnumNames& simNorms() {
  static const ebs_EnumNames names(vfr_SIM_NORM_MAX, {"vfr_SIM_NORM_MAX", "vfr_SIM_NORM_AVG", "vfr_SIM_NORM_RMS"},
                                   "const char* vfr_name( vfr_SimNorm simNormA )",
                                   "vfr_SimNorm vfr_simNorm( const char* nameA )");
  return names;
}

const ebs_EnumNames& cmplVecDataTypes() {
  static const ebs_EnumNames names(vfr_ABS_ONLY,
                                   {"vfr_ABS_ONLY", "vfr_PHS_ONLY", "vfr_ABS_PHS_CONCAT", "vfr_ABS_PHS_INTERL"},
                                   "const char* vfr_name( vfr_CmplVecDataType cmplVecDataTypeA )",
                                   "vfr_CmplVecDataType vfr_cmplVecDataType( const char* nameA )");
  return names;
}

}  // namespace

const char* vfr_name(vfr_SimNorm simNormA) { return simNorms().name(simNormA); }
const char* vfr_name(vfr_CmplVecDataType cmplVecDataTypeA) { return cmplVecDataTypes().name(cmplVecDataTypeA); }
vfr_SimNorm vfr_simNorm(const char* nameA) { return vfr_SimNorm(simNorms().value(nameA)); }
vfr_CmplVecDataType vfr_cmplVecDataType(const char* nameA) {
  return vfr_CmplVecDataType(cmplVecDataTypes().value(nameA));
}

esm_OutStream& operator<<(esm_OutStream& outA, vfr_SimNorm simNormA) { return simNorms().write(outA, simNormA); }
esm_InStream& operator>>(esm_InStream& inA, vfr_SimNorm& simNormA) { return simNorms().read(inA, simNormA); }
esm_OutStream& operator<<(esm_OutStream& outA, vfr_CmplVecDataType typeA) {
  return cmplVecDataTypes().write(outA, typeA);
}
esm_InStream& operator>>(esm_InStream& inA, vfr_CmplVecDataType& typeA) { return cmplVecDataTypes().read(inA, typeA); }
