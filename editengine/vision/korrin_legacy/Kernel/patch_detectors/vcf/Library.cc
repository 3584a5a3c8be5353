/*
 * Registers the library vcf and creates its objects from class ids, as needed when they are read
 * from streams. A new concrete class has to be added to the list in vcf_create.
 */
#include "patch_detectors/vcf/Library.h"

#include "patch_detectors/vcf/CascadeFeatures.h"
#include "patch_detectors/vcf/PrecisionDetector.h"
#include "tracking/vde/Library.h"

ebs_Object* vcf_create(uint32 classIdA) {
  ebs_Factory factory("vcf", classIdA);
  factory.make<vcf_AngleMap>();
  factory.make<vcf_ChannelArr>();
  factory.make<vcf_Image3C>();
  factory.make<vcf_Opinion>();
  factory.make<vcf_Patch>();
  factory.make<vcf_PatchBuf>();
  factory.make<vcf_PatchSize>();
  factory.make<vcf_PrecisionDetector>();
  factory.make<vcf_QuadFeature>();
  factory.make<vcf_RectFeature>();
  factory.make<vcf_Sequence>();
  factory.make<vcf_Specs>();
  factory.make<vcf_WaveFeature>();
  return factory.object();
}

// The static object is made on the first call; further calls do nothing.
void vcf_initLib() { static const ebs_Library library("vcf", vcf_create, {vde_initLib}); }
