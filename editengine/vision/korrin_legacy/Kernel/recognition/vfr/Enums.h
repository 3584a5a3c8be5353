#pragma once

#include "foundation/ebs/String.h"

// Settings that models hold by name in text, and by number in binary.

// How the similarities of a set become one.
enum vfr_SimNorm : int32 { vfr_SIM_NORM_MAX = 0, vfr_SIM_NORM_AVG = 1, vfr_SIM_NORM_RMS = 2 };

// What of complex numbers stands in a vector: the magnitudes, the phases, all magnitudes and then all phases, or both
// by turns.
enum vfr_CmplVecDataType : int32 {
  vfr_ABS_ONLY = 0,
  vfr_PHS_ONLY = 1,
  vfr_ABS_PHS_CONCAT = 2,
  vfr_ABS_PHS_INTERL = 3,
};

// All throw when there is no such value.
const char* vfr_name(vfr_SimNorm simNormA);
const char* vfr_name(vfr_CmplVecDataType cmplVecDataTypeA);
vfr_SimNorm vfr_simNorm(const char* nameA);
vfr_CmplVecDataType vfr_cmplVecDataType(const char* nameA);

esm_OutStream& operator<<(esm_OutStream& outA, vfr_SimNorm simNormA);
esm_InStream& operator>>(esm_InStream& inA, vfr_SimNorm& simNormA);
esm_OutStream& operator<<(esm_OutStream& outA, vfr_CmplVecDataType typeA);
esm_InStream& operator>>(esm_InStream& inA, vfr_CmplVecDataType& typeA);
