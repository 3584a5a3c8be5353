#include "recognition/vpt/Library.h"

#include "cues/evc/Library.h"
#include "foundation/vbs/Library.h"
#include "recognition/vpi/Library.h"
#include "recognition/vpt/JpvPreCue.h"
#include "recognition/vpt/SclPreCue.h"
#include "tracking/vde/Library.h"

ebs_Object* vpt_create(uint32 classIdA) {
  ebs_Factory factory("vpt", classIdA);
  factory.make<vpt_Jpv>();
  factory.make<vpt_JpvParam>();
  factory.make<vpt_JpvPreCue>();
  factory.make<vpt_JpvPreCueCreator>();
  factory.make<vpt_SclPreCue>();
  factory.make<vpt_SclPreCueCreator>();
  return factory.object();
}

void vpt_initLib() {
  static const ebs_Library library("vpt", vpt_create, {vbs_initLib, vde_initLib, vpi_initLib, evc_initLib});
}
