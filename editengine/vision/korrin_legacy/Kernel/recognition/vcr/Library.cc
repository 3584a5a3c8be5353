#include "recognition/vcr/Library.h"

#include "cues/evc/Library.h"
#include "foundation/vbs/Library.h"
#include "recognition/vcr/Clusterer.h"
#include "recognition/vcr/DistributedClusterer.h"
#include "recognition/vcr/Thread.h"
#include "recognition/vcv/Library.h"

ebs_Object* vcr_create(uint32 classIdA) {
  ebs_Factory factory("vcr", classIdA);
  factory.make<vcr_Clusterer>();
  factory.make<vcr_ClustererCache>();
  factory.make<vcr_CueInfo>();
  factory.make<vcr_CueInfoBase>();
  factory.make<vcr_DistributedClusterer>();
  factory.make<vcr_DistributedClustererJob>();
  factory.make<vcr_DistributedClustererJobResult>();
  factory.make<vcr_IdxSimArr>();
  factory.make<vcr_SimCache>();
  factory.make<vcr_Thread>();
  factory.make<vcr_ThreadPool>();
  return factory.object();
}

// Jobs hold templates as objects of vcv.
void vcr_initLib() { static const ebs_Library library("vcr", vcr_create, {evc_initLib, vbs_initLib, vcv_initLib}); }
