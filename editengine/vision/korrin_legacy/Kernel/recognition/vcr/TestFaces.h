#pragma once

#include <gtest/gtest.h>

#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "cues/evc/Clusterer.h"
#include "cues/evc/CompactCue.h"
#include "cues/evc/ExtCue.h"

// Cues for tests: unit vectors round one centre for each person. Face i shows person i % persons.
class TestFaces {
 public:
  // The noise is the length of what is added to the centre, itself of length 1.
  TestFaces(int32 facesA, int32 personsA, float noiseA, uint32 seedA = 1)
      : personsE(personsA), seedE(seedA), cuesE(facesA) {
    infosE.size(facesA);
    std::vector<ets_FloatVec> centers;
    for (int32 i = 0; i < personsA; ++i) centers.push_back(direction());
    for (int32 i = 0; i < facesA; ++i) {
      ets_FloatVec vec = direction();
      for (int32 k = 0; k < kSize; ++k) vec[k] = centers[i % personsA][k] + noiseA * vec[k];
      normalize(vec);
      cuesE[i].vecE = vec;
      cuesE[i].simMapE = {0.5, 8};
      infosE[i].cuePtrE = &cuesE[i];
    }
  }

  const evc_Relator& relator() const { return *relatorPtrE; }
  int32 person(int32 faceA) const { return faceA % personsE; }

  // Hands the cues over as templates outside the kernel.
  void exportCues() {
    templatesE.resize(cuesE.size());
    externalE.resize(cuesE.size());
    for (int32 i = 0; i < infosE.size(); ++i) {
      evc_CompactCue compact;
      compact.create(cuesE[i], 12);
      templatesE[i].resize(compact.exportArrSize());
      compact.exportArr(templatesE[i].data(), int32(templatesE[i].size()));
      externalE[i].arrPtrE = templatesE[i].data();
      infosE[i].cuePtrE = &externalE[i];
    }
    externalRelatorE.simRelatorPtrE = &compactRelatorE;
    relatorPtrE = &externalRelatorE;
  }

  // Forbids groups of faces, of the same few persons, to share a cluster.
  void repel(int32 groupsA, int32 sizeA) {
    for (int32 id = 1; id <= groupsA; ++id) {
      const int32 person = random() % personsE;
      for (int32 count = 0; count < sizeA;) {
        evc_CueInfo& info = infosE[(person + random() % 2 + personsE * (random() % 1000)) % infosE.size()];
        if (info.inRepelIdE != 0) continue;
        info.inRepelIdE = id;
        ++count;
      }
    }
  }
  int32 repelledTogether() const {
    std::set<std::pair<int64, int64>> found;
    int32 count = 0;
    for (const evc_CueInfo& info : infosE) {
      if (info.inRepelIdE != 0 && info.outClusterIdE != 0) {
        count += !found.emplace(info.inRepelIdE, info.outClusterIdE).second;
      }
    }
    return count;
  }

  void expectPlantedGroups() const {
    std::map<int64, int32> personOf;
    for (int32 i = 0; i < infosE.size(); ++i) {
      EXPECT_NE(infosE[i].outClusterIdE, 0) << i;
      EXPECT_EQ(personOf.emplace(infosE[i].outClusterIdE, person(i)).first->second, person(i)) << i;
    }
    EXPECT_EQ(int32(personOf.size()), personsE);
  }

  // Everything that a clusterer said, to compare it with another run.
  std::string result() const {
    std::ostringstream text;
    for (const evc_CueInfo& info : infosE)
      text << info.outClusterIdE << ":" << std::hexfloat << info.outConfidenceE << " ";
    return text.str();
  }
  // What it found is what the next run begins with.
  void keepClusters() {
    for (evc_CueInfo& info : infosE) info.inClusterIdE = info.outClusterIdE;
  }

  evc_CueInfoArr infosE;

 private:
  static constexpr int32 kSize = 64;

  uint32 random() { return (seedE = ebs_randomInt(seedE)) >> 8; }

  ets_FloatVec direction() {
    ets_FloatVec vec(kSize);
    for (float& element : vec) element = float(int32(random() % 2001) - 1000);
    normalize(vec);
    return vec;
  }

  static void normalize(ets_FloatVec& vecA) {
    const float norm = std::sqrt(ebs_dotProduct(vecA.data(), vecA.data(), vecA.size()));
    for (float& element : vecA) element /= norm;
  }

  int32 personsE;
  uint32 seedE;
  std::vector<evc_FloatCue> cuesE;
  evc_Relator ownRelatorE;
  const evc_Relator* relatorPtrE = &ownRelatorE;
  std::vector<std::vector<uint32>> templatesE;
  std::vector<evc_ExtCue> externalE;
  evc_CompactCueRelator compactRelatorE;
  evc_ExtRelator externalRelatorE;
};
