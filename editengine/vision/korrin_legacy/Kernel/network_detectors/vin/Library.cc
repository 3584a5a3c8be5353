#include "network_detectors/vin/Library.h"

#include "cues/enn/Library.h"
#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"
#include "mathematics/ets/Library.h"
#include "patch_detectors/vlf/Library.h"

ebs_Object* vin_create(uint32 classIdA) {
  ebs_Factory factory("vin", classIdA);
  return factory.object();
}

void vin_initLib() {
  static const ebs_Library library("vin", vin_create,
                                   {eim_initLib, enn_initLib, ets_initLib, vbs_initLib, vlf_initLib});
}
