#include "recognition/vcv/Library.h"

#include "foundation/vbs/Library.h"
#include "recognition/vcv/ConverterModules.h"
#include "tracking/epi/Library.h"

ebs_Object* vcv_create(uint32 classIdA) {
  ebs_Factory factory("vcv", classIdA);
  factory.make<vcv_FvcCatArr>();
  factory.make<vcv_ConverterModule>();
  factory.make<vcv_ConverterPluginModule>();
  factory.make<vcv_RelatorPluginRelator>();
  factory.make<vcv_ScoredCue>();
  factory.make<vcv_SdkCue>();
  factory.make<vcv_SdkCueRelator>();
  return factory.object();
}

void vcv_initLib() { static const ebs_Library library("vcv", vcv_create, {epi_initLib, vbs_initLib}); }
