/*
 * Turns the callers' cue infos into the compact records that the clusterers work on, and answers
 * questions about them. create() filters the cues, replaces their 64-bit ids by small numbers from
 * 0 up, with -1 for no shared attract or repel id, and puts cues with the same repel number side
 * by side. repelRange() and isRepelled() depend on that order, which checkConsistency() verifies.
 * srcIdFrqE keeps the original cluster ids, so that idE can be translated back through idMap().
 */
#include "recognition/vcr/CueInfo.h"

#include <map>
#include <vector>

#include "cues/evc/ExtCue.h"
#include "cues/evc/Template.h"
#include "foundation/ebs/BoxedValues.h"

namespace {

// The ids that several cues have, in ascending order, with the numbers that stand for them here. An id that one cue has
// alone binds nobody.
class SharedIds {
 public:
  // Counts first, then uses the same map for the numbers: of the ids 40, 40, 12, 12 and 5, 12
  // becomes 0, 40 becomes 1 and 5 is dropped. Cues that are not selected do not count.
  SharedIds(const evc_CueInfoArr& infosA, const std::vector<int32>& selectedA, int64 evc_CueInfo::*idA) : idE(idA) {
    for (const int32 i : selectedA) {
      if (infosA[i].*idE != 0) ++numbersE[infosA[i].*idE];
    }
    std::erase_if(numbersE, [](const auto& entry) { return entry.second < 2; });
    int32 next = 0;
    for (auto& [id, number] : numbersE) number = next++;
  }

  int32 number(const evc_CueInfo& infoA) const {
    const auto entry = numbersE.find(infoA.*idE);
    return entry == numbersE.end() ? -1 : entry->second;
  }

 private:
  int64 evc_CueInfo::*idE;
  std::map<int64, int32> numbersE;
};

bool isSelected(const evc_CueInfo& infoA, vcr_IdInclusionMode modeA) {
  return modeA == vcr_ALL || (infoA.inClusterIdE != 0) == (modeA == vcr_CLUSTERED);
}

}  // namespace

uint32 vcr_hashBytes(uint32 hashA, const ebs_String& bytesA) {
  for (const uint8 byte : bytesA.string()) hashA = vcr_hashCombine(hashA, byte);
  return hashA;
}

void vcr_CueInfo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("id = ", idE);
    fieldsA("density = ", densityE);
    fieldsA("pool to cluster sim = ", poolToClusterSimE);
    fieldsA("best sim = ", bestSimE);
    fieldsA("best idx = ", bestIdxE);
    fieldsA("repel id = ", repelIdE);
    fieldsA("attract id = ", attractIdE);
    fieldsA("source index = ", sourceIndexE);
    fieldsA("confidence = ", confidenceE);
  });
}

// Attraction adds 1, so a plain 0.3 becomes 1.3; a pair that repels gets 0 without asking the
// relator.
float vcr_CueInfo::sim(const vcr_CueInfo& aA, const vcr_CueInfo& bA, const evc_Relator& relatorA) {
  if (repels(aA, bA)) return 0;
  const bool attracts = aA.attractIdE != -1 && aA.attractIdE == bA.attractIdE;
  return relatorA.sim(*aA.cuePtrE, *bA.cuePtrE) + (attracts ? 1.f : 0.f);
}

// Attraction comes first: two cues that share both an attract and a repel number do not repel each
// other.
bool vcr_CueInfo::repels(const vcr_CueInfo& aA, const vcr_CueInfo& bA) {
  if (aA.attractIdE != -1 && aA.attractIdE == bA.attractIdE) return false;
  return aA.repelIdE != -1 && aA.repelIdE == bA.repelIdE;
}

void vcr_CueInfo::resetState() {
  densityE = poolToClusterSimE = bestSimE = 0;
  bestIdxE = -1;
}

uint32 vcr_CueInfo::tmplHash() const {
  uint32 hash = 5678;
  if (!cuePtrE) return hash;
  std::vector<uint32> exported;
  evc_Words words;
  if (const auto* const external = dynamic_cast<const evc_ExtCue*>(cuePtrE)) {
    if (!external->arrPtrE) {
      throw ert_Error("%s:\nevc_ExtCue::dataPtrE is NULL", "uint32 vcr_CueInfo::tmplHash() const");
    }
    // The first word gives the size in bytes: 64 there means 16 words, itself included.
    words = {external->arrPtrE, external->arrPtrE[0] / 4};
  } else if (const int32 size = cuePtrE->exportArrSize(); size > 0) {
    exported.resize(size);
    cuePtrE->exportArr(exported.data(), size);
    words = exported;
  }
  for (const uint32 word : words) hash = vcr_hashCombine(hash, word);
  return hash;
}

uint32 vcr_CueInfo::infoHash() const {
  uint32 hash = 1234;
  for (const int32 value : {idE, repelIdE, attractIdE, sourceIndexE}) hash = vcr_hashCombine(hash, value);
  return hash;
}

void vcr_CueInfoBase::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.text("{\n");
  fieldsA.optional("src id frq = ", srcIdFrqE);
  const int32 count = fieldsA.count("size = ", size());
  fieldsA.text("\n");
  // Reading appends, so the old records have to go first.
  if (fieldsA.reading()) size(0);
  for (int32 i = 0; i < count; ++i) fieldsA.value(fieldsA.reading() ? append() : (*this)[i]).text("\n");
  fieldsA.text("}\n");
}

void vcr_CueInfoBase::create(const evc_CueInfoArr& cueInfoArrA, vcr_IdInclusionMode modeA) {
  if (modeA < vcr_ALL || modeA > vcr_CLUSTERED) {
    throw ert_Error("%s:\ninvalid modeA",
                    "void vcr_CueInfoBase::create( const evc_CueInfoArr& cueInfoArrA, vcr_IdInclusionMode modeA )");
  }
  srcIdFrqE.clear();
  std::vector<int32> selected;
  for (int32 i = 0; i < cueInfoArrA.size(); ++i) {
    const int64 id = cueInfoArrA[i].inClusterIdE;
    // Cues that are not selected count too, so that firstFreeId() steers clear of their clusters.
    if (id != 0) ++srcIdFrqE.create<ebs_IntObj>(id).valueE;
    if (isSelected(cueInfoArrA[i], modeA)) selected.push_back(i);
  }
  srcIdFrqE.mergeBlocks();

  const SharedIds attractIds(cueInfoArrA, selected, &evc_CueInfo::inAttractIdE);
  const SharedIds repelIds(cueInfoArrA, selected, &evc_CueInfo::inRepelIdE);
  // As an unsigned number, the -1 of those without an id comes last.
  const auto group = [&](int32 iA) { return uint32(repelIds.number(cueInfoArrA[iA])); };
  // The repel numbers -1, 1, 0, 1 put the cues in the order 2, 1, 3, 0. Being stable, the sort
  // keeps the callers' order within a group.
  std::stable_sort(selected.begin(), selected.end(), [&](int32 aA, int32 bA) { return group(aA) < group(bA); });

  size(int32(selected.size()));
  for (int32 i = 0; i < size(); ++i) {
    const evc_CueInfo& source = cueInfoArrA[selected[i]];
    vcr_CueInfo& info = (*this)[i];
    info.resetState();
    info.cuePtrE = source.cuePtrE;
    // The position of the id among the keys, which is also its place in what idMap() returns.
    info.idE = srcIdFrqE.index(source.inClusterIdE);
    info.attractIdE = attractIds.number(source);
    info.repelIdE = repelIds.number(source);
    info.sourceIndexE = selected[i];
    info.confidenceE = source.outConfidenceE;
  }
  checkConsistency();
}

void vcr_CueInfoBase::checkConsistency() const {
  constexpr char kSignature[] = "void vcr_CueInfoBase::checkConsistency() const";
  if (!relatorPtrE) throw ert_Error("%s:\nrelator not defined\n", kSignature);
  for (int32 i = 0; i < size(); ++i) {
    if (!(*this)[i].cuePtrE) throw ert_Error("%s:\ncue pointer is NULL at index position %i", kSignature, i);
    // The numbers 0, 0, 1, -1 pass; -1, 0 do not, because -1 is the largest unsigned number. A -2
    // after 0 would still ascend, so it needs the second test.
    const int32 id = (*this)[i].repelIdE, previous = i > 0 ? (*this)[i - 1].repelIdE : id;
    if (uint32(id) < uint32(previous) || id < -1) {
      throw ert_Error("%s:\nincorrect repel id (%i) at position %i", kSignature, id, i);
    }
  }
}

int32 vcr_CueInfoBase::maxId() const {
  int32 max = -1;
  for (const vcr_CueInfo& info : *this) max = std::max(max, info.idE);
  return max;
}

int32 vcr_CueInfoBase::clusterCount() const {
  // Ids may have gaps: 0, 0 and 3 are two clusters, though the highest id is 3. Without ids
  // maxId() is -1 and the vector stays empty.
  std::vector<bool> isUsed(maxId() + 1);
  for (const vcr_CueInfo& info : *this) {
    if (info.idE >= 0) isUsed[info.idE] = true;
  }
  return int32(std::count(isUsed.begin(), isUsed.end(), true));
}

bool vcr_CueInfoBase::isRepelled(int32 clusterIdA, int32 recordA) const {
  int32 first, count;
  if (!repelRange(recordA, first, count)) return false;
  // Only the record's own group can repel it, so the search stays within that range. repels() is
  // still asked, as a shared attract number lifts the repulsion.
  return std::any_of(begin() + first, begin() + first + count, [&](const vcr_CueInfo& other) {
    return other.isMember() && other.idE == clusterIdA && &other != &(*this)[recordA] &&
           vcr_CueInfo::repels(other, (*this)[recordA]);
  });
}

// Walks both ways from the record: with the repel numbers 0, 0, 1, 1, 1, -1, record 3 gives first
// 2 and size 3. For a record without a number the two outputs are left as they were.
bool vcr_CueInfoBase::repelRange(int32 recordA, int32& firstA, int32& sizeA) const {
  const int32 id = (*this)[recordA].repelIdE;
  if (id == -1) return false;
  int32 end = recordA + 1;
  for (firstA = recordA; firstA > 0 && (*this)[firstA - 1].repelIdE == id;) --firstA;
  while (end < size() && (*this)[end].repelIdE == id) ++end;
  sizeA = end - firstA;
  return true;
}

int64 vcr_CueInfoBase::firstFreeId(int32 maxIdA) const {
  int64 first = 1;
  for (const int64 id : srcIdFrqE.keys()) {
    // The new ids reach from first to first + maxIdA. With the keys 1, 2, 9 and a maxIdA of 3,
    // first rises to 3, and 3 + 3 + 1 = 7 < 9 ends the search. This needs the keys in ascending
    // order.
    if (first + maxIdA + 1 < id) break;
    first = std::max(first, id + 1);
  }
  return first;
}

void vcr_CueInfoBase::idMap(ebs_Int64Arr& idMapA) const {
  idMapA.size(srcIdFrqE.size());
  std::copy(srcIdFrqE.keys().begin(), srcIdFrqE.keys().end(), idMapA.begin());
}

void vcr_CueInfoBase::testIdMap(const ebs_Int64Arr& idMapA) const {
  constexpr char kSignature[] = "void vcr_CueInfoBase::testIdMap( const ebs_Int64Arr& idMapA ) const";
  for (const vcr_CueInfo& info : *this) {
    const int32 id = info.idE;
    if (id < -1 || id >= idMapA.size()) throw ert_Error("%s:\nid %i is out of range\n", kSignature, id);
    // 0 stands for no cluster, so a record mapped to it would lose its own. An id of -1 is not
    // looked up.
    if (id >= 0 && idMapA[id] == 0) throw ert_Error("%s:\nid %i is mapped to zero\n", kSignature, id);
  }
}

uint32 vcr_CueInfoBase::hash() const {
  uint32 hash = 1234;
  for (const vcr_CueInfo& info : *this) hash = vcr_hashCombine(hash, info.hash());
  return hash;
}
