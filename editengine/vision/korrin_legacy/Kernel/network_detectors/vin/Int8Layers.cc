#include "network_detectors/vin/Int8Layers.h"

namespace {

constexpr int32 kTanhExp = -7;

// valueA / 2 ^ shiftA as a code, halves upwards, for any shift.
int8 toCode(int32 valueA, int32 shiftA) {
  if (shiftA <= 0) {
    return static_cast<int8>(std::clamp(std::clamp(valueA, -128, 127) * (1 << std::min(-shiftA, 7)), -128, 127));
  }
  // One bit more than the result has, to round by.
  return static_cast<int8>((std::clamp(valueA >> std::min(shiftA - 1, 31), -256, 254) + 1) >> 1);
}

// Writes what the function makes of each code of the area.
template <class Function>
void transform(const vin_ImageSize& areaA, const vin_Block<const int8>& fA, const vin_Block<int8>& rA,
               Function functionA) {
  for (int32 y = 0; y < areaA.h; ++y) std::transform(fA.row(y), fA.row(y) + areaA.w, rA.row(y), functionA);
}

// 128 * tanh( x ) as a code. The function rises by less than one code in each cell, so that a cell holds the code at
// its beginning and the place where the next code begins.
class TanhCodes {
 public:
  TanhCodes() {
    for (int32 i = 0; i < kCells; ++i) {
      const int8 code = vin_toInt8(128 * std::tanh(double(i) / kCellsPerUnit - kLimit));
      cellsE[i] = {code == 127 ? std::numeric_limits<double>::infinity() : std::atanh((code + 0.5) / 128), code};
    }
  }

  int8 operator()(double xA) const {
    const double place = (xA + kLimit) * kCellsPerUnit;
    if (place < 0) return -128;
    if (place >= kCells) return 127;
    const Cell& cell = cellsE[static_cast<int32>(place)];
    return static_cast<int8>(cell.code + (xA > cell.next));
  }

 private:
  struct Cell {
    double next;
    int8 code;
  };
  static constexpr int32 kLimit = 4;  // beyond it, the code is the last one
  static constexpr int32 kCellsPerUnit = 128;
  static constexpr int32 kCells = 2 * kLimit * kCellsPerUnit;
  Cell cellsE[kCells];
};

const TanhCodes& tanhCodes() {
  static const TanhCodes codes;
  return codes;
}

// Patches and weights are multiplied in 16 bits and in whole blocks, filled up with zeros: so processors multiply a
// block at once.
constexpr int32 kBlock = 8;

int32 blocksFor(int32 sizeA) { return (sizeA + kBlock - 1) / kBlock; }

void widen(const ert_TmplArr<vin_Int8Image>& weightsA, ebs_ShortArr& widenedA) {
  const int32 size = weightsA.size() > 0 ? blocksFor(weightsA[0].size()) * kBlock : 0;
  widenedA.size(weightsA.size() * size);
  int16* to = widenedA.data();
  for (const vin_Int8Image& weights : weightsA) {
    std::fill(std::copy(weights.begin(), weights.end(), to), to + size, 0);
    to += size;
  }
}

// The sums of the products of the values with each of kRows rows, which wrap.
template <int32 kRows>
void multiplyRows(const int16* rowsA, const int16* valuesA, int32 blocksA, int32* sumsA) {
  const int32 size = blocksA * kBlock;
  uint32 sums[kRows] = {};
  for (int32 i = 0; i < size; ++i) {
    for (int32 k = 0; k < kRows; ++k) sums[k] += rowsA[k * size + i] * valuesA[i];
  }
  std::copy_n(sums, kRows, sumsA);
}

void multiply(const int16* rowsA, int32 countA, const int16* valuesA, int32 blocksA, int32* sumsA) {
  int32 row = 0;
  for (; row + 4 <= countA; row += 4) multiplyRows<4>(rowsA + row * blocksA * kBlock, valuesA, blocksA, sumsA + row);
  for (; row < countA; ++row) multiplyRows<1>(rowsA + row * blocksA * kBlock, valuesA, blocksA, sumsA + row);
}

}  // namespace

void vin_Int8Layer::fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA, const vin_Int8Image& fImgA,
                           vin_Int8Image& rImgA, ebs_ObjectStack& stackA) const {
  checkAreas(fOffA, rOffA, fImgA.imageSize(), rImgA.imageSize());
  rImgA.expE = run(vin_block(fImgA, fOffA), fImgA.expE, vin_block(rImgA, rOffA), stackA);
}

int32 vin_ClinActInt8Layer::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack&) const {
  const int32 one = static_cast<int32>(std::min(vin_power(-fExpA), 128.0));
  transform(rAreaE, fA, rA, [one](int8 code) { return static_cast<int8>(std::clamp<int32>(code, -one, one)); });
  return fExpA;
}

int32 vin_RlinActInt8Layer::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack&) const {
  transform(rAreaE, fA, rA, [](int8 code) { return std::max<int8>(code, 0); });
  return fExpA;
}

int32 vin_TanhInt8Layer::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack&) const {
  const double factor = vin_power(fExpA);
  transform(rAreaE, fA, rA, [factor, &tanh = tanhCodes()](int8 code) { return tanh(code * factor); });
  return kTanhExp;
}

void vin_BiasedTanhInt8Layer::parameters(ebs_Fields& fieldsA) {
  vin_PointLayer::parameters(fieldsA);
  fieldsA("bias =   ", biasE);
}

int32 vin_BiasedTanhInt8Layer::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack&) const {
  const double factor = vin_power(fExpA), biasFactor = vin_power(biasE.expE);
  const TanhCodes& tanh = tanhCodes();
  for (int32 y = 0; y < rAreaE.h; ++y) {
    std::transform(fA.row(y), fA.row(y) + rAreaE.w, biasE.data() + int64(y) * rAreaE.w, rA.row(y),
                   [&](int8 code, int8 bias) { return tanh(code * factor + bias * biasFactor); });
  }
  return kTanhExp;
}

int32 vin_BundledMaxPoolInt8Layer::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack&) const {
  shapeE.run(fA, rA);
  return fExpA;
}

int32 vin_BundledNormInt8Layer::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack&) const {
  const float squareFactor = static_cast<float>(vin_power(2 * fExpA));
  const float unit = static_cast<float>(vin_power(23 + fExpA));
  shapeE.forEachGroup(fA, rA, [&](const int8* from, int8* to) {
    const float length2 = shapeE.groundE + squareFactor * float(ebs_dotProduct(from, from, shapeE.fBundleE));
    // In units of 2 ^ -23, so that the product has 16 bits more than the result.
    const int64 factor = ebs_round(unit / std::sqrt(double(length2)));
    std::transform(from, from + shapeE.fBundleE, to, [=](int8 code) {
      return static_cast<int8>(std::clamp<int64>((factor * code + 32768) >> 16, -128, 127));
    });
  });
  return kTanhExp;
}

template <class Shape>
void vin_WeightInt8Layer<Shape>::checkIntegrity() const {
  this->shapeE.check();
  vin_checkWeights(this->shapeE, weightImageArrE);
  widen(weightImageArrE, widenedE);
}

template <class Shape>
void vin_WeightInt8Layer<Shape>::parameters(ebs_Fields& fieldsA) {
  fieldsA("r exp =            ", rExpE);
  vin_checkExponent(fieldsA, rExpE);
  this->shapeE.fields(fieldsA);
  fieldsA("weight image arr = ", weightImageArrE);
}

template <class Shape>
int32 vin_WeightInt8Layer<Shape>::run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const {
  if (weightImageArrE.size() == 0) return rExpE;
  ebs_Lent<ebs_ShortArr> patch(stackA);
  ebs_Lent<ebs_IntArr> sums(stackA);
  ebs_Lent<ebs_IntArr> shifts(stackA);  // from the exponents of the sums to that of the result
  shifts->size(weightImageArrE.size());
  std::transform(weightImageArrE.begin(), weightImageArrE.end(), shifts->begin(),
                 [=, this](const vin_Int8Image& weights) { return rExpE - fExpA - weights.expE; });
  const int32 blocks = blocksFor(weightImageArrE[0].size());
  patch->size(blocks * kBlock);
  patch->fill(0);
  this->shapeE.run(
      fA, rA, patch->data(), *sums,
      [&](int32* sumsA) { multiply(widenedE.data(), weightImageArrE.size(), patch->data(), blocks, sumsA); },
      [&](const int32* sumsA, int32 firstA, int32 countA, int8* resultsA) {
        std::transform(sumsA, sumsA + countA, shifts->data() + firstA, resultsA, toCode);
      });
  return rExpE;
}

template class vin_WeightInt8Layer<vin_ConvShape>;
template class vin_WeightInt8Layer<vin_ConvPoolShape>;
template class vin_WeightInt8Layer<vin_FullShape>;
