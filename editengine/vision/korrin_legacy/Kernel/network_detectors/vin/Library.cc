#include "network_detectors/vin/Library.h"

#include "cues/enn/Library.h"
#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"
#include "mathematics/ets/Library.h"
#include "network_detectors/vin/Feature.h"
#include "network_detectors/vin/Int8Layers.h"
#include "network_detectors/vin/NetDetector.h"
#include "network_detectors/vin/NetTracer.h"
#include "network_detectors/vin/TileMergeTracers.h"
#include "network_detectors/vin/TracerSequence.h"
#include "network_detectors/vtp/Library.h"
#include "patch_detectors/vlf/Library.h"

ebs_Object* vin_create(uint32 classIdA) {
  ebs_Factory factory("vin", classIdA);
  factory.make<vin_BiasedFermiLayer>();
  factory.make<vin_BiasedTanhInt8Layer>();
  factory.make<vin_BiasedTanhLayer>();
  factory.make<vin_BundledConvInt8Layer>();
  factory.make<vin_BundledConvLayer>();
  factory.make<vin_BundledConvPoolFwdLayer>();
  factory.make<vin_BundledConvPoolInt8Layer>();
  factory.make<vin_BundledMaxPoolInt8Layer>();
  factory.make<vin_BundledMaxPoolLayer>();
  factory.make<vin_BundledNormInt8Layer>();
  factory.make<vin_BundledNormLayer>();
  factory.make<vin_ClinActInt8Layer>();
  factory.make<vin_ClinActLayer>();
  factory.make<vin_Feature>();
  factory.make<vin_FullInt8Layer>();
  factory.make<vin_FullLayer>();
  factory.make<vin_Image>();
  factory.make<vin_ImageArr>();
  factory.make<vin_ImageSize>();
  factory.make<vin_Int8Feature>();
  factory.make<vin_Int8Image>();
  factory.make<vin_Int8ImageArr>();
  factory.make<vin_Int8NetDetector>();
  factory.make<vin_Int8NetStack>();
  factory.make<vin_NetStack>();
  factory.make<vin_NetTracer>();
  factory.make<vin_Region>();
  factory.make<vin_RlinActInt8Layer>();
  factory.make<vin_RlinActLayer>();
  factory.make<vin_TanhInt8Layer>();
  factory.make<vin_TanhLayer>();
  factory.make<vin_TileMergeScanInt8Tracer>();
  factory.make<vin_TileMergeScanTracer>();
  factory.make<vin_TracerSequence>();
  return factory.object();
}

void vin_initLib() {
  static const ebs_Library library("vin", vin_create,
                                   {eim_initLib, enn_initLib, ets_initLib, vbs_initLib, vlf_initLib, vtp_initLib});
}
