#include "recognition/vfh/Library.h"

#include "recognition/vfh/BitRelators.h"
#include "recognition/vfh/ClassifierCascade.h"
#include "recognition/vfh/Converters.h"
#include "recognition/vfh/Twins.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfs/Library.h"
#include "tracking/epi/Library.h"

ebs_Object* vfh_create(uint32 classIdA) {
  ebs_Factory factory("vfh", classIdA);
  factory.make<vfh_AdvancedConverter>();
  factory.make<vfh_BitCue>();
  factory.make<vfh_BitImgConverter>();
  factory.make<vfh_BitImgCue>();
  factory.make<vfh_BitImgRelator>();
  factory.make<vfh_BitImgRigid32Relator>();
  factory.make<vfh_BitVecArrCue>();
  factory.make<vfh_BitVecArrCueRelator>();
  factory.make<vfh_ClassifierCascade>();
  factory.make<vfh_Converter>();
  factory.make<vfh_TwinArrRelator>();
  factory.make<vfh_TwinConverter>();
  factory.make<vfh_TwinCue>();
  factory.make<vfh_TwinCue1Relator>();
  factory.make<vfh_TwinCue2Relator>();
  factory.make<vfh_TwinRelator>();
  return factory.object();
}

void vfh_initLib() { static const ebs_Library library("vfh", vfh_create, {vfr_initLib, vfs_initLib, epi_initLib}); }
