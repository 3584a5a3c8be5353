#include "recognition/vgc/Library.h"

#include "foundation/vbs/Library.h"
#include "recognition/vfr/Library.h"
#include "recognition/vgc/Classifier.h"
#include "recognition/vgc/Features.h"

ebs_Object* vgc_create(uint32 classIdA) {
  ebs_Factory factory("vgc", classIdA);
  factory.make<vgc_Classifier>();
  factory.make<vgc_GaborGenderFeature>();
  factory.make<vgc_LogLossGaborFeature>();
  factory.make<vgc_RectGenderFeature>();
  factory.make<vgc_VclClassifier>();
  return factory.object();
}

void vgc_initLib() { static const ebs_Library library("vgc", vgc_create, {vbs_initLib, vfr_initLib}); }
