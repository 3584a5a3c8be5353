#pragma once

#include <span>

#include "foundation/ert/Types.h"

class ebs_ClassId;

// Cues leave the kernel as templates, arrays of 32-bit words, which others store and hand back:
//   word 0    the size in bytes
//        1    the class id of the cue
//        ...  what the class adds; one word makes the sum of all 0xFFFFFFFF
// So they are outside input: whoever reads one checks each number against the words that there are.

using evc_Words = std::span<const uint32>;

// The similarity of two templates, from 0 to 1, for compact cues and arrays of cues. Of an array the member that is
// most alike counts. Throws for others, and for damaged ones.
float evc_sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA);
// The same for templates that are known to be as long as they state.
float evc_sim(const uint32* arr1A, const uint32* arr2A);

// Whether the sum is right. Believes the size that the template states, up to 65535 words.
bool evc_testChecksum(const uint32* arrA);

// Sets the word that makes the sum right.
void evc_setChecksum(std::span<uint32> wordsA, int32 indexA);

// The words of a caller's array; none when it has no size.
inline evc_Words evc_words(const uint32* arrA, int32 sizeA) { return {arrA, arrA && sizeA > 0 ? size_t(sizeA) : 0}; }

// The template that the words begin with, as long as it states. Throws with the signature when the words hold less, or
// the template less than a header of so many words.
evc_Words evc_firstTemplate(evc_Words wordsA, uint32 headerSizeA, const char* signatureA);

// The class of an id in a template; ebs_NoClass when there is none.
const ebs_ClassId& evc_templateClass(uint32 classIdA);
