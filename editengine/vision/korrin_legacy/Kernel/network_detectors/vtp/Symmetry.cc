#include "network_detectors/vtp/Symmetry.h"

#include "foundation/ebs/BoxedValues.h"
#include "tracking/vde/LeftRight.h"

ebs_ObjectISet vtp_symmetryMap(const ebs_IntAssoc& nodeRegistryA) {
  ebs_ObjectISet map;
  for (const auto& [name, id] : nodeRegistryA.keys()) {
    if (!name.find("Left")) continue;
    const ebs_String mirrored =
        vde_mirroredName(name, "ebs_ObjectISet vtp_symmetryMap( const ebs_IntAssoc& nodeRegistryA )",
                         "partial string '####' is used as indentifyer in node registry");
    int32 partner = 0;
    if (!nodeRegistryA.findKey(mirrored, partner)) continue;
    map.create<ebs_IntObj>(id).valueE = partner;
    map.create<ebs_IntObj>(partner).valueE = id;
  }
  return map;
}

void vtp_mapGraphIds(egp_SpatialGraph& graphA, const ebs_ObjectISet& symmetryMapA) {
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    int32& id = graphA.node(i).idE;
    if (symmetryMapA.contains(id)) id = symmetryMapA.toInt32(id);
  }
}

void vtp_mirrorGraph(egp_SpatialGraph& graphA, int32 widthA, const ebs_ObjectISet& symmetryMapA) {
  vtp_mapGraphIds(graphA, symmetryMapA);
  for (int32 i = 0; i < graphA.nodeCount(); ++i) graphA.node(i).posE.x = widthA - graphA.node(i).posE.x;
  ets_Float3DMat& pose = graphA.principalMatE;
  for (float* const element : {&pose[0][1], &pose[0][2], &pose[1][0], &pose[2][0]}) *element = -*element;
}
