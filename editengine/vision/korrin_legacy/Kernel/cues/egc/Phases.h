#pragma once

#include <bit>
#include <numbers>

#include "cues/egc/GaborParam.h"

// What all that makes and compares Gabor jets has in common. The response of a wavelet is an amplitude with a phase,
// which advances by k.x for each pixel to the right and by -k.y for each pixel down.

constexpr double egc_UNITS_PER_RADIAN = 32768 / std::numbers::pi;

// The nearest whole number, modulo 2^32: what phases need of an angle, however many turns it has. Of two numbers that
// are equally near it is the even one. For numbers below 2^51.
inline int32 egc_roundUnits(double unitsA) {
  // Behind the sum, the last bit of a double counts 1.
  return static_cast<int32>(std::bit_cast<int64>(unitsA + 6755399441055744.0));
}

inline ebs_Phase egc_turned(const ebs_Phase& phaseA, int32 unitsA) {
  return ebs_Phase(static_cast<int32>(phaseA.units() + uint32(unitsA)));
}

// By how much the phase advances over a distance.
inline int32 egc_phaseStep(const ets_Float2DVec& kA, float dxA, float dyA) {
  return egc_roundUnits((dxA * kA.x - dyA * kA.y) * egc_UNITS_PER_RADIAN);
}

// The pixel of an image that repeats for ever.
inline int32 egc_wrapIndex(int32 indexA, int32 sizeA) {
  if (uint32(indexA) < uint32(sizeA)) return indexA;
  if (sizeA < 1) throw ert_RangeError("int32 egc_wrapIndex( int32 indexA, int32 sizeA ): the image is empty");
  const int32 rest = indexA % sizeA;
  return rest < 0 ? rest + sizeA : rest;
}

// A position as the nearest pixel and the way from there.
struct egc_Position {
  egc_Position(float xA, float yA) : x(ebs_round(xA)), y(ebs_round(yA)), dx(xA - x), dy(yA - y) {}

  int32 x;
  int32 y;
  float dx;
  float dy;
};

// By how much what jet 1 shows lies displaced in jet 2 (phase-based disparity), in pixels to the right and down, and
// how alike both are when that is made good: 1 for jets of unit length with the same content. Jets of less than two
// values give 0.
//
// Each value's difference in phase allows one displacement for every turn. Low frequencies have few turns: their
// displacement comes first, and tells the next level which turn to take (coarse to fine).
float egc_estimateDisp(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A, const egc_GaborParam& gaborParamA,
                       ets_Float2DVec& dispA);
// The same from some of the values alone, whatever the length of the jets.
float egc_estimateDispRange(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A, const egc_GaborParam& gaborParamA,
                            int32 firstA, int32 countA, ets_Float2DVec& dispA);
