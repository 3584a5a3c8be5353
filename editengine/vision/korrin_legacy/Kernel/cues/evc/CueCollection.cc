#include "cues/evc/CueCollection.h"

#include "cues/evc/Template.h"
#include "foundation/ebs/Nesting.h"

namespace {

constexpr int32 kHeaderSize = 4;

}  // namespace

template <class Compare>
float evc_CueCollection::mean(const evc_Cue& cueA, Compare compareA) const {
  const auto* const other = dynamic_cast<const evc_CueCollection*>(&cueA);
  const int32 count = other ? std::min(size(), other->size()) : size();
  float sum = 0;
  for (int32 i = 0; i < count; ++i) sum += compareA(cue(i), other ? other->cue(i) : cueA);
  return count > 0 ? sum / count : 0;
}

float evc_CueCollection::similarity(const evc_Cue& cueA) const {
  return mean(cueA, [](const evc_Cue& memberA, const evc_Cue& otherA) { return memberA.sim(otherA); });
}

float evc_CueCollection::disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const {
  ets_Float2DVec sum;
  int32 count = 0;
  const float similarity = mean(cueA, [&](const evc_Cue& memberA, const evc_Cue& otherA) {
    ets_Float2DVec displacement;
    const float similarity = memberA.disp(otherA, displacement);
    sum += displacement;
    ++count;
    return similarity;
  });
  vecA = sum * (count > 0 ? 1.0 / count : 0.0);
  return similarity;
}

ets_Float2DVecArr& evc_CueCollection::dispArr(const evc_CueCollection& collA, ets_Float2DVecArr& vecArrA,
                                              ebs_FloatArr& simArrA) const {
  if (collA.size() < size()) {
    throw ert_RangeError(
        "ets_Float2DVecArr& evc_CueCollection::dispArr( const evc_CueCollection& collA, ets_Float2DVecArr& vecArrA, "
        "ebs_FloatArr& simArrA ) const: collA has %i cues in place of %i",
        collA.size(), size());
  }
  vecArrA.size(size());
  simArrA.size(size());
  for (int32 i = 0; i < size(); ++i) simArrA[i] = cue(i).disp(collA.cue(i), vecArrA[i]);
  return vecArrA;
}

ebs_ObjectPtr evc_CueCollection::createTrafo(int32 precisionA) const {
  return size() > 0 ? cue(0).createTrafo(precisionA) : ebs_ObjectPtr();
}

void evc_CueArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.value(arrE);
}

void evc_CueArr::freeWorkMemory() {
  for (int32 i = 0; i < size(); ++i) {
    if (evc_Cue* const cue = arrE.ptr(i)) cue->freeWorkMemory();
  }
}

int32 evc_CueArr::exportArrSize() const {
  int32 words = kHeaderSize;
  for (int32 i = 0; i < size(); ++i) words += cue(i).exportArrSize();
  return words;
}

int32 evc_CueArr::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportArrSize();
  if (words > arrSizeA) {
    throw ert_Error("int32 evc_CueArr::exportArr( uint32* arrA, int32 arrSizeA ) const:\nbuffer too small");
  }
  arrA[0] = 4 * words;
  arrA[1] = classId().id();
  arrA[2] = size();
  for (int32 i = 0, at = kHeaderSize; i < size(); ++i) at += cue(i).exportArr(arrA + at, words - at);
  evc_setChecksum({arrA, size_t(words)}, 3);
  return words;
}

int32 evc_CueArr::importArr(const uint32* arrA, int32 arrSizeA) {
  constexpr char kSignature[] = "int32 evc_CueArr::importArr( const uint32* arrA, int32 arrSizeA )";
  const ebs_Nesting nesting(ebs_Nesting::TEMPLATES);
  const evc_Words words = evc_words(arrA, arrSizeA);
  const size_t size = words.size() < kHeaderSize ? 0 : words[0] / 4;
  if (size < kHeaderSize || size > words.size()) throw ert_Error("%s:\nBuffer too small\n", kSignature);
  if (words[1] != classId().id()) {
    throw ert_Error("%s:\nObject id mismatch (detected id is of object %s)\n", kSignature,
                    evc_templateClass(words[1]).name());
  }
  arrE.clear();
  size_t at = kHeaderSize;
  for (uint32 i = 0; i < words[2]; ++i) {
    const ebs_ClassId& cid = evc_templateClass(size - at < 2 ? 0 : words[at + 1]);
    if (!cid.isKindOf(evc_Cue::staticClassId())) throw ert_Error("%s:\nData Corrupt\n", kSignature);
    evc_CuePtr cue;
    const int32 taken = cue.create(cid)->importArr(arrA + at, static_cast<int32>(size - at));
    if (taken < 2) throw ert_Error("%s:\nData Corrupt\n", kSignature);  // not even a size and a class
    at += taken;
    arrE.share(cue);
  }
  return static_cast<int32>(size);
}

const evc_Cue& evc_cueIn(const ebs_ObjectCollection& cueArrA, int32 indexA) {
  return ebs_cast<const evc_Cue>(cueArrA.objectPtr(indexA),
                                 "const evc_Cue& evc_cueIn( const ebs_ObjectCollection& cueArrA, int32 indexA )");
}

ebs_FloatArr& evc_CueCollectionRelator::simArr(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
                                               ebs_FloatArr& simArrA) const {
  return evc_ArrRelator().sim(cueA, cueArrA, simArrA);
}

ebs_FloatArr& evc_CueCollectionRelator::simArrIgnoreId() const {
  throw ert_NotImplementedError("ebs_FloatArr& evc_CueCollectionRelator::simArrIgnoreId(): not available in %s",
                                classId().name());
}

void evc_ArrRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

ebs_FloatArr& evc_ArrRelator::sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
                                  ebs_FloatArr& simArrA) const {
  simArrA.size(cueArrA.size());
  for (int32 i = 0; i < simArrA.size(); ++i) simArrA[i] = cueA.sim(evc_cueIn(cueArrA, i));
  return simArrA;
}
