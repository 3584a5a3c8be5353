#pragma once

#include "cues/evc/Clusterer.h"
#include "cues/evc/Template.h"
#include "foundation/ebs/ObjectCollection.h"
#include "mathematics/ets/Maps.h"

// Templates that somebody outside the kernel makes and compares, in the place of the kernel's own. There are two forms,
// of 32-bit words (see evc/Template.h); the one without the class has the shorter header:
//   word 0  the size in bytes           0  the size in bytes
//        1  the class id of vcv_SdkCue  1  the template id, any number but that class id
//        2  the template id             2  the checksum
//        3  the size of the body        3  the body
//        4  the checksum
//        5  the body
// Templates with different ids don't compare.

// Holds such a template, or refers to one that stays the caller's. Also takes an evc_ExtCue's template, and any other
// cue as the template that it is exported as.
class vcv_SdkCue : public evc_Cue {
  ebs_CLASS(vcv_SdkCue);

  vcv_SdkCue() = default;
  explicit vcv_SdkCue(const ebs_Object& objectA) { *this = objectA; }
  vcv_SdkCue(const vcv_SdkCue& cueA) : evc_Cue(cueA) { *this = cueA; }
  // A copy holds its template. Throws when the other only refers to one, and its sum is wrong.
  vcv_SdkCue& operator=(const vcv_SdkCue& cueA);

  void fields(ebs_Fields& fieldsA) override;

  // Takes the template at this address, which is as long as it states. A copy's sum must be right.
  void create(const void* dataPtrA, bool copyA);
  // The template, at most as long as it states.
  evc_Words words() const;

  // The template id; -1 without a template.
  int32 formatId() const override;
  int32 exportArrSize() const override { return int32(words().size()); }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  // A template made of its body. With a compact header the body's size must be a multiple of 4.
  static vcv_SdkCue fromBody(int32 idA, const ebs_ByteArr& bodyA, bool compactHeaderA, const char* signatureA);

 protected:
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  ebs_IntArr dataE;
  const uint32* borrowedPtrE = nullptr;  // in place of the data
};

// Lets another relator compare these templates. Also takes that relator itself.
class vcv_SdkCueRelator : public evc_Relator {
  ebs_CLASS(vcv_SdkCueRelator);

  vcv_SdkCueRelator() = default;
  explicit vcv_SdkCueRelator(const ebs_Object& objectA) { *this = objectA; }

  void fields(ebs_Fields& fieldsA) override;

  bool acceptsFirst(const evc_Cue& cueA) const override { return cueA.isKindOf(vcv_SdkCue::staticClassId()); }
  bool acceptsSecond(const evc_Cue& cueA) const override { return acceptsFirst(cueA); }
  bool isNative() const override { return relatorE->isNative(); }
  const evc_Clusterer* clusterer() const override { return relatorE->clusterer(); }
  const evc_ClusterRelator* clusterRelator() const override { return relatorE->clusterRelator(); }
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const override;
  uint32 imageStamp(const evc_Cue& cueA) const override;
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override { return relatorE->imageStamp(arrA, arrSizeA); }
  int32 repair(void* templatePtrA, int32 sizeInBytesA) const override {
    return relatorE->repair(templatePtrA, sizeInBytesA);
  }
  bool isConsistent(const void* templatePtrA, ebs_String* reportPtrA) const override {
    return relatorE->isConsistent(templatePtrA, reportPtrA);
  }
  bool needsParent() const override { return relatorE && relatorE->needsParent(); }
  void setParent(const ebs_Object* objectPtrA) override;

  ebs_RefTo<evc_Relator> relatorE;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Asks a function of the caller. Streams don't hold it: a relator takes it from another one, its parent, and throws
// until then.
class vcv_RelatorPluginRelator : public evc_Relator {
  ebs_CLASS(vcv_RelatorPluginRelator);

  struct Plugin {
    void* contextPtrE = nullptr;  // for the functions; null: not connected
    float (*simFPtrE)(void* contextA, uint32 templateIdA, const void* body1A, int32 size1A, const void* body2A,
                      int32 size2A) = nullptr;
    bool (*isNativeFPtrE)(void* contextA) = nullptr;
  };

  void fields(ebs_Fields& fieldsA) override;

  bool acceptsFirst(const evc_Cue& cueA) const override { return cueA.isKindOf(vcv_SdkCue::staticClassId()); }
  bool acceptsSecond(const evc_Cue& cueA) const override { return acceptsFirst(cueA); }
  bool isNative() const override;
  const evc_Clusterer* clusterer() const override { return clustererE.ptr(); }
  const evc_ClusterRelator* clusterRelator() const override { return clusterRelatorE.ptr(); }
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const override;
  bool needsParent() const override { return !pluginE.contextPtrE; }
  void setParent(const ebs_Object* objectPtrA) override;

  ebs_RefTo<evc_Clusterer> clustererE;
  ebs_RefTo<evc_ClusterRelator> clusterRelatorE;
  ebs_RefTo<ets_ScalarOperator> simMapE;  // what becomes of the answer
  bool compactHeaderE = false;
  uint32 idMaskE = 0xFFFFFFFF;  // the bits of template ids that must agree
  Plugin pluginE;
};

// A cue with a score. Relators compare the cue inside.
class vcv_ScoredCue : public evc_Cue {
  ebs_CLASS(vcv_ScoredCue);

  void fields(ebs_Fields& fieldsA) override;

  float score() const override { return scoreE; }
  void score(float scoreA) override { scoreE = scoreA; }
  using evc_Cue::sim;
  float sim(const evc_Cue& cueA, const evc_Relator& relatorA) const override;

  ebs_RefTo<evc_Cue> cueE;
  float scoreE = 0;
};
