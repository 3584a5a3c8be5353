#include "recognition/vcs/Searchers.h"

#include <limits>

#include "cues/evc/CueCollection.h"

namespace {

[[noreturn]] void refuseThreads(const char* signatureA) {
  throw ert_Error(
      "%s:\nThis function uses the Threads library.\nPlease make sure zqt_SDK_DISABLE_THREADS is not defined",
      signatureA);
}

}  // namespace

void vcs_Exhaustive::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

void vcs_Exhaustive::assign(const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA) {
  std::vector<const evc_Cue*> gallery;
  for (int32 i = 0; i < cueArrA.size(); ++i) gallery.push_back(&evc_cueIn(cueArrA, i));
  relatorE = relatorA;
  galleryE = std::move(gallery);
}

int32 vcs_Exhaustive::search(const evc_Cue& probeA, int32 sizeA, ebs_IntArr& idxArrA, ebs_FloatArr& simArrA) const {
  if (!relatorE) {
    throw ert_Error("%s:\nRelator missing. Call function 'assign' first.", "int32 vcs_Exhaustive::search( .... )");
  }
  const int32 size = std::clamp(sizeA, 0, int32(galleryE.size()));
  idxArrA.size(size);
  simArrA.size(size);
  idxArrA.fill(0);
  simArrA.fill(std::numeric_limits<float>::lowest());
  if (size == 0) return 0;
  for (size_t k = 0; k < galleryE.size(); ++k) {
    const float sim = relatorE->sim(probeA, *galleryE[k]);
    if (!(sim > simArrA[size - 1])) continue;
    int32 place = size - 1;
    for (; place > 0 && simArrA[place - 1] < sim; --place) {
      simArrA[place] = simArrA[place - 1];
      idxArrA[place] = idxArrA[place - 1];
    }
    simArrA[place] = sim;
    idxArrA[place] = int32(k);
  }
  return size;
}

void vcs_RandomFlatCluster::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("random seed =    ", randomSeedE);
  fieldsA("clusters =       ", clustersE);
  fieldsA("search density = ", searchDensityE);
}

void vcs_RandomFlatCluster::assign(const ebs_ObjectCollection&, const evc_Relator&) {
  refuseThreads(
      "void vcs_RandomFlatCluster::assign( const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA )");
}

int32 vcs_RandomFlatCluster::clusterStep() { refuseThreads("int32 vcs_RandomFlatCluster::clusterStep()"); }

void vcs_RandomFlatCluster::saveClusterData(esm_OutStream&) const {
  refuseThreads("void vcs_RandomFlatCluster::saveClusterData( esm_OutStream& outA ) const");
}

void vcs_RandomFlatCluster::loadClusterData(esm_InStream&) {
  refuseThreads("void vcs_RandomFlatCluster::loadClusterData( esm_InStream& inA )");
}

int32 vcs_RandomFlatCluster::search(const evc_Cue&, int32, ebs_IntArr&, ebs_FloatArr&) const {
  throw ert_Error("%s:\nrelator missing ('assign' was not called)", "int32 vcs_RandomFlatCluster::search( .... )");
}
