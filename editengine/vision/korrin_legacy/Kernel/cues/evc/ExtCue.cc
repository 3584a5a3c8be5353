/*
 * Lets templates in the caller's memory take part wherever cues are compared. Each way to a
 * template leads through arr, which checks the class and the pointer and reports errors under the
 * name of the calling method. The relator hands the words on to a function or another relator and
 * compares cues directly when it has neither.
 */
#include "cues/evc/ExtCue.h"

#include "cues/evc/Template.h"

void evc_ExtCue::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

const uint32* evc_ExtCue::arr(const evc_Cue& cueA, const char* signatureA) {
  const auto* const cue = dynamic_cast<const evc_ExtCue*>(&cueA);
  if (!cue) throw ert_Error("%s:\n cueA is '%s' but must be evc_ExtCue", signatureA, cueA.classId().name());
  // Without this check, the comparison would read through a null pointer. The length is not
  // checked here.
  if (!cue->arrPtrE) throw ert_Error("%s:\n cueA has no template", signatureA);
  return cue->arrPtrE;
}

float evc_ExtCue::similarity(const evc_Cue& cueA) const {
  constexpr char kSignature[] = "float evc_ExtCue::sim( const evc_Cue& cueA ) const";
  return evc_sim(arr(*this, kSignature), arr(cueA, kSignature));
}

void evc_ExtRelator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

float evc_ExtRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  if (!simFPtrE && !simRelatorPtrE) return cue1A.sim(cue2A);
  constexpr char kSignature[] = "float evc_ExtRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) const";
  const uint32* const arr1 = evc_ExtCue::arr(cue1A, kSignature);
  const uint32* const arr2 = evc_ExtCue::arr(cue2A, kSignature);
  // The function goes first when both are set; the other relator then has no part in sim.
  if (simFPtrE) return simFPtrE(contextPtrE, arr1, arr2);
  // Word 0 is the size in bytes, while the relator takes it in words: 512 becomes 128.
  return simRelatorPtrE->sim(arr1, arr1[0] / 4, arr2, arr2[0] / 4);
}

uint32 evc_ExtRelator::imageStamp(const evc_Cue& cueA) const {
  // Without another relator the stamp is 0 for a cue of any class, even when a function is set.
  if (!simRelatorPtrE) return 0;
  const uint32* const arr = evc_ExtCue::arr(cueA, "uint32 evc_ExtRelator::imageStamp( const evc_Cue& cueA ) const");
  return simRelatorPtrE->imageStamp(arr, arr[0] / 4);
}

bool evc_ExtRelator::isConsistent(const void* templatePtrA, ebs_String* reportPtrA) const {
  if (!simRelatorPtrE) {
    throw ert_Error("%s\n:deep consistency check not supported",
                    "bool evc_ExtRelator::isConsistent( const void* templatePtrA, ebs_String* reportPtrA ) const;\t");
  }
  return simRelatorPtrE->isConsistent(templatePtrA, reportPtrA);
}
