#pragma once

#include "cues/egc/Jets.h"
#include "cues/evc/CueCollection.h"
#include "foundation/ert/Scratch.h"

// Throws unless the values that were read are so many jets.
void egc_checkJets(ebs_Fields& fieldsA, const ebs_ClassId& cidA, int32 valuesA, int32 jetsA, int32 jetSizeA);

// Gabor jets of one set of wavelets, such as one for each landmark of a face or each pixel of an image, in one block. A
// jet that the array shows is a view, valid until it shows the next one. Positions are checked.
template <class Jet>
class egc_HomCueArr : public evc_CueCollection {
 public:
  using Values = decltype(Jet::valuesE);
  using Value = typename Values::value_type;

  void free() override;

  // Becomes so many jets of this set, whose values may be anything.
  using ebs_Object::init;
  void init(int32 sizeA, const egc_GaborParam& gaborParamA);
  int32 size() const override { return sizeE; }
  const egc_GaborParam& gaborParam() const { return gaborParamE; }

  const Jet& cue(int32 indexA) const override;
  // Stores a jet. Throws when it has another number of values.
  void cue(int32 indexA, const Jet& cueA);

  // The values of jet i are jet( i )[ 0 ] to jet( i )[ jetSize() - 1 ].
  int32 jetSize() const { return gaborParamE.size(); }
  const Value* jet(int32 indexA) const { return dataE.data() + int64(indexA) * jetSize(); }
  Value* jet(int32 indexA) { return dataE.data() + int64(indexA) * jetSize(); }

  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

 protected:
  // The stream form behind the version of the class.
  void jetFields(ebs_Fields& fieldsA);

  egc_GaborParam gaborParamE;
  int32 sizeE = 0;
  Values dataE;

 private:
  void checkIndex(int32 indexA) const;

  mutable ert_Scratch<Jet> windowE;
};

// Also takes the amplitudes of an egc_APhHomCueArr.
class egc_AbsHomCueArr : public egc_HomCueArr<egc_AbsCue> {
  ebs_CLASS(egc_AbsHomCueArr);

  void fields(ebs_Fields& fieldsA) override;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

class egc_APhHomCueArr : public egc_HomCueArr<egc_APhCue> {
  ebs_CLASS(egc_APhHomCueArr);

  void fields(ebs_Fields& fieldsA) override;
};
