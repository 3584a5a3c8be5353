#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "mathematics/ets/Maps.h"

// Scales vectors to unit length; 0 stays 0.
class ets_Normalizer : public ets_VectorMap {
  ebs_CLASS(ets_Normalizer);

  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.version(100, staticClassId());
  }
  ets_FloatVec map(const ets_FloatVec& inVecA) const override { return inVecA.normalized(); }
};

// Maps applied one after another. Without any, the value stays as it is.
template <class Self, class Map, class Value>
class ets_MapChain : public Map {
 public:
  void fields(ebs_Fields& fieldsA) override {
    ebs_Object::fields(fieldsA);
    fieldsA.version(100, Self::staticClassId());
    fieldsA("map arr ref = ", mapArrRefE);
  }
  void init() const override {
    if (mapArrRefE) mapArrRefE->init();
  }
  void free() override { mapArrRefE.release(); }

  // Throws when an element of the collection is no such map.
  Value map(const Value& valueA) const override {
    Value value = valueA;
    if (!mapArrRefE) return value;
    const auto& maps = mapArrRefE.template object<ebs_ObjectCollection>();
    for (int32 i = 0; i < maps.size(); ++i) {
      value = ebs_cast<const Map>(maps.objectPtr(i), "ets_MapChain::map()").map(value);
    }
    return value;
  }

  // An ebs_ObjectCollection of the maps.
  ebs_ObjectRef mapArrRefE;

 protected:
  // Also takes a collection of maps.
  bool convertFrom(const ebs_Object& objectA) override {
    const bool isCollection = dynamic_cast<const ebs_ObjectCollection*>(&objectA);
    if (isCollection) mapArrRefE = objectA;
    return isCollection;
  }
};

class ets_VectorMapArr : public ets_MapChain<ets_VectorMapArr, ets_VectorMap, ets_FloatVec> {
  ebs_CLASS(ets_VectorMapArr);
};

class ets_VectorMap2DArr : public ets_MapChain<ets_VectorMap2DArr, ets_VectorMap2D, ets_Float2DVec> {
  ebs_CLASS(ets_VectorMap2DArr);
};
