#pragma once

#include "cues/egc/JetArrays.h"
#include "foundation/ert/Scratch.h"

// Gabor jets in whole numbers: the templates of faces that consist of them. Here word 0 of an exported array counts
// words, not bytes, and there is no checksum: evc_testChecksum does not serve for them. The set of
// wavelets is a regular one; an irregular set is taken for one with the directions up to its next wave vector along x.

// Each value as two 16-bit numbers: the amplitude times 16384, of jets with unit length, and the phase. Also takes the
// jets of an egc_APhHomCueArr or egc_APhReducedCueArr. Exported:
//   word 0      the number of words
//        1, 2   the class id, 100
//        3, 4   the number of values in a jet, the number of jets
//        5 .. 10  levels, directions, and the four floats of the set
//        11     the number of 16-bit numbers
//        12 ..  these, two in a word, the first in the lower half
class egc_APhCompactCueArr : public evc_CueCollection {
  ebs_CLASS(egc_APhCompactCueArr);

  void fields(ebs_Fields& fieldsA) override;

  int32 size() const override { return cuesE; }
  // Throws: not available.
  const evc_Cue& cue(int32 indexA) const override;
  // Stores an egc_APhCue.
  void cue(int32 indexA, const evc_Cue& cueA);
  const egc_RegularSet& set() const { return setE; }
  // Amplitudes and phases by turns.
  const int16* jet(int32 indexA) const { return dataE.data() + int64(indexA) * blockSizeE * 2; }

  int32 exportArrSize() const override { return 12 + dataE.size() / 2; }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  // Also takes exported jets of the next class.
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  bool isValid() const;
  void resize(int32 cuesA, const egc_RegularSet& setA);
  void store(int32 indexA, const ebs_AbsPhase* valuesA);

  ebs_ShortArr dataE;
  int32 blockSizeE = 0;  // the number of values in a jet
  int32 cuesE = 0;
  egc_RegularSet setE;
};

// The same in fewer bits. Each value is a number of absBits + phsBits bits, with the amplitude in the lower ones; they
// stand one behind the other in 32-bit words, the lowest bit first. Also takes the jets of the other arrays. Exported:
//   word 0      the number of words
//        1, 2   the class id, 100
//        3      absBits, and phsBits in the upper half
//        4      levels, and directions in the upper half
//        5 .. 8 the four floats of the set
//        9, 10  the number of jets, the number of words that follow
class egc_APhReducedCueArr : public evc_CueCollection {
  ebs_CLASS(egc_APhReducedCueArr);

  void fields(ebs_Fields& fieldsA) override;

  int32 size() const override { return cuesE; }
  // Throws: not available.
  const evc_Cue& cue(int32 indexA) const override;
  const egc_RegularSet& set() const { return setE; }
  // Writes the numbers of an egc_APhCompactCueArr. Throws when the array is too small for them.
  void extractCues(int16* arrA, int32 arrSizeA) const;

  int32 exportArrSize() const override { return 11 + dataE.size(); }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  // For the next jets that are taken: 1 to 14, and 1 to 16.
  int16 absBitsE = 14;
  int16 phsBitsE = 16;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  bool isValid() const;
  void reduce(const egc_APhCompactCueArr& arrA);

  egc_RegularSet setE;
  int32 cuesE = 0;
  ebs_IntArr dataE;
};

// Compares such arrays jet by jet: by their amplitudes, or by their phases too, once the displacement of each jet is
// made good. Of collections of arrays the member that is most alike counts. Also takes the settings of an
// egc_DispCueArrThrRelator.
class egc_APhCompactCueArrRelator : public evc_Relator {
  ebs_CLASS(egc_APhCompactCueArrRelator);

  void fields(ebs_Fields& fieldsA) override;

  bool acceptsFirst(const evc_Cue& cueA) const override;
  bool acceptsSecond(const evc_Cue& cueA) const override { return acceptsFirst(cueA); }
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const override;

  float thresholdE = 0;  // similarities of jets below it count as 0
  bool useDispSimE = false;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  float compare(const egc_APhCompactCueArr& arr1A, const egc_APhCompactCueArr& arr2A) const;

  // The wave vectors of the last set, times 4096.
  mutable ert_Scratch<egc_RegularSet> setE;
  mutable ert_Scratch<ert_TmplArr<ets_Int2DVec>> kArrE;
};
