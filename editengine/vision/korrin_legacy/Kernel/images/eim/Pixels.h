#pragma once

#include <cmath>

#include "foundation/ebs/Arrays.h"

// Pixels of every kind as those of another, and arithmetic that serves all kinds.

// What conversions take from a pixel that is a complex number.
enum ebs_CmplConvType : int32 { ebs_REAL = 1, ebs_IMAGINARY = 2, ebs_ABS = 3 };

inline bool eim_isPart(ebs_CmplConvType typeA) { return typeA >= ebs_REAL && typeA <= ebs_ABS; }

inline float eim_part(const ebs_Complex& pixelA, ebs_CmplConvType typeA) {
  return typeA == ebs_REAL ? pixelA.reE : typeA == ebs_IMAGINARY ? pixelA.imE : pixelA.abs();
}
inline float eim_part(const ebs_AbsPhase& pixelA, ebs_CmplConvType typeA) {
  return typeA == ebs_ABS ? pixelA.absE : eim_part(ebs_Complex().fromAbsPhase(pixelA), typeA);
}

inline uint8 eim_luminance(const ebs_RGBByte& pixelA) {
  return (19596 * pixelA.rE + 38469 * pixelA.gE + 7471 * pixelA.bE + 32768) >> 16;
}

// The chrominance of a colour: its distance from gray, which is (128, 128).
inline ebs_UVByte eim_chrominance(const ebs_RGBByte& pixelA) {
  const int32 u = (-9568 * pixelA.rE - 18874 * pixelA.gE + 28443 * pixelA.bE + 32768) >> 16;
  const int32 v = (40436 * pixelA.rE - 33883 * pixelA.gE - 6554 * pixelA.bE + 32768) >> 16;
  return {ebs_clampToByte(u + 128), ebs_clampToByte(v + 128)};
}

inline ebs_RGBByte eim_color(uint8 luminanceA, const ebs_UVByte& chrominanceA) {
  const int32 y = luminanceA * 65536 + 32768, u = chrominanceA.uE - 128, v = chrominanceA.vE - 128;
  return {ebs_clampToByte((y + 74442 * v) >> 16), ebs_clampToByte((y - 25947 * u - 37899 * v) >> 16),
          ebs_clampToByte((y + 133770 * u) >> 16)};
}

// Blue (1), green (2), red (3) or the luminance (4).
inline uint8 eim_channel(const ebs_RGBByte& pixelA, int32 channelA) {
  return channelA == 1 ? pixelA.bE : channelA == 2 ? pixelA.gE : channelA == 3 ? pixelA.rE : eim_luminance(pixelA);
}

// The number that a pixel stands for: itself, a magnitude, or a luminance.
inline uint8 eim_number(const ebs_RGBByte& pixelA) { return eim_luminance(pixelA); }
inline float eim_number(const ebs_Complex& pixelA) { return pixelA.abs(); }
inline float eim_number(const ebs_AbsPhase& pixelA) { return pixelA.absE; }
template <class Number>
requires std::is_arithmetic_v<Number> Number eim_number(Number numberA) { return numberA; }

// Integers take a floating-point number towards zero, bytes none below 0; then small ones keep the low bits: 300
// becomes the byte 44.
template <class Integer>
Integer eim_toInteger(double numberA) {
  using Wide = std::conditional_t<std::is_unsigned_v<Integer>, uint32, int32>;
  return static_cast<Integer>(ebs_toInteger<Wide>(numberA));
}

template <class Target, class Source>
Target eim_toPixel(const Source& pixelA) {
  if constexpr (std::is_same_v<Target, Source>) {
    return pixelA;
  } else if constexpr (std::is_same_v<Target, ebs_RGBByte>) {
    return {pixelA, pixelA, pixelA};
  } else if constexpr (std::is_same_v<Target, ebs_Complex>) {
    if constexpr (std::is_same_v<Source, ebs_AbsPhase>) {
      return ebs_Complex().fromAbsPhase(pixelA);
    } else {
      return {float(pixelA), 0};
    }
  } else if constexpr (std::is_same_v<Target, ebs_AbsPhase>) {
    if constexpr (std::is_same_v<Source, ebs_Complex>) {
      return {pixelA.abs(), ebs_Phase(pixelA.reE, pixelA.imE)};
    } else {
      return {std::fabs(float(pixelA)), ebs_Phase()};
    }
  } else if constexpr (std::is_integral_v<Target> && std::is_floating_point_v<decltype(eim_number(pixelA))>) {
    return eim_toInteger<Target>(eim_number(pixelA));
  } else {
    return static_cast<Target>(eim_number(pixelA));
  }
}

// Applies a function of numbers to pixels, to each channel of those that have several.
template <class Function, class... Numbers>
auto eim_perChannel(Function functionA, Numbers... numbersA) {
  return functionA(numbersA...);
}
template <class Function, std::same_as<ebs_RGBByte>... Pixels>
ebs_RGBByte eim_perChannel(Function functionA, const ebs_RGBByte& firstA, const Pixels&... othersA) {
  return {functionA(firstA.rE, othersA.rE...), functionA(firstA.gE, othersA.gE...),
          functionA(firstA.bE, othersA.bE...)};
}
template <class Function, std::same_as<ebs_UVByte>... Pixels>
ebs_UVByte eim_perChannel(Function functionA, const ebs_UVByte& firstA, const Pixels&... othersA) {
  return {functionA(firstA.uE, othersA.uE...), functionA(firstA.vE, othersA.vE...)};
}

template <class Pixel>
bool eim_samePixel(const Pixel& aA, const Pixel& bA) {
  if constexpr (std::is_same_v<Pixel, ebs_Complex>) {
    return ebs_almostEqual(aA.reE, bA.reE) && ebs_almostEqual(aA.imE, bA.imE);
  } else if constexpr (std::is_same_v<Pixel, ebs_AbsPhase>) {
    const int16 turn = static_cast<int16>(bA.phaseE.units() - aA.phaseE.units());
    return ebs_almostEqual(aA.absE, bA.absE) && std::abs(turn) <= 9;
  } else {
    return aA == bA;
  }
}
