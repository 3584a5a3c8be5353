#include "network_detectors/vtp/Library.h"

#include "foundation/vbs/Library.h"
#include "mathematics/egp/Library.h"
#include "tracking/vde/Library.h"

ebs_Object* vtp_create(uint32 classIdA) {
  ebs_Factory factory("vtp", classIdA);
  return factory.object();
}

void vtp_initLib() { static const ebs_Library library("vtp", vtp_create, {egp_initLib, vbs_initLib, vde_initLib}); }
