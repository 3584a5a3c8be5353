#pragma once

#include "mathematics/ets/Points.h"
#include "mathematics/ets/Vectors.h"

class evc_Clusterer;
class evc_ClusterRelator;
class evc_Relator;

// A feature of a face or of a place in an image, which can be compared with another one: a Gabor jet, a vector of
// floats, a whole template. What a cue cannot do throws an ert_NotImplementedError. Cues of different classes may be
// assigned to each other: use `copy`.
class evc_Cue : public ebs_Object {
  ebs_ABSTRACT_CLASS(evc_Cue);

  evc_Cue() = default;
  evc_Cue(const evc_Cue&) = default;

  // Two cues of one class compare only when their data have the same format; -1 for any.
  virtual int32 formatId() const { return -1; }
  virtual float score() const { return -1; }
  virtual void score(float scoreA);

  // The cue as an array of 32-bit words, in which templates leave the kernel: how many there are; the cue into an array
  // of that size; and back. The last two return the number of words.
  virtual int32 exportArrSize() const { return 0; }
  virtual int32 exportArr(uint32* arrA, int32 arrSizeA) const;
  virtual int32 importArr(const uint32* arrA, int32 arrSizeA);

  // The similarity, greater for what is more alike: by itself, or as the relator sees it.
  float sim(const evc_Cue& cueA) const { return similarity(cueA); }
  virtual float sim(const evc_Cue& cueA, const evc_Relator& relatorA) const;
  // The similarity, and by how much cueA is displaced against this cue.
  virtual float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const;
  virtual void vec(const evc_Cue& cueA, ets_FloatVec& vecA) const;

  // A new evc_Trafo that makes images of cues like this; empty when there is none.
  virtual ebs_ObjectPtr createTrafo(int32) const { return {}; }

 protected:
  // What sim comes to.
  virtual float similarity(const evc_Cue& cueA) const;
};

// A counting pointer to a cue of any class.
class evc_CuePtr : public ert_TmplPtr<evc_Cue> {
 public:
  using ert_TmplPtr<evc_Cue>::ert_TmplPtr;

  // Holds a new cue; throws when the class is none.
  evc_CuePtr& create(const ebs_ClassId& classIdA);
};

// Compares two cues, or two templates (see Template.h). This one asks the first cue; others derive from it.
class evc_Relator : public ebs_Object {
  ebs_ABSTRACT_CLASS(evc_Relator);

  evc_Relator() = default;
  evc_Relator(const evc_Relator&) = default;

  virtual bool acceptsFirst(const evc_Cue&) const { return true; }
  virtual bool acceptsSecond(const evc_Cue&) const { return true; }
  // The format of the cues that the relator compares; -1 for any.
  virtual int32 cueFormatId() const { return -1; }
  virtual bool isNative() const { return false; }

  // What groups cues by this relator, and what compares such groups. They belong to the relator; null without any.
  virtual const evc_Clusterer* clusterer() const { return nullptr; }
  virtual const evc_ClusterRelator* clusterRelator() const { return nullptr; }

  virtual float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const { return cue1A.sim(cue2A); }
  virtual float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const;
  virtual float disp(const evc_Cue& cue1A, const evc_Cue& cue2A, ets_Float2DVec& vecA) const {
    return cue1A.disp(cue2A, vecA);
  }
  virtual void vec(const evc_Cue& cue1A, const evc_Cue& cue2A, ets_FloatVec& vecA) const { cue1A.vec(cue2A, vecA); }

  // Tells from which picture a cue or template was made; 0 when unknown.
  virtual uint32 imageStamp(const evc_Cue&) const { return 0; }
  virtual uint32 imageStamp(const uint32*, int32) const { return 0; }

  // Mends a damaged template, when the relator can. 0 means that it is sound. The second form believes the size that
  // the template states.
  virtual int32 repair(void* templatePtrA, int32 sizeInBytesA) const;
  int32 repair(void* templatePtrA) const;
  // Whether a template is sound, as far as it tells itself, which includes its size. The reason why it is not replaces
  // the report, when there is one.
  virtual bool isConsistent(const void* templatePtrA, ebs_String* reportPtrA) const;

  // Some relators only work with another object, which stays the caller's.
  virtual bool needsParent() const { return false; }
  virtual void setParent(const ebs_Object*) {}
};
