#include "foundation/ebs/Values.h"

#include <array>
#include <cmath>
#include <numbers>

#include "foundation/ebs/Number.h"

namespace {

constexpr float kRadiansPerUnit = 2 * std::numbers::pi / 65536;

// Computed by the compiler, so that they are the same on every processor.
const auto kSines = [] {
  std::array<float, 512> table{};
  for (int i = 0; i < 512; ++i) table[i] = __builtin_sin((i + 0.5) * 2 * std::numbers::pi / 512);
  return table;
}();
const auto kCosines = [] {
  std::array<float, 512> table{};
  for (int i = 0; i < 512; ++i) table[i] = __builtin_cos((i + 0.5) * 2 * std::numbers::pi / 512);
  return table;
}();
// The angle of (16384, i) in 65536ths of a turn.
const auto kArcTangents = [] {
  std::array<uint16, 16385> table{};
  for (int i = 0; i <= 16384; ++i) table[i] = 0.5 + __builtin_atan(i / 16384.0) * 32768 / std::numbers::pi;
  return table;
}();

}  // namespace

ebs_Phase::ebs_Phase(float xA, float yA) {
  const float a = std::fabs(xA), b = std::fabs(yA);
  if (a == 0 && b == 0) return;
  // The angle to the nearer axis, then the octant's way to count it.
  const int32 t = kArcTangents[ebs_round(std::min(a, b) / std::max(a, b) * 16384)];
  int32 angle = a > b ? t : 16384 - t;
  if (xA < 0) angle = 32768 - angle;
  if (yA < 0) angle = -angle;
  unitsE = static_cast<uint16>(angle);
}

ebs_Phase& ebs_Phase::fromComplex(const ebs_Complex& complexA) { return *this = ebs_Phase(complexA.reE, complexA.imE); }

// Each table entry serves 128 angles around its own; the slope gives the rest.
float ebs_Phase::sin() const {
  const int32 i = unitsE / 128, distance = unitsE % 128 - 64;
  return kSines[i] + double(distance * kCosines[i] * kRadiansPerUnit);
}

float ebs_Phase::cos() const {
  const int32 i = unitsE / 128, distance = unitsE % 128 - 64;
  return kCosines[i] - double(distance * kSines[i] * kRadiansPerUnit);
}

void ebs_Phase::fields(ebs_Fields& fieldsA) {
  if (!fieldsA.isText()) {
    fieldsA.value(unitsE);
    return;
  }
  double halfTurns = signedUnits() / 32768.0;
  fieldsA.value(halfTurns);
  if (fieldsA.writing()) {
    fieldsA.text("PI ");
  } else {
    fieldsA.in().check("PI");
    unitsE = static_cast<uint16>(ebs_round(float(halfTurns) * 32768));
  }
}

void ebs_AbsPhase::fields(ebs_Fields& fieldsA) { fieldsA.value(absE).text(" exp( ").value(phaseE).text("i ) "); }

ebs_Complex& ebs_Complex::fromAbsPhase(const ebs_AbsPhase& absPhaseA) {
  reE = absPhaseA.absE * absPhaseA.phaseE.cos();
  imE = absPhaseA.absE * absPhaseA.phaseE.sin();
  return *this;
}

float ebs_Complex::abs() const { return std::sqrt(double(reE) * reE + double(imE) * imE); }

void ebs_Complex::fields(ebs_Fields& fieldsA) { fieldsA.text("( ").value(reE).text(" + i").value(imE).text(" )"); }

void ebs_BitField::fields(ebs_Fields& fieldsA) {
  if (fieldsA.writing()) {
    fieldsA.out().writeHex(bitsE);
  } else {
    fieldsA.value(bitsE);
  }
}

void ebs_RGBByte::fields(ebs_Fields& fieldsA) {
  fieldsA.text("[r = ").value(rE).text(", g = ").value(gE).text(", b = ").value(bE).text("]");
}

void ebs_UVByte::fields(ebs_Fields& fieldsA) { fieldsA.text("[u = ").value(uE).text(", v = ").value(vE).text("]"); }
