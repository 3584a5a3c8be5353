#include "tracking/vde/LeftRight.h"

#include "tracking/vde/Pose.h"

ebs_String vde_mirroredName(ebs_String nameA, const char* signatureA, const char* refusalA) {
  constexpr char kPlaceholder[] = "####";
  if (nameA.find(kPlaceholder)) throw ert_Error("%s:\n%s", signatureA, refusalA);
  nameA.replace("Left", kPlaceholder).replace("Right", "Left").replace(kPlaceholder, "Right");
  return nameA;
}

ebs_IntArr vde_leftRightIds(const ebs_IntAssoc& namesA, const char* signatureA, const char* refusalA) {
  ebs_IntArr ids;
  for (const auto& [name, id] : namesA.keys()) {
    int32 partner;
    if (!name.find("Left") || !namesA.findKey(vde_mirroredName(name, signatureA, refusalA), partner)) continue;
    if (!ids.contains(id)) {
      ids.append(id);
      ids.append(partner);
    } else if (!ids.contains(partner)) {
      throw ert_Error("%s:\nid mismatch (%i, %i)", signatureA, id, partner);
    }
  }
  return ids;
}

void vde_mirrorLandmarks(const ebs_ObjectRef& idPairsA, egp_SpatialGraph& graphA, const char* signatureA) {
  const auto* const ids = dynamic_cast<const ebs_IntArr*>(idPairsA.ptr());
  if (!ids || ids->size() % 2 != 0) throw ert_Error("%s:\ninvalid node id map", signatureA);
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    int32& id = graphA.node(i).idE;
    if (const int32 place = ids->index(id); place < ids->size()) id = (*ids)[place ^ 1];
  }
  vde_mirrorPose(graphA.principalMatE, vde_ROLL_PAN_TILT);
}
