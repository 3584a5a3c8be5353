#include "patch_detectors/vlf/local/MirrorIds.h"

#include "tracking/vde/LeftRight.h"

ebs_IntArr vlf_leftRightIdMap(const ebs_IntAssoc& assocA) {
  return vde_leftRightIds(assocA, "ebs_IntArr vlf_leftRightIdMap( const ebs_IntAssoc& assocA )",
                          "partial string '####' is used as indentifier in node registry");
}

int32 vlf_mirrorId(const ebs_IntAssoc& assocA, int32 idA) {
  ebs_String name;
  if (!assocA.findString(idA, name) || !(name.find("Left") || name.find("Right"))) return idA;
  int32 id = idA;
  assocA.findKey(vde_mirroredName(name, "int32 vlf_mirrorId( const ebs_IntAssoc& assocA, int32 idA )",
                                  "partial string '####' is used as identifier in node registry"),
                 id);
  return id;
}
