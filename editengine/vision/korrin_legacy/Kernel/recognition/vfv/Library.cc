#include "recognition/vfv/Library.h"

#include "recognition/vfr/Library.h"
#include "recognition/vfv/Gabor.h"
#include "recognition/vfv/ImageTrafoCreators.h"

ebs_Object* vfv_create(uint32 classIdA) {
  ebs_Factory factory("vfv", classIdA);
  factory.make<vfv_AdvancedFvc>();
  factory.make<vfv_CompactFvc>();
  factory.make<vfv_CueInfo>();
  factory.make<vfv_CueInfoList>();
  factory.make<vfv_Gabor>();
  factory.make<vfv_ImageTrafoCueModelFvc>();
  factory.make<vfv_ImageTrafoFixedGaborFvc>();
  factory.make<vfv_ImageTrafoFixedPatchFvc>();
  factory.make<vfv_ImageTrafoMappedGaborFvc>();
  factory.make<vfv_ImageTrafoMappedPatchFvc>();
  factory.make<vfv_PatchFvc>();
  factory.make<vfv_SymCueModel>();
  return factory.object();
}

void vfv_initLib() { static const ebs_Library library("vfv", vfv_create, {vfr_initLib}); }
