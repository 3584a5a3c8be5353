#include "recognition/vfr/ClusterIds.h"

int32 vfr_numberClusters(ebs_IntArr& idArrA, int32 maxClusterSizeA) {
  struct Cluster {
    int32 members = 0, parts = 0, firstId = 0, dealt = 0;
  };
  ert_TmplArr<Cluster> clusters(idArrA.size() > 0 ? idArrA.max() + 1 : 0);
  for (const int32 id : idArrA) {
    if (id >= 0) ++clusters[id].members;
  }
  int32 count = 0;
  for (Cluster& cluster : clusters) {
    if (cluster.members == 0) continue;
    cluster.parts = maxClusterSizeA > 0 ? (cluster.members - 1) / maxClusterSizeA + 1 : 1;
    cluster.firstId = count;
    count += cluster.parts;
  }
  for (int32& id : idArrA) {
    if (id < 0) continue;
    Cluster& cluster = clusters[id];
    id = cluster.firstId + cluster.dealt++ % cluster.parts;
  }
  return count;
}

void vfr_checkIds(const char* signatureA, const ebs_ObjectCollection& cueArrA, const ebs_IntArr& idArrA) {
  if (cueArrA.size() != idArrA.size()) throw ert_Error("%s:\nsize mismatch", signatureA);
}

vfr_NewClusters::vfr_NewClusters(const char* classNameA, const ebs_ObjectCollection& cueArrA, ebs_IntArr& idArrA)
    : signatureE(std::string("int32 ") + classNameA +
                 "::createClusters( const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, ebs_IntArr& "
                 "idArrA, float thrA, int32 maxClusterSizeA ) const"),
      idArrE(idArrA),
      freeE(idArrA.indexArrSmaller(0)) {
  vfr_checkIds(signatureE.c_str(), cueArrA, idArrA);
  if (freeE.size() == idArrA.size()) return;
  if (idArrA.max() >= INT32_MAX - idArrA.size()) throw ert_RangeError("%s: id out of range", signatureE.c_str());
  baseE = idArrA.max() + 1;
}

void vfr_NewClusters::add(const ebs_IntArr& cuesA, ebs_IntArr idArrA, int32 maxClusterSizeA) {
  const int32 count = vfr_numberClusters(idArrA, maxClusterSizeA);
  for (int32 i = 0; i < cuesA.size(); ++i) {
    if (idArrA[i] < 0) continue;
    int32& id = idArrE[cuesA[i]];
    if (id >= 0) throw ert_Error("%s: internal error", signatureE.c_str());
    id = baseE + countE + idArrA[i];
  }
  countE += count;
}
