#include "cues/evc/Cue.h"

#include "cues/evc/Template.h"

void evc_Cue::score(float) {
  throw ert_Error("%s:\nFunction is not available for %s.\n", "void evc_Cue::score( float scoreA )", classId().name());
}

int32 evc_Cue::exportArr(uint32*, int32) const {
  throw ert_NotImplementedError(
      "int32 evc_Cue::exportArr( uint32* arrA, int32 arrSizeA ) const:\nFunction is not implemented in '%s'\n",
      classId().name());
}

int32 evc_Cue::importArr(const uint32*, int32) {
  throw ert_NotImplementedError(
      "int32 evc_Cue::importArr( const uint32* arrA, int32 arrSizeA ):\nFunction is not implemented in '%s'\n",
      classId().name());
}

float evc_Cue::similarity(const evc_Cue& cueA) const {
  throw ert_NotImplementedError(
      "float evc_Cue::sim( const evc_Cue& cueA ) const: cue '%s' cannot compute similarity to '%s'; function is not "
      "implemented",
      classId().name(), cueA.classId().name());
}

float evc_Cue::sim(const evc_Cue& cueA, const evc_Relator& relatorA) const { return relatorA.sim(*this, cueA); }

float evc_Cue::disp(const evc_Cue& cueA, ets_Float2DVec&) const {
  throw ert_NotImplementedError(
      "float evc_Cue::disp( const evc_Cue& cueA, ets_Float2DVec& vecA ) const: cue '%s' cannot compute disparity to "
      "'%s'; function is not implemented",
      classId().name(), cueA.classId().name());
}

void evc_Cue::vec(const evc_Cue& cueA, ets_FloatVec&) const {
  throw ert_NotImplementedError(
      "void evc_Cue::vec( const evc_Cue& cueA, ets_FloatVec& vecA ) const: cue '%s' cannot compute vector relation to "
      "'%s'; function is not implemented",
      classId().name(), cueA.classId().name());
}

evc_CuePtr& evc_CuePtr::create(const ebs_ClassId& classIdA) {
  if (!classIdA.isKindOf(evc_Cue::staticClassId())) {
    throw ert_Error("evc_CuePtr& evc_CuePtr::create( const ebs_ClassId& classIdA ): classIdA '%s' is not a cue",
                    classIdA.name());
  }
  adopt(&dynamic_cast<evc_Cue&>(*classIdA.create()));
  return *this;
}

float evc_Relator::sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const {
  return evc_sim(arr1A, arr1SizeA, arr2A, arr2SizeA);
}

int32 evc_Relator::repair(void* templatePtrA, int32 sizeInBytesA) const {
  constexpr int32 kDamaged = 10;
  const uint32* const words = static_cast<const uint32*>(templatePtrA);
  if (!words || sizeInBytesA < 4 || words[0] > uint32(sizeInBytesA)) return kDamaged;
  return evc_testChecksum(words) ? 0 : kDamaged;
}

int32 evc_Relator::repair(void* templatePtrA) const {
  return repair(templatePtrA, templatePtrA ? *static_cast<const int32*>(templatePtrA) : 0);
}

bool evc_Relator::isConsistent(const void* templatePtrA, ebs_String* reportPtrA) const {
  const uint32* const words = static_cast<const uint32*>(templatePtrA);
  const char* report = nullptr;
  if (!words) {
    report = "Template pointer is NULL\n";
  } else if (words[0] / 4 < 128 || words[0] / 4 > 32768) {
    report = "Suspect corruption: Template header contains incorrect size value.\n";
  } else if (!evc_testChecksum(words)) {
    report = "Suspect corruption: Checksum test failed\n";
  }
  if (report && reportPtrA) *reportPtrA = report;
  return !report;
}
