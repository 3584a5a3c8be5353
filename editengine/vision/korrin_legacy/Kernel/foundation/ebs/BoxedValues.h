#pragma once

#include <type_traits>

#include "foundation/ebs/Fields.h"

// One number or flag as an object, so that it can live in an object container. Equality asks for the same class and
// value.
template <class Value>
class ebs_BoxedValue : public ebs_Object {
 public:
  ebs_BoxedValue() = default;
  explicit ebs_BoxedValue(Value valueA) : valueE(valueA) {}

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.value(valueE).text(std::is_same_v<Value, bool> ? "" : " ");
  }

  Value valueE{};

 protected:
  bool equals(const ebs_Object& objectA) const override {
    return ebs_Object::equals(objectA) && dynamic_cast<const ebs_BoxedValue&>(objectA).valueE == valueE;
  }
};

class ebs_FloatObj : public ebs_BoxedValue<float> {
  ebs_CLASS(ebs_FloatObj, ":");
  using ebs_BoxedValue::ebs_BoxedValue;
};

class ebs_DoubleObj : public ebs_BoxedValue<double> {
  ebs_CLASS(ebs_DoubleObj, ":");
  using ebs_BoxedValue::ebs_BoxedValue;
};

class ebs_IntObj : public ebs_BoxedValue<int32> {
  ebs_CLASS(ebs_IntObj, ":");
  using ebs_BoxedValue::ebs_BoxedValue;
};

// Also takes the values of an ebs_IntObj and, cut towards zero, of an ebs_FloatObj.
class ebs_Int64Obj : public ebs_BoxedValue<int64> {
  ebs_CLASS(ebs_Int64Obj, ":");
  using ebs_BoxedValue::ebs_BoxedValue;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

class ebs_BoolObj : public ebs_BoxedValue<bool> {
  ebs_CLASS(ebs_BoolObj, ":");
  using ebs_BoxedValue::ebs_BoxedValue;
};
