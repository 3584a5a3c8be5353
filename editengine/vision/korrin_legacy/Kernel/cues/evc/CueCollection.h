#pragma once

#include "cues/evc/Cue.h"
#include "foundation/ebs/ObjectCollection.h"

// Several cues, such as one for each landmark of a face. Two collections are as alike as their members are on average,
// each with the one at the same position; with a single cue, each member is compared. Positions are not checked.
class evc_CueCollection : public evc_Cue {
  ebs_ABSTRACT_CLASS(evc_CueCollection);

  evc_CueCollection() = default;
  evc_CueCollection(const evc_CueCollection&) = default;

  virtual int32 size() const = 0;
  // Some collections make the cue when they are asked: it is valid until they are asked for the next.
  virtual const evc_Cue& cue(int32 indexA) const = 0;

  // The mean displacement.
  float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const override;
  // Displacement and similarity of each member. Throws when the other collection has fewer.
  ets_Float2DVecArr& dispArr(const evc_CueCollection& collA, ets_Float2DVecArr& vecArrA, ebs_FloatArr& simArrA) const;
  // The first member's.
  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

 protected:
  float similarity(const evc_Cue& cueA) const override;

 private:
  template <class Compare>
  float mean(const evc_Cue& cueA, Compare compareA) const;
};

// Cues of any class. As a template (see Template.h):
//   word 2    the number of cues
//        3    the checksum
//        4 .. the templates of the cues, one behind the other
class evc_CueArr : public evc_CueCollection {
  ebs_CLASS(evc_CueArr);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override { arrE.objects().init(); }
  void free() override { arrE.clear(); }
  void freeWorkMemory() override;

  int32 size() const override { return arrE.size(); }
  // Throws when the element is empty.
  const evc_Cue& cue(int32 indexA) const override { return arrE[indexA]; }
  // A clone of the cue, as the last one.
  void append(const evc_Cue& cueA) { arrE.append(cueA); }
  // The cue itself, as the last one.
  void share(const ert_TmplPtr<evc_Cue>& cuePtrA) { arrE.share(cuePtrA); }
  // For functions that take objects of any class.
  const ebs_ObjectArr& objects() const { return arrE.objects(); }

  int32 exportArrSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

 private:
  ebs_ObjectArrOf<evc_Cue> arrE;
};

// The object at a position as a cue; throws when it is none.
const evc_Cue& evc_cueIn(const ebs_ObjectCollection& cueArrA, int32 indexA);

// Compares one cue with each member of a collection.
class evc_CueCollectionRelator : public evc_Relator {
  ebs_CLASS(evc_CueCollectionRelator);

  virtual ebs_FloatArr& simArr(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA) const;
  virtual ebs_FloatArr& simArrIgnoreId() const;
};

class evc_ArrRelator : public ebs_Object {
  ebs_CLASS(evc_ArrRelator);

  void fields(ebs_Fields& fieldsA) override;
  virtual ebs_FloatArr& sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA) const;
};
