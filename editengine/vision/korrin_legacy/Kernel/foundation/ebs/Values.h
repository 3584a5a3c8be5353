#pragma once

#include <array>

#include "foundation/ebs/Fields.h"

// Small values that other objects hold. They have no class id; their text forms are given with each.

// An angle in 65536ths of a full turn, which wraps by itself. 0.5PI
class ebs_Phase {
 public:
  ebs_Phase() = default;
  explicit ebs_Phase(int32 unitsA) : unitsE(static_cast<uint16>(unitsA)) {}
  // The angle of a vector, from a table: within 1e-4.
  ebs_Phase(float xA, float yA);

  ebs_Phase& fromComplex(const struct ebs_Complex& complexA);

  // From a table: within 1e-4.
  float sin() const;
  float cos() const;

  uint16 units() const { return unitsE; }
  int16 signedUnits() const { return static_cast<int16>(unitsE); }
  bool operator==(const ebs_Phase&) const = default;

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

 private:
  uint16 unitsE = 0;
};

// 2 exp( 0.5PI i )
struct ebs_AbsPhase {
  float absE = 0;
  ebs_Phase phaseE;

  bool operator==(const ebs_AbsPhase&) const = default;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

// ( 1 + i2 )
struct ebs_Complex {
  float reE = 0;
  float imE = 0;

  ebs_Complex& fromAbsPhase(const ebs_AbsPhase& absPhaseA);
  float abs() const;

  bool operator==(const ebs_Complex&) const = default;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

// Flags, such as the status of a data carrier or the groups of a graph's node. 0X1F
class ebs_BitField {
 public:
  ebs_BitField() = default;
  ebs_BitField(uint32 bitsA) : bitsE(bitsA) {}

  operator uint32() const { return bitsE; }
  // Bits 32 to 255 do not exist: setting them changes nothing.
  void setBit(uint8 bitA, bool valueA) { setMask(bitA < 32 ? uint32(1) << bitA : 0, valueA); }
  void setMask(uint32 maskA, bool valueA) { bitsE = valueA ? bitsE | maskA : bitsE & ~maskA; }

  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;

 private:
  uint32 bitsE = 0;
};

// [r = 1, g = 2, b = 3]
struct ebs_RGBByte {
  uint8 rE = 0;
  uint8 gE = 0;
  uint8 bE = 0;

  bool operator==(const ebs_RGBByte&) const = default;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};

// r, g, b
inline std::array<float, 3> ebs_rgbToFloat3(const ebs_RGBByte& rgbA) {
  return {float(rgbA.rE), float(rgbA.gE), float(rgbA.bE)};
}

// [u = 1, v = 2]
struct ebs_UVByte {
  uint8 uE = 0;
  uint8 vE = 0;

  bool operator==(const ebs_UVByte&) const = default;
  void fields(ebs_Fields& fieldsA);
  ebs_VALUE_CLASS;
};
