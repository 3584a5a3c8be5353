#include "recognition/vfr/SowGrow.h"

#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "cues/evc/CueCollection.h"
#include "recognition/vfr/ClusterIds.h"

namespace {

struct Neighbour {
  int32 indexE = -1;
  float simE = -std::numeric_limits<float>::infinity();
};

// The cues that are grouped together, with the stamps of their pictures; 0 when unknown or of no interest.
struct Gallery {
  Gallery(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, bool withStampsA)
      : relatorE(relatorA), cuesE(cueArrA.size()), stampsE(cueArrA.size()) {
    for (int32 i = 0; i < cuesE.size(); ++i) {
      cuesE[i] = &evc_cueIn(cueArrA, i);
      if (withStampsA) stampsE[i] = relatorA.imageStamp(*cuesE[i]);
    }
  }

  float sim(int32 aA, int32 bA) const { return relatorE.sim(*cuesE[aA], *cuesE[bA]); }

  const evc_Relator& relatorE;
  ert_TmplArr<const evc_Cue*> cuesE;
  ert_TmplArr<uint32> stampsE;
};

// Some of these cues, and which of them are neighbours. Two of one picture are so only as copies.
class Block {
 public:
  Block(const vfr_SowGrow& settingsA, float thrA, const Gallery& galleryA, const ebs_IntArr& cuesA,
        const ebs_IntArr& idArrA);

  // The steps, in their order.
  void sow();
  void grow();
  void fuse();
  void dissolveSingles();

  // For each cue its cluster's id, or -1.
  const ebs_IntArr& ids() const { return idsE; }

 private:
  int32 size() const { return idsE.size(); }
  void connectPictures(const Gallery& galleryA, const ebs_IntArr& cuesA);
  void assign(int32 cueA);
  bool areNeighbours(int32 aA, int32 bA) const;
  bool allows(int32 cueA, int32 idA) const;
  Neighbour closestMember(int32 cueA) const;

  const vfr_SowGrow& settingsE;
  const float thrE;
  ebs_IntArr idsE;
  ert_TmplArr<ert_TmplArr<Neighbour>> neighboursE;  // of each cue, in ascending order
  ebs_IntArr nextInPictureE;                        // the cues of each picture form a ring
  ert_TmplArr<Neighbour> parentsE;                  // for cues without a cluster: the closest neighbour that has one
};

Block::Block(const vfr_SowGrow& settingsA, float thrA, const Gallery& galleryA, const ebs_IntArr& cuesA,
             const ebs_IntArr& idArrA)
    : settingsE(settingsA), thrE(thrA), neighboursE(cuesA.size()), parentsE(cuesA.size()) {
  idsE.select(idArrA, cuesA);
  connectPictures(galleryA, cuesA);
  ebs_IntArr all(size());
  all.setIndexSequence();
  const ebs_IntArr free = idsE.indexArrSmaller(0);
  for (int32 i = 0; i < size(); ++i) {
    const uint32 stamp = galleryA.stampsE[cuesA[i]];
    const ebs_IntArr& others = idsE[i] < 0 ? all : free;  // two with a cluster need no comparison
    for (auto other = std::upper_bound(others.begin(), others.end(), i); other != others.end(); ++other) {
      const int32 j = *other;
      const float sim = galleryA.sim(cuesA[i], cuesA[j]);
      const bool samePicture = stamp != 0 && stamp == galleryA.stampsE[cuesA[j]];
      if (!(sim > thrE) || (samePicture && !(sim > settingsE.maxSimThrE))) continue;
      neighboursE[i].append({j, sim});
      neighboursE[j].append({i, sim});
    }
  }
}

void Block::connectPictures(const Gallery& galleryA, const ebs_IntArr& cuesA) {
  nextInPictureE.size(size());
  nextInPictureE.setIndexSequence();
  std::unordered_map<uint32, int32> firstOf;
  for (int32 i = 0; i < size(); ++i) {
    const uint32 stamp = galleryA.stampsE[cuesA[i]];
    if (stamp != 0) std::swap(nextInPictureE[i], nextInPictureE[firstOf.try_emplace(stamp, i).first->second]);
  }
}

void Block::sow() {
  const auto weight = [&](const Neighbour& neighbourA) {
    return vfr_sowWeight(neighbourA.simE, thrE, settingsE.maxSimThrE);
  };
  ebs_FloatArr scores(size());
  for (int32 i = 0; i < size(); ++i) {
    for (const Neighbour& neighbour : neighboursE[i]) scores[i] += weight(neighbour);
    if (neighboursE[i].size() == 0) scores[i] = -1;
  }
  for (int32 id = 0;; ++id) {
    const int32 seed = scores.maxIndex();
    if (!(scores[seed] > 0.0001f)) return;
    idsE[seed] = id;
    // The seed's neighbours will be its cluster's, and no longer speak for others.
    for (const Neighbour& member : neighboursE[seed]) {
      if (!(scores[member.indexE] >= 0)) continue;
      for (const Neighbour& other : neighboursE[member.indexE]) scores[other.indexE] -= weight(other);
    }
    for (const Neighbour& member : neighboursE[seed]) scores[member.indexE] = -1;
    scores[seed] = -1;
  }
}

void Block::grow() {
  // The cues with a cluster stand in front.
  ebs_IntArr order(size());
  order.setIndexSequence();
  int32 assigned = 0;
  for (int32 i = 0; i < size(); ++i) {
    if (idsE[i] >= 0) {
      std::swap(order[assigned++], order[i]);
    } else {
      parentsE[i] = closestMember(i);
    }
  }
  for (; assigned < size(); ++assigned) {
    int32 next = -1;
    float maxSim = thrE;
    for (int32 i = assigned; i < size(); ++i) {
      const float sim = parentsE[order[i]].simE;
      if (sim > maxSim) {
        maxSim = sim;
        next = i;
      }
    }
    if (next < 0) return;
    std::swap(order[assigned], order[next]);
    assign(order[assigned]);
  }
}

// Gives the cue the cluster of its parent, and others the parents that they have from now on.
void Block::assign(int32 cueA) {
  const int32 id = idsE[cueA] = idsE[parentsE[cueA].indexE];
  for (const Neighbour& neighbour : neighboursE[cueA]) {
    const int32 i = neighbour.indexE;
    if (idsE[i] < 0 && neighbour.simE > parentsE[i].simE && allows(i, id)) parentsE[i] = {cueA, neighbour.simE};
  }
  for (int32 i = nextInPictureE[cueA]; i != cueA; i = nextInPictureE[i]) {
    const int32 parent = parentsE[i].indexE;
    if (idsE[i] < 0 && parent >= 0 && idsE[parent] == id && !areNeighbours(i, cueA)) parentsE[i] = closestMember(i);
  }
}

bool Block::areNeighbours(int32 aA, int32 bA) const {
  const ert_TmplArr<Neighbour>& neighbours = neighboursE[aA];
  return std::binary_search(neighbours.begin(), neighbours.end(), Neighbour{bA},
                            [](const Neighbour& a, const Neighbour& b) { return a.indexE < b.indexE; });
}

// Whether no other face of the cue's picture is in the cluster.
bool Block::allows(int32 cueA, int32 idA) const {
  for (int32 i = nextInPictureE[cueA]; i != cueA; i = nextInPictureE[i]) {
    if (idsE[i] == idA && !areNeighbours(cueA, i)) return false;
  }
  return true;
}

// The neighbour most alike among those whose cluster the cue may join.
Neighbour Block::closestMember(int32 cueA) const {
  Neighbour closest;
  for (const Neighbour& neighbour : neighboursE[cueA]) {
    const int32 id = idsE[neighbour.indexE];
    if (id >= 0 && neighbour.simE > closest.simE && allows(cueA, id)) closest = neighbour;
  }
  return closest;
}

void Block::fuse() {
  if (!(settingsE.fuseThrE < 1)) return;
  const ebs_IntArr oldIds = idsE;
  ebs_IntArr sizes(oldIds.max() + 1);
  for (const int32 id : oldIds) {
    if (id >= 0) ++sizes[id];
  }
  const ebs_IntArr order = ebs_sortIndex(sizes, ebs_DESCEND);
  for (int32 p = 0; p < order.size(); ++p) {
    ebs_IntArr links(sizes.size());
    for (int32 i = 0; i < size(); ++i) {
      if (oldIds[i] != order[p]) continue;
      for (const Neighbour& neighbour : neighboursE[i]) {
        if (const int32 id = oldIds[neighbour.indexE]; id >= 0) ++links[id];
      }
    }
    for (int32 q = p + 1; q < order.size(); ++q) {
      const int32 other = order[q];
      if (float(links[other]) > float(sizes[other]) * settingsE.fuseThrE) idsE.replace(other, order[p]);
    }
  }
}

void Block::dissolveSingles() {
  for (int32 id = idsE.max(); id >= 0; --id) {
    if (idsE.count(id) != 1) continue;
    const int32 cue = idsE.index(id), closest = closestMember(cue).indexE;
    idsE[cue] = closest < 0 ? -1 : idsE[closest];
  }
}

// Hands out the cues in blocks of about the size, the last first.
template <class Process>
void inBlocks(const ebs_IntArr& cuesA, int32 sizeA, Process processA) {
  if (cuesA.size() == 0) return;
  const int32 blocks = (cuesA.size() - 1) / sizeA + 1, size = cuesA.size() / blocks;
  for (int32 i = blocks - 1, end = cuesA.size(); i >= 0; end = i * size, --i) {
    processA(ebs_IntArr().subArr(cuesA, i * size, end - i * size));
  }
}

// Beside the cues that had a cluster at first, a block needs those that got one since and are in its pictures: else
// faces of one picture could join the same cluster from different blocks.
ebs_IntArr membersFor(const ebs_IntArr& blockA, const ebs_IntArr& firstMembersA, const ebs_IntArr& freeA,
                      const ebs_IntArr& idArrA, const ert_TmplArr<uint32>& stampsA) {
  std::unordered_set<uint32> pictures;
  for (const int32 cue : blockA) pictures.insert(stampsA[cue]);
  pictures.erase(0);
  ebs_IntArr result = firstMembersA;
  for (const int32 cue : freeA) {
    if (idArrA[cue] >= 0 && pictures.contains(stampsA[cue])) result.append(cue);
  }
  return result;
}

}  // namespace

float vfr_sowWeight(float simA, float simThrA, float maxSimThrA) {
  const double beyond = std::max(simA - simThrA, 0.0f);
  return float(beyond * (simA > maxSimThrA ? std::max(1.0 - simA, 0.01) : 1.0));
}

int32 vfr_SowGrow::createClusters(const char* classNameA, const ebs_ObjectCollection& cueArrA,
                                  const evc_Relator& relatorA, ebs_IntArr& idArrA, float thrA,
                                  int32 maxClusterSizeA) const {
  vfr_NewClusters clusters(classNameA, cueArrA, idArrA);
  const Gallery gallery(cueArrA, relatorA, separatesPicturesE);
  const ebs_IntArr& free = clusters.freeCues();
  const int32 cap = createClustersPairsCapE;
  inBlocks(free, cap < 1 ? free.size() : ebs_toInt32(std::sqrt(double(cap))), [&](const ebs_IntArr& cuesA) {
    Block block(*this, thrA >= 0 ? thrA : simThrE, gallery, cuesA, idArrA);
    block.sow();
    block.grow();
    block.fuse();
    block.dissolveSingles();
    clusters.add(cuesA, block.ids(), maxClusterSizeA);
  });
  return clusters.count();
}

int32 vfr_SowGrow::assignClusters(const char* classNameA, const ebs_ObjectCollection& cueArrA,
                                  const evc_Relator& relatorA, ebs_IntArr& idArrA, float thrA) const {
  const std::string signature = std::string("int32 ") + classNameA +
                                "::assignClusters( const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, "
                                "ebs_IntArr& idArrA, float thrA ) const";
  vfr_checkIds(signature.c_str(), cueArrA, idArrA);
  const ebs_IntArr free = idArrA.indexArrSmaller(0), members = idArrA.indexArrGreaterEqual(0);
  if (members.size() == 0) return 0;
  const Gallery gallery(cueArrA, relatorA, separatesPicturesE);
  const auto run = [&](const ebs_IntArr& cuesA) {
    Block block(*this, thrA >= 0 ? thrA : simThrE, gallery, cuesA, idArrA);
    block.grow();
    for (int32 i = 0; i < cuesA.size(); ++i) idArrA[cuesA[i]] = block.ids()[i];
  };
  // Each cue of a block is compared with the others and with all members.
  const double half = members.size() * 0.5, cap = assignClustersPairsCapE;
  const int32 size = cap < 1 ? free.size() : ebs_toInt32(std::sqrt(cap + half * half) - half);
  if (size >= free.size()) {
    ebs_IntArr all(cueArrA.size());
    all.setIndexSequence();
    run(all);
  } else if (size > 0) {
    inBlocks(free, size, [&](const ebs_IntArr& cuesA) {
      ebs_IntArr cues = membersFor(cuesA, members, free, idArrA, gallery.stampsE);
      cues.append(cuesA);
      run(cues);
    });
  }
  return free.size() - idArrA.countSmaller(0);
}
