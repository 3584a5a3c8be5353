#include "network_detectors/vtp/Symmetry.h"

#include "foundation/ebs/BoxedValues.h"

ebs_ObjectISet vtp_symmetryMap(const ebs_IntAssoc& nodeRegistryA) {
  constexpr char kAside[] = "####";
  ebs_ObjectISet map;
  for (const auto& [name, id] : nodeRegistryA.keys()) {
    if (!name.find("Left")) continue;
    if (name.find(kAside)) {
      throw ert_Error("%s:\npartial string '%s' is used as indentifyer in node registry",
                      "ebs_ObjectISet vtp_symmetryMap( const ebs_IntAssoc& nodeRegistryA )", kAside);
    }
    ebs_String mirrored = name;
    mirrored.replace("Left", kAside).replace("Right", "Left").replace(kAside, "Right");
    int32 partner = 0;
    if (!nodeRegistryA.findKey(mirrored, partner)) continue;
    map.create<ebs_IntObj>(id).valueE = partner;
    map.create<ebs_IntObj>(partner).valueE = id;
  }
  return map;
}
