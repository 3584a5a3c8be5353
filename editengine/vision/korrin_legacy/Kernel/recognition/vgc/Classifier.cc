#include "recognition/vgc/Classifier.h"

#include "patch_detectors/vcl/BinClassifier.h"
#include "patch_detectors/vcl/ClassifierModules.h"
#include "recognition/vgc/Features.h"

namespace {

void setClassInfo(epi_CommonDCR& carrierA, float firstA, float secondA) {
  const auto info = ert_make<ebs_ObjectSet>();
  info->create<ebs_FloatObj>(1).valueE = firstA;
  info->create<ebs_FloatObj>(2).valueE = secondA;
  carrierA.set(epi_CLASS_INFO).share(info);
}

}  // namespace

void vgc_Classifier::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("gender feature arr = ", genderFeatureArrE);
  fieldsA("weight arr = ", weightArrE);
}

void vgc_Classifier::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error("%s:\nGraph missing!\nThis module should be placed behind a landmarker module.\n",
                    "void vgc_Classifier::inProcess() const");
  }
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const egp_SpatialGraph& graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  const bool isWeighted = weightArrE.size() == genderFeatureArrE.size();
  float score = 0, weights = 0;
  for (int32 i = 0; i < genderFeatureArrE.size(); ++i) {
    const float weight = isWeighted ? weightArrE[i] : 1;
    weights += weight;
    const auto* const feature = dynamic_cast<const vgc_Feature*>(genderFeatureArrE[i].ptr());
    if (feature) score += weight * feature->score(image, graph);
  }
  score = weights != 0 ? score / weights : 0;  // without features nothing speaks for either class
  setClassInfo(carrier, (1 - score) * 0.5f, (score + 1) * 0.5f);
}

void vgc_VclClassifier::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("bin classifier =   ", binClassifierE);
  fieldsA("class type =       ", classTypeE);
  fieldsA("pass color image = ", passColorImageE);
}

void vgc_VclClassifier::init() const {
  if (binClassifierE) binClassifierE->init();
}

void vgc_VclClassifier::freeWorkMemory() {
  if (binClassifierE) binClassifierE->freeWorkMemory();
}

void vgc_VclClassifier::inProcess() const {
  constexpr char kSignature[] = "void vgc_VclClassifier::inProcess() const";
  const auto& classifier = vcl_attached<vcl_BinClassifier>(binClassifierE, kSignature, "detector");
  epi_CommonDCR& carrier = dcr();
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error("%s:\nepi_MAIN_SPATIAL_GRAPH missing in dcr", kSignature);
  }
  const eim_ImagePtr image = epi_mainImage(carrier.entries(), passColorImageE);
  const float result = classifier.process(*image, carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH));
  const float first = classTypeE == 2 ? 1 - result : result;
  setClassInfo(carrier, first, 1 - first);
}
