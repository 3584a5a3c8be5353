#include "cues/enn/Library.h"

#include "cues/enn/BoostedClassifier.h"
#include "cues/enn/FastMlpNet.h"
#include "mathematics/ets/Library.h"

ebs_Object* enn_create(uint32 classIdA) {
  ebs_Factory factory("enn", classIdA);
  factory.make<enn_ActivityScheme>();
  factory.make<enn_AdaBoostParam>();
  factory.make<enn_BoostedClassifier>();
  factory.make<enn_FastMlpNet>();
  factory.make<enn_MlpLayer>();
  factory.make<enn_MlpLearnParam>();
  factory.make<enn_MlpNet>();
  factory.make<enn_MlpNode>();
  factory.make<enn_TrainParam>();
  return factory.object();
}

void enn_initLib() { static const ebs_Library library("enn", enn_create, {ets_initLib}); }
