#pragma once

#include "network_detectors/vin/Layers.h"

// The layers of 8-bit networks: each computes what the float layer of the same kind does. Sums are formed in 32 bits
// and brought to the exponent of the result, halves upwards; what does not fit 8 bits becomes the nearest code.

// Checks the areas, so that the layers themselves need not.
class vin_Int8Layer : public vin_Int8Net {
 public:
  using vin_Int8Net::fwdMap;
  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA, const vin_Int8Image& fImgA, vin_Int8Image& rImgA,
              ebs_ObjectStack& stackA) const final;

 protected:
  using From = vin_Block<const int8>;
  using To = vin_Block<int8>;
  // Takes the exponent of the input and returns that of the result.
  virtual int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const = 0;
};

// The exponent stays.
class vin_ClinActInt8Layer : public vin_PointLayer<vin_Int8Layer> {
  ebs_CLASS(vin_ClinActInt8Layer);

 protected:
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;
};

// The exponent stays.
class vin_RlinActInt8Layer : public vin_PointLayer<vin_Int8Layer> {
  ebs_CLASS(vin_RlinActInt8Layer);

 protected:
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;
};

// The exponent becomes -7.
class vin_TanhInt8Layer : public vin_PointLayer<vin_Int8Layer> {
  ebs_CLASS(vin_TanhInt8Layer);

 protected:
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;
};

// The exponent becomes -7.
class vin_BiasedTanhInt8Layer : public vin_PointLayer<vin_Int8Layer> {
  ebs_CLASS(vin_BiasedTanhInt8Layer);
  void free() override { *this = vin_BiasedTanhInt8Layer(); }
  void checkIntegrity() const override { vin_checkBias(biasE, rAreaE); }

  vin_Int8Image biasE;

 protected:
  void parameters(ebs_Fields& fieldsA) override;
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;
};

// The exponent stays.
class vin_BundledMaxPoolInt8Layer : public vin_ShapeLayer<vin_Int8Layer, vin_MaxPoolShape> {
  ebs_CLASS(vin_BundledMaxPoolInt8Layer);

 protected:
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;
};

// The exponent becomes -7.
class vin_BundledNormInt8Layer : public vin_ShapeLayer<vin_Int8Layer, vin_NormShape> {
  ebs_CLASS(vin_BundledNormInt8Layer);

 protected:
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;
};

// The exponent becomes rExpE.
template <class Shape>
class vin_WeightInt8Layer : public vin_ShapeLayer<vin_Int8Layer, Shape> {
 public:
  void checkIntegrity() const override;

  int32 rExpE = -6;
  vin_Int8ImageArr weightImageArrE;

 protected:
  using typename vin_Int8Layer::From;
  using typename vin_Int8Layer::To;
  void parameters(ebs_Fields& fieldsA) override;
  int32 run(const From& fA, int32 fExpA, const To& rA, ebs_ObjectStack& stackA) const override;

 private:
  mutable ebs_ShortArr widenedE;  // the weights as they are multiplied; checkIntegrity makes them
};

class vin_BundledConvInt8Layer : public vin_WeightInt8Layer<vin_ConvShape> {
  ebs_CLASS(vin_BundledConvInt8Layer);
  void free() override { *this = vin_BundledConvInt8Layer(); }
};

class vin_BundledConvPoolInt8Layer : public vin_WeightInt8Layer<vin_ConvPoolShape> {
  ebs_CLASS(vin_BundledConvPoolInt8Layer);
  vin_BundledConvPoolInt8Layer() { shapeE.convStepE = {}; }
  vin_BundledConvPoolInt8Layer(const vin_BundledConvPoolInt8Layer&) = default;
  vin_BundledConvPoolInt8Layer& operator=(const vin_BundledConvPoolInt8Layer&) = default;
  void free() override { *this = vin_BundledConvPoolInt8Layer(); }
};

class vin_FullInt8Layer : public vin_WeightInt8Layer<vin_FullShape> {
  ebs_CLASS(vin_FullInt8Layer);
  void free() override { *this = vin_FullInt8Layer(); }
};
