#include "mathematics/vop/SclOps.h"

namespace {

struct Pair {
  void fields(ebs_Fields& fieldsA) { fieldsA.value(key).text(" --> ").value(value); }
  ebs_VALUE_CLASS;

  float key = 0;
  float value = 0;
};

// Takes one of the two words, unless a "=" follows, which makes it a label, and stores whether it was the first.
bool checkWord(ebs_Fields& fieldsA, const char* trueA, const char* falseA, bool& flagA) {
  if (!fieldsA.reading() || !fieldsA.isText()) return false;
  const esm_InStream::Mark mark = fieldsA.in().mark();
  const bool isTrue = fieldsA.in().check(trueA);
  if ((isTrue || fieldsA.in().check(falseA)) && !fieldsA.in().peekCheck("=")) {
    flagA = isTrue;
    return true;
  }
  fieldsA.in().reset(mark);
  return false;
}

}  // namespace

vop_LinInterpSclOp::vop_LinInterpSclOp(const ebs_FloatArr& keysA, const ebs_FloatArr& valuesA)
    : keysE(keysA), valuesE(valuesA) {
  checkConsistency();
}

void vop_LinInterpSclOp::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  if (!fieldsA.isText()) {
    fieldsA.value(keysE).value(valuesE);
  } else {
    ert_TmplArr<Pair> pairs(keysE.size());
    for (int32 i = 0; i < pairs.size(); ++i) pairs[i] = {keysE[i], valuesE[i]};
    fieldsA.lines(pairs);
    keysE.size(pairs.size());
    valuesE.size(pairs.size());
    for (int32 i = 0; i < pairs.size(); ++i) {
      keysE[i] = pairs[i].key;
      valuesE[i] = pairs[i].value;
    }
  }
  if (fieldsA.reading()) checkConsistency();
}

void vop_LinInterpSclOp::checkConsistency() const {
  constexpr char kSignature[] = "void vop_LinInterpSclOp::checkConsistency() const";
  if (keysE.size() != valuesE.size()) {
    throw ert_Error("%s:\nsize mismatch (%i vs. %i)", kSignature, keysE.size(), valuesE.size());
  }
  if (!std::is_sorted(keysE.begin(), keysE.end())) {
    throw ert_Error("%s:\nkeys must be sorted in ascending manner", kSignature);
  }
}

float vop_LinInterpSclOp::map(float valA) const {
  if (keysE.size() == 0) return 0;
  // The last key that is not greater.
  const float* const next =
      std::partition_point(keysE.begin(), keysE.end(), [valA](float keyA) { return keyA <= valA; });
  const int32 i = std::max(int32(next - keysE.begin()) - 1, 0);
  if (i == keysE.size() - 1 || !(valA > keysE[i])) return valuesE[i];
  const float t = (valA - keysE[i]) / (keysE[i + 1] - keysE[i]);
  return t * valuesE[i + 1] + valuesE[i] * (1.0 - t);
}

void vop_LogitSclOp::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.optional("factor =  ", factorE);
  fieldsA.optional("offset =  ", offsetE);
  fieldsA.optional("min out = ", minOutE);
  fieldsA.optional("max out = ", maxOutE);
}

float vop_LogitSclOp::map(float valA) const {
  const float z = offsetE + valA * factorE;
  // The same as 1 / (1 + exp(-z)), but without overflow.
  const double e = std::exp(-std::fabs(double(z)));
  const double logistic = z > 0 ? 1 / (1 + e) : e / (1 + e);
  return minOutE + logistic * (maxOutE - minOutE);
}

void vop_LinSclMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("vec =  ", vecE);
    fieldsA("offs = ", offsE);
  });
}

float vop_LinSclMap::map(const ets_FloatVec& vecA) const {
  if (vecA.size() != vecE.size()) {
    throw ert_Error(
        "float vop_LinSclMap::map( const ets_FloatVec& vecA ) const:\n"
        "input vector size (%i) deviates from expected size (%i)\n",
        vecA.size(), vecE.size());
  }
  return ebs_dotProduct(vecE.data(), vecA.data(), vecA.size()) + offsE;
}

void vop_SclMapSclOpChnSclMap::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("scl map = ", sclMapE);
    fieldsA("scl op =  ", sclOpE);
  });
}

float vop_SclMapSclOpChnSclMap::map(const ets_FloatVec& vecA) const {
  const float value = sclMapE.object<ets_ScalarMap>().map(vecA);
  return sclOpE ? sclOpE.object<ets_ScalarOperator>().map(value) : value;
}

void vop_ThrFlagOp::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  const auto readShortForm = [&] {
    const bool found = checkWord(fieldsA, "above", "below", aboveE);
    if (found) fieldsA.value(thrE);
    return found;
  };
  if (readShortForm()) return;
  fieldsA.block([&] {
    readShortForm();
    fieldsA("thr =   ", thrE);
    fieldsA("above = ", aboveE);
  });
}

void vop_RangeFlagOp::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  const auto readShortForm = [&] {
    const bool found = checkWord(fieldsA, "inside", "outside", insideE);
    if (found) fieldsA.value(minE).text("-").value(maxE);
    return found;
  };
  if (readShortForm()) return;
  fieldsA.block([&] {
    readShortForm();
    fieldsA("min =    ", minE);
    fieldsA("max =    ", maxE);
    fieldsA("inside = ", insideE);
  });
}
