#include "patch_detectors/vpf/CompactRectFeature.h"

#include <cmath>

#include "patch_detectors/vlf/Patch.h"

namespace {

constexpr char kConversion[] =
    "vpf_CompactRectFeature& vpf_CompactRectFeature::operator=( const vpf_RectFeature& rectFeatureA )";

// A value, its weights and its threshold have 10 fractional bits, the inverse deviation up to 14.
constexpr float kUnit = 1024;
constexpr float kNormUnit = 16384;
constexpr float kMaxWeight = 31;  // so that a weight fits 16 bits
constexpr float kMaxAnswer = 32000;

void appendCount(ebs_ShortArr& dataA, int32 countA) {
  if (countA > INT16_MAX) throw ert_Error("%s:data size mismatch", kConversion);
  dataA.append(static_cast<int16>(countA));
}

void appendNumber(ebs_ShortArr& dataA, float valueA, const char* nameA) {
  const bool fits = std::abs(valueA) <= INT16_MAX;  // NaN does not
  if (!fits) throw ert_Error("%s:%s (%f) out of range", kConversion, nameA, valueA);
  dataA.append(static_cast<int16>(ebs_round(valueA)));
}

float maxAbs(const ebs_FloatArr& arrA) {
  float max = 0;
  for (const float value : arrA) max = std::max(max, std::abs(value));
  return max;
}

}  // namespace

void vpf_CompactRectFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  sizeFields(fieldsA);
  fieldsA("tbl size =     ", tblSizeE);
  fieldsA("data =         ", dataE);
  fieldsA("act adjust =   ", actAdjustE);
  if (fieldsA.writing()) return;
  bool isInside = true;
  const bool isWhole = forEachRect([&](const int16* numbersA) {
    isInside = isInside && contains({numbersA[0], numbersA[1], numbersA[2], numbersA[3]});
  });
  if (!isWhole) fieldsA.error("data size mismatch");
  if (!isInside) fieldsA.error("a rectangle lies outside the patch");
}

template <class Function>
bool vpf_CompactRectFeature::forEachRect(Function functionA) {
  if (dataE.size() == 0) return true;
  if (tblSizeE < 1) return false;
  int64 position = 1;
  // A count; 0 behind the end.
  const auto next = [&] { return position++ < dataE.size() ? dataE[position - 1] : 0; };
  for (int32 stages = next(); stages > 0; --stages) {
    for (int32 learners = next(); learners > 0; --learners) {
      for (int32 rects = next(); rects > 0; --rects, position += 5) {
        if (position + 5 > dataE.size()) return false;
        functionA(dataE.data() + position);
      }
      position += 1 + int64(tblSizeE);
    }
  }
  return position == dataE.size();
}

float vpf_CompactRectFeature::activity(const int32* iPatchA, int32 iWidthA, float invDevA) const {
  if (dataE.size() == 0) return 0;
  const int16* data = dataE.data();
  const int32 norm = std::min(ebs_round(invDevA * static_cast<float>(*data++)), int32(INT16_MAX));
  const int32 stages = *data++;
  int64 sum = 0, total = 0;
  for (int32 stage = 1; stage <= stages; ++stage) {
    for (int32 learners = *data++; learners > 0; --learners) {
      uint32 value = 0;
      for (int32 rects = *data++; rects > 0; --rects, data += 5) {
        value += uint32(data[4]) * vlf_rectSum(iPatchA + data[0] + data[1] * iWidthA, data[2], data[3], iWidthA);
      }
      const int64 argument = int64(norm) * int32(value) - int64(*data++) * int32(kNormUnit);
      sum += data[std::clamp<int64>(argument >> 24, 0, tblSizeE - 1)];
      data += tblSizeE;
    }
    if (sum < 0) return static_cast<float>(-1.0 / stage);
    total += sum;
  }
  return stages > 0 ? static_cast<float>(total / stages) * actAdjustE : 0;
}

float vpf_CompactRectFeature::activity(const uint8*, int32, float, float) const {
  throw ert_Error("%s:\nfunction is not available",
                  "float vpf_CompactRectFeature::activity( const uint8* patchA,\tint32 imageWidthA, float avgA, float "
                  "invDevA ) const");
}

void vpf_CompactRectFeature::move(vlf_Move moveA, const char* functionA) {
  if (dataE.size() == 0) throw ert_Error("void vpf_CompactRectFeature::%s():\nFeature is empty", functionA);
  forEachRect([&](int16* numbersA) {
    const vlf_PixelRect rect =
        vlf_PixelRect{numbersA[0], numbersA[1], numbersA[2], numbersA[3]}.moved(moveA, patchWidthE, patchHeightE);
    int32 i = 0;
    for (const int32 number : {rect.x, rect.y, rect.width, rect.height}) numbersA[i++] = static_cast<int16>(number);
  });
  if (vlf_isTurn(moveA)) std::swap(patchWidthE, patchHeightE);
}

bool vpf_CompactRectFeature::convertFrom(const ebs_Object& objectA) {
  const auto* const source = dynamic_cast<const vpf_RectFeature*>(&objectA);
  if (source) convert(*source);
  return source != nullptr;
}

void vpf_CompactRectFeature::convert(const vpf_RectFeature& featureA) {
  const int32 tblSize = featureA.tblSizeE;
  const ebs_FloatArr answers = featureA.answersAgainstZero();
  const float maxWeight = maxAbs(featureA.wgtArrE), maxAnswer = maxAbs(answers);
  const float weightScale = maxWeight <= kMaxWeight ? 1 : kMaxWeight / maxWeight;
  const float answerScale = maxAnswer > 0 ? kMaxAnswer / maxAnswer : 1;

  const ert_TmplArr<int32> stageEnds = featureA.stageEnds();
  ebs_ShortArr data;
  appendNumber(data, kNormUnit / weightScale, "weight");
  appendCount(data, stageEnds.size());
  int32 learner = 0, rect = 0, answer = 0;
  for (const int32 end : stageEnds) {
    appendCount(data, end - learner);
    for (; learner < end; ++learner) {
      appendCount(data, featureA.cntArrE[learner]);
      for (const int32 rectEnd = rect + featureA.cntArrE[learner]; rect < rectEnd; ++rect) {
        const vlf_PixelRect pixels = featureA.rect(rect);
        for (const int32 number : {pixels.x, pixels.y, pixels.width, pixels.height}) appendCount(data, number);
        appendNumber(data, weightScale * featureA.wgtArrE[rect] * kUnit, "weight");
      }
      appendNumber(data, featureA.thrArrE[learner] * kUnit - kUnit / 2, "threshold");
      for (int32 i = 0; i < tblSize; ++i) appendNumber(data, answerScale * answers[answer++], "activity");
    }
  }

  patchWidthE = featureA.patchWidth();
  patchHeightE = featureA.patchHeight();
  tblSizeE = tblSize;
  dataE = std::move(data);
  actAdjustE = 1 / answerScale;
}
