#include "patch_detectors/vcl/Library.h"

#include "mathematics/vop/Library.h"
#include "patch_detectors/vcl/BinClassifier.h"
#include "patch_detectors/vcl/ClassifierModules.h"
#include "patch_detectors/vcl/ScorerModule.h"
#include "patch_detectors/vcl/Switch.h"
#include "tracking/vde/Library.h"

ebs_Object* vcl_create(uint32 classIdA) {
  ebs_Factory factory("vcl", classIdA);
  factory.make<vcl_BinClassifierModule>();
  factory.make<vcl_BinSwitch>();
  factory.make<vcl_MultiBinClassifier>();
  factory.make<vcl_MultiClassifierModule>();
  factory.make<vcl_ScorerModule>();
  return factory.object();
}

void vcl_initLib() { static const ebs_Library library("vcl", vcl_create, {vde_initLib, vop_initLib}); }
