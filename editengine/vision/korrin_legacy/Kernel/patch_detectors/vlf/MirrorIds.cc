#include "patch_detectors/vlf/MirrorIds.h"

namespace {

constexpr char kPlaceholder[] = "####";

ebs_String mirrored(ebs_String nameA, const char* refusalA, const char* signatureA) {
  if (nameA.find(kPlaceholder)) throw ert_Error("%s:\n%s", signatureA, refusalA);
  nameA.replace("Left", kPlaceholder).replace("Right", "Left").replace(kPlaceholder, "Right");
  return nameA;
}

}  // namespace

ebs_IntArr vlf_leftRightIdMap(const ebs_IntAssoc& assocA) {
  constexpr char kSignature[] = "ebs_IntArr vlf_leftRightIdMap( const ebs_IntAssoc& assocA )";
  ebs_IntArr ids;
  for (const auto& [name, id] : assocA.keys()) {
    if (!name.find("Left")) continue;
    int32 partner;
    if (!assocA.findKey(mirrored(name, "partial string '####' is used as indentifier in node registry", kSignature),
                        partner)) {
      continue;
    }
    if (!ids.contains(id)) {
      ids.append(id);
      ids.append(partner);
    } else if (!ids.contains(partner)) {
      throw ert_Error("%s:\nid mismatch (%i, %i)", kSignature, id, partner);
    }
  }
  return ids;
}

int32 vlf_mirrorId(const ebs_IntAssoc& assocA, int32 idA) {
  ebs_String name;
  if (!assocA.findString(idA, name) || !(name.find("Left") || name.find("Right"))) return idA;
  int32 id = idA;
  assocA.findKey(mirrored(name, "partial string '####' is used as identifier in node registry",
                          "int32 vlf_mirrorId( const ebs_IntAssoc& assocA, int32 idA )"),
                 id);
  return id;
}
