#include "cues/evc/Template.h"

#include <algorithm>
#include <numeric>

#include "cues/evc/CompactCue.h"
#include "cues/evc/CueCollection.h"
#include "foundation/ebs/Nesting.h"
#include "foundation/ebs/Registry.h"

namespace {

constexpr char kSim[] = "float evc_sim( const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA )";

uint32 sum(evc_Words wordsA) { return std::accumulate(wordsA.begin(), wordsA.end(), uint32(0)); }

// The greatest result of the function for the members of an exported evc_CueArr.
template <class Similarity>
float best(evc_Words arrA, Similarity similarityA) {
  const ebs_Nesting nesting(ebs_Nesting::TEMPLATES);
  if (arrA.size() < 4) throw ert_Error("%s:\nCorrupt data", kSim);
  float best = 0;
  evc_Words rest = arrA.subspan(4);
  for (uint32 i = 0; i < arrA[2]; ++i) {
    const evc_Words member = evc_firstTemplate(rest, 2, kSim);
    best = std::max<float>(best, similarityA(member));
    rest = rest.subspan(member.size());
  }
  return best;
}

float similarity(evc_Words aA, evc_Words bA) {
  if (aA.size() < 2 || bA.size() < 2) throw ert_Error("%s:\nCorrupt data", kSim);
  const uint32 compactCue = evc_CompactCue::staticClassId().id(), cueArr = evc_CueArr::staticClassId().id();
  if (aA[1] == cueArr) return best(aA, [&](evc_Words memberA) { return similarity(memberA, bA); });
  if (aA[1] == compactCue && bA[1] == cueArr) {
    return best(bA, [&](evc_Words memberA) { return similarity(aA, memberA); });
  }
  if (aA[1] != compactCue || bA[1] != compactCue) {
    throw ert_Error(
        "%s:\nCannot compare cues (unsupported format)\nPlease check if you loaded the correct relator module for this "
        "cue type\n",
        kSim);
  }
  return evc_CompactCue::sim(aA, bA, evc_SM_STD_FERMI_SIM);
}

}  // namespace

float evc_sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) {
  return similarity(evc_words(arr1A, arr1SizeA), evc_words(arr2A, arr2SizeA));
}

float evc_sim(const uint32* arr1A, const uint32* arr2A) {
  return evc_sim(arr1A, arr1A ? arr1A[0] / 4 : 0, arr2A, arr2A ? arr2A[0] / 4 : 0);
}

bool evc_testChecksum(const uint32* arrA) {
  const uint32 size = arrA ? arrA[0] / 4 : 0;
  return size > 0 && size < 65536 && sum({arrA, size}) == 0xFFFFFFFF;
}

void evc_setChecksum(std::span<uint32> wordsA, int32 indexA) {
  wordsA[indexA] = 0;
  wordsA[indexA] = 0xFFFFFFFF - sum(wordsA);
}

evc_Words evc_firstTemplate(evc_Words wordsA, uint32 headerSizeA, const char* signatureA) {
  const uint32 size = wordsA.empty() ? 0 : wordsA[0] / 4;
  if (size < headerSizeA || size > wordsA.size()) throw ert_Error("%s:\nCorrupt data", signatureA);
  return wordsA.first(size);
}

const ebs_ClassId& evc_templateClass(uint32 classIdA) {
  static constexpr ebs_ClassId noClass(0, "ebs_NoClass", nullptr);
  return ebs_validClassId(classIdA) ? ebs_classEntry(classIdA) : noClass;
}
