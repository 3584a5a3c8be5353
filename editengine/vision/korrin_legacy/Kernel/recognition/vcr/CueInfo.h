#pragma once

#include "cues/evc/Clusterer.h"
#include "foundation/ebs/ObjectSets.h"

// The hash of what has the hash hashA and is followed by valueA, or by bytes.
constexpr uint32 vcr_hashCombine(uint32 hashA, uint32 valueA) { return 1664525 * hashA + valueA + 1013904223; }
uint32 vcr_hashBytes(uint32 hashA, const ebs_String& bytesA);

// What clustering knows about one cue: a record. Ids count from 0; -1 stands for none.
class vcr_CueInfo : public ebs_Object {
  ebs_CLASS(vcr_CueInfo);

  void fields(ebs_Fields& fieldsA) override;

  // The similarity for clustering: above 1 for cues that attract each other, else 0 for those that repel each other.
  static float sim(const vcr_CueInfo& aA, const vcr_CueInfo& bA, const evc_Relator& relatorA);
  // Whether the two must not share a cluster.
  static bool repels(const vcr_CueInfo& aA, const vcr_CueInfo& bA);

  // Whether the record belongs to its cluster for good. Until then it is attached to the cluster that is most like it.
  bool isMember() const { return poolToClusterSimE < -0.5f; }
  void resetState();

  // Of the cue's template, of the ids, and of both. Cues that have no template count as equal.
  uint32 tmplHash() const;
  uint32 infoHash() const;
  uint32 hash() const { return vcr_hashCombine(infoHash(), tmplHash()); }

  int32 idE = -1;               // the cluster
  float densityE = 0;           // how many others are how similar
  float poolToClusterSimE = 0;  // to the cluster that it is attached to; -1 for members
  float bestSimE = 0;           // to the record that is most similar
  int32 bestIdxE = -1;
  int32 repelIdE = -1;
  int32 attractIdE = -1;
  int32 sourceIndexE = -1;  // in the caller's array
  float confidenceE = 0;
  const evc_Cue* cuePtrE = nullptr;  // the caller's; streams do not hold it

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// The cues of a caller's array that become records: all, or those with a cluster or without.
enum vcr_IdInclusionMode : int32 { vcr_ALL = 0, vcr_UNCLUSTERED = 1, vcr_CLUSTERED = 2 };

// The records of one run. Those with the same repel id stand together, in ascending order of the ids; those without
// one come last. Cues and relator stay the caller's.
class vcr_CueInfoBase : public ebs_Object, public ert_TmplArr<vcr_CueInfo> {
  ebs_CLASS(vcr_CueInfoBase);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }

  // Needs the relator.
  void create(const evc_CueInfoArr& cueInfoArrA, vcr_IdInclusionMode modeA);
  // Throws when the relator or a cue is missing, or when the records are not in order.
  void checkConsistency() const;

  // -1 without any.
  int32 maxId() const;
  int32 clusterCount() const;

  // Whether a member of the cluster repels the record.
  bool isRepelled(int32 clusterIdA, int32 recordA) const;
  // Where the records with the same repel id stand. False for a record without one.
  bool repelRange(int32 recordA, int32& firstA, int32& sizeA) const;
  bool hasRepelIds() const { return size() > 0 && (*this)[0].repelIdE != -1; }

  // The first of maxIdA + 1 ids in a row that no cluster of the caller has.
  int64 firstFreeId(int32 maxIdA) const;
  // The caller's ids of the clusters, by ours; and whether these serve for all records: throws when not.
  void idMap(ebs_Int64Arr& idMapA) const;
  void testIdMap(const ebs_Int64Arr& idMapA) const;

  uint32 hash() const;

  ebs_ObjectISet srcIdFrqE;  // how many of the caller's cues belong to each of its clusters, also cues left out here
  const evc_Relator* relatorPtrE = nullptr;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};
