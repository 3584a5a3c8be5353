#include "mathematics/ets/BandedMats.h"

namespace {

// What a stream gave must fit together: a window for each row, inside the matrix's width.
template <class SizeOf>
void checkWindows(esm_InStream& inA, int32 widthA, int32 heightA, int32 countA, const ert_TmplArr<int32>& offsArrA,
                  SizeOf sizeOfA) {
  if (widthA < 0 || heightA != countA || heightA != offsArrA.size()) {
    inA.error("a matrix of %i x %i has %i rows and %i offsets", widthA, heightA, countA, offsArrA.size());
  }
  for (int32 i = 0; i < heightA; ++i) {
    if (offsArrA[i] < 0 || int64(offsArrA[i]) + sizeOfA(i) > widthA) {
      inA.error("row %i begins at %i with %i elements in a matrix of width %i", i, offsArrA[i], sizeOfA(i), widthA);
    }
  }
}

}  // namespace

void ets_CompactMat::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("width =    ", widthE);
  fieldsA("height =   ", heightE);
  fieldsA("vec arr =  ", vecArrE);
  fieldsA("offs arr = ", offsArrE);
  if (fieldsA.reading()) {
    checkWindows(fieldsA.in(), widthE, heightE, vecArrE.size(), offsArrE, [this](int32 i) { return vec(i).size(); });
  }
}

ets_FloatVec ets_CompactMat::map(const ets_FloatVec& inVecA) const {
  if (inVecA.size() != widthE) {
    throw ert_Error(
        "const ets_VectorMap& ets_CompactMat::map( const ets_FloatVec& inVecA, ets_FloatVec& outVecA ) const:\ninVecA "
        "has wrong size %i - it should be %i",
        inVecA.size(), widthE);
  }
  ets_FloatVec outVec(heightE);
  for (int32 i = 0; i < heightE; ++i) outVec[i] = vec(i) * (inVecA.data() + offsArrE[i]);
  return outVec;
}

void ets_SparseMat::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("width =    ", widthE);
  fieldsA("height =   ", heightE);
  fieldsA.text("vec arr =  ").array(vecArrE, " (\n", ", \n");
  fieldsA.text("\n").text("offs arr = ").array(offsArrE);
  fieldsA.text("\n");
  if (fieldsA.reading()) {
    checkWindows(fieldsA.in(), widthE, heightE, vecArrE.size(), offsArrE,
                 [this](int32 i) { return vecArrE[i].size(); });
  }
}

ets_FloatVec ets_SparseMat::map(const ets_FloatVec& inVecA) const {
  if (inVecA.size() != widthE) {
    throw ert_Error(
        "const ets_VectorMap& ets_SparseMat::map( const ets_FloatVec& inVecA, ets_FloatVec& outVecA ) const:\ninVecA "
        "has wrong size");
  }
  ets_FloatVec outVec(heightE);
  for (int32 i = 0; i < heightE; ++i) {
    outVec[i] = ebs_dotProduct(vecArrE[i].data(), inVecA.data() + offsArrE[i], vecArrE[i].size());
  }
  return outVec;
}

void ets_SparseMat::size(int32 widthA, int32 heightA) {
  widthE = widthA;
  heightE = heightA;
  vecArrE.clear();
  vecArrE.size(heightA);
  offsArrE.clear();
  offsArrE.size(heightA);
}

void ets_SparseMat::row(int32 indexA, const ets_FloatVec& vecA) {
  constexpr char kSignature[] = "ets_FloatVec ets_SparseMat::row( int32 indexA, const ets_FloatVec& vecA )";
  if (indexA < 0 || indexA >= heightE) throw ert_Error("%s:\nindexA is out of range", kSignature);
  if (vecA.size() != widthE) throw ert_Error("%s:\nvecA has wrong size", kSignature);
  // Relative to the elements' root mean square.
  const double length = std::sqrt(double(vecA.norm2()));
  const double scale = length > 0 ? std::sqrt(double(widthE)) / length : 0;
  const auto counts = [scale](float elementA) { return std::fabs(scale * elementA) >= 1e-5; };
  const float* const first = std::find_if(vecA.begin(), vecA.end(), counts);
  const float* last = vecA.end();
  while (last > first && !counts(last[-1])) --last;
  offsArrE[indexA] = last > first ? static_cast<int32>(first - vecA.begin()) : 0;
  vecArrE[indexA] = vecA.subVec(static_cast<int32>(last - first), offsArrE[indexA]);
}

ets_FloatVec ets_SparseMat::row(int32 indexA) const {
  ets_FloatVec vec(widthE);
  std::copy(vecArrE[indexA].begin(), vecArrE[indexA].end(), vec.begin() + offsArrE[indexA]);
  return vec;
}

bool ets_SparseMat::convertFrom(const ebs_Object& objectA) {
  if (const auto* const dense = dynamic_cast<const ets_FloatMat*>(&objectA)) {
    size(dense->cols(), dense->height());
    for (int32 i = 0; i < heightE; ++i) row(i, (*dense)[i]);
    return true;
  }
  const auto* const compact = dynamic_cast<const ets_CompactMat*>(&objectA);
  if (!compact) return false;
  size(compact->widthE, compact->heightE);
  offsArrE = compact->offsArrE;
  for (int32 i = 0; i < heightE; ++i) vecArrE[i] = compact->vec(i).expanded();
  return true;
}
