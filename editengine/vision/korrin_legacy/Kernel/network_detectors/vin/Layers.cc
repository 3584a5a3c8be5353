#include "network_detectors/vin/Layers.h"

#include "network_detectors/vin/Int8Layers.h"

namespace {

// Writes what the function makes of each value of the area.
template <class Function>
void transform(const vin_ImageSize& areaA, const vin_Block<const float>& fA, const vin_Block<float>& rA,
               Function functionA) {
  for (int32 y = 0; y < areaA.h; ++y) std::transform(fA.row(y), fA.row(y) + areaA.w, rA.row(y), functionA);
}

template <class Function>
void transformBiased(const vin_BiasedLayer& layerA, const vin_Block<const float>& fA, const vin_Block<float>& rA,
                     Function functionA) {
  const auto [w, h] = std::pair(layerA.rAreaE.w, layerA.rAreaE.h);
  for (int32 y = 0; y < h; ++y) {
    std::transform(fA.row(y), fA.row(y) + w, layerA.biasE.data() + int64(y) * w, rA.row(y),
                   [=](float value, float bias) { return functionA(value + bias); });
  }
}

float tanhOf(float valueA) { return static_cast<float>(std::tanh(double(valueA))); }

void checkFinite(const vin_Net& layerA, const vin_Image& weightsA) {
  if (!weightsA.isFinite())
    throw ert_Error("%s: a weight that is not finite has no 8-bit form", layerA.classId().name());
}

template <class Int8Layer>
ebs_ObjectRef convertPoints(const vin_PointLayer<vin_Layer>& layerA) {
  ebs_ObjectRef ref(Int8Layer::staticClassId());
  ref.object<Int8Layer>().rAreaE = layerA.rAreaE;
  return ref;
}

template <class Int8Layer, class Shape>
ebs_ObjectRef convertShape(const vin_ShapeLayer<vin_Layer, Shape>& layerA) {
  ebs_ObjectRef ref(Int8Layer::staticClassId());
  ref.object<Int8Layer>().shapeE = layerA.shapeE;
  return ref;
}

template <class Int8Layer, class Shape>
ebs_ObjectRef convertWeights(const vin_WeightLayer<Shape>& layerA) {
  for (const vin_Image& weights : layerA.weightImageArrE) checkFinite(layerA, weights);
  ebs_ObjectRef ref = convertShape<Int8Layer>(layerA);
  auto& layer = ref.object<Int8Layer>();
  layer.rExpE = layerA.rExpE;
  layerA.weightImageArrE.toInt8(layer.weightImageArrE);
  layer.checkIntegrity();
  return ref;
}

}  // namespace

void vin_Layer::fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA, const vin_Image& fImgA,
                       vin_Image& rImgA) const {
  checkAreas(fOffA, rOffA, fImgA.imageSize(), rImgA.imageSize());
  run(vin_block(fImgA, fOffA), vin_block(rImgA, rOffA));
}

void vin_ClinActLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  transform(rAreaE, fA, rA, [](float value) { return std::clamp(value, -1.0f, 1.0f); });
}

void vin_RlinActLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  transform(rAreaE, fA, rA, [](float value) { return value < 0 ? 0 : value; });
}

void vin_TanhLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  transform(rAreaE, fA, rA, tanhOf);
}

void vin_BiasedLayer::parameters(ebs_Fields& fieldsA) {
  vin_PointLayer::parameters(fieldsA);
  fieldsA("bias =   ", biasE);
}

void vin_BiasedFermiLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  transformBiased(*this, fA, rA, ebs_fastFermi);
}

void vin_BiasedTanhLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  transformBiased(*this, fA, rA, tanhOf);
}

void vin_BundledNormLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  shapeE.forEachGroup(fA, rA, [this](const float* from, float* to) {
    const float length2 = ebs_dotProduct(from, from, shapeE.fBundleE) + shapeE.groundE;
    const float factor = static_cast<float>(1 / std::sqrt(double(length2)));
    std::transform(from, from + shapeE.fBundleE, to, [=](float value) { return value * factor; });
  });
}

template <class Shape>
void vin_WeightLayer<Shape>::checkIntegrity() const {
  this->shapeE.check();
  vin_checkWeights(this->shapeE, weightImageArrE);
}

template <class Shape>
void vin_WeightLayer<Shape>::parameters(ebs_Fields& fieldsA) {
  this->shapeE.fields(fieldsA);
  fieldsA("weight image arr = ", weightImageArrE);
  fieldsA("r exp =            ", rExpE);
  vin_checkExponent(fieldsA, rExpE);
}

template <class Shape>
void vin_WeightLayer<Shape>::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  if (weightImageArrE.size() == 0) return;
  ebs_FloatArr patch(weightImageArrE[0].size()), sums;
  this->shapeE.run(
      fA, rA, patch.data(), sums,
      [&](float* sumsA) {
        ets_rowsTimesVector([this](int32 k) { return weightImageArrE[k].data(); }, weightImageArrE.size(), patch.data(),
                            patch.size(), sumsA);
      },
      [](const float* sumsA, int32, int32 countA, float* resultsA) { std::copy_n(sumsA, countA, resultsA); });
}

template class vin_WeightLayer<vin_ConvShape>;
template class vin_WeightLayer<vin_ConvPoolShape>;
template class vin_WeightLayer<vin_FullShape>;

// Each row's sum is a float, their total is added in double.
void vin_FullLayer::run(const vin_Block<const float>& fA, const vin_Block<float>& rA) const {
  const vin_ImageSize& from = shapeE.fAreaE;
  const vin_ImageSize& to = shapeE.rAreaE;
  ebs_FloatArr sums(weightImageArrE.size());
  ebs_DoubleArr totals(weightImageArrE.size());
  totals.fill(0);
  for (int32 y = 0; y < from.h; ++y) {
    ets_rowsTimesVector([&](int32 k) { return weightImageArrE[k].data() + int64(y) * from.w; }, sums.size(), fA.row(y),
                        from.w, sums.data());
    std::transform(sums.begin(), sums.end(), totals.begin(), totals.begin(), std::plus<double>());
  }
  for (int32 y = 0; y < to.h; ++y) std::copy_n(totals.data() + int64(y) * to.w, to.w, rA.row(y));
}

void vin_FullLayer::parameters(ebs_Fields& fieldsA) {
  shapeE.fields(fieldsA);
  fieldsA("weight image arr = ", weightImageArrE);
  fieldsA("grad image arr =   ", gradImageArrE);
  fieldsA("r exp =            ", rExpE);
  vin_checkExponent(fieldsA, rExpE);
}

ebs_ObjectRef vin_ClinActLayer::convertToInt8() const { return convertPoints<vin_ClinActInt8Layer>(*this); }
ebs_ObjectRef vin_RlinActLayer::convertToInt8() const { return convertPoints<vin_RlinActInt8Layer>(*this); }
ebs_ObjectRef vin_TanhLayer::convertToInt8() const { return convertPoints<vin_TanhInt8Layer>(*this); }

ebs_ObjectRef vin_BiasedTanhLayer::convertToInt8() const {
  checkFinite(*this, biasE);
  ebs_ObjectRef ref = convertPoints<vin_BiasedTanhInt8Layer>(*this);
  ref.object<vin_BiasedTanhInt8Layer>().biasE.import(biasE);
  return ref;
}

ebs_ObjectRef vin_BundledMaxPoolLayer::convertToInt8() const {
  return convertShape<vin_BundledMaxPoolInt8Layer>(*this);
}
ebs_ObjectRef vin_BundledNormLayer::convertToInt8() const { return convertShape<vin_BundledNormInt8Layer>(*this); }
ebs_ObjectRef vin_BundledConvLayer::convertToInt8() const { return convertWeights<vin_BundledConvInt8Layer>(*this); }
ebs_ObjectRef vin_BundledConvPoolFwdLayer::convertToInt8() const {
  return convertWeights<vin_BundledConvPoolInt8Layer>(*this);
}
ebs_ObjectRef vin_FullLayer::convertToInt8() const { return convertWeights<vin_FullInt8Layer>(*this); }
