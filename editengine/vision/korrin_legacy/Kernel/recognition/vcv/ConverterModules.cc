#include "recognition/vcv/ConverterModules.h"

#include "images/eim/SegmLCByteImage.h"

namespace {

constexpr char kPluginInProcess[] = "void vcv_ConverterPluginModule::inProcess() const";

}  // namespace

void vcv_ConverterModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("preset score =    ", presetScoreE, 101);
  fieldsA("lm ref =          ", landmarkerE);
  fieldsA("scorer ref =      ", scorerE, 101);
  fieldsA("score tag = ", scoreTagE, 101);
  fieldsA("cue creator =     ", cueCreatorE);
  fieldsA("pre cue creator = ", preCueCreatorE);
  fieldsA("process mode =    ", processModeE);
}

float vcv_ConverterModule::examine(epi_CommonDCR& faceA, const evc_PreCue* preCuePtrA) const {
  float score = presetScoreE;
  // The landmarks of a pre-template do, unless another converter found them or a scorer needs more.
  if (landmarkerE && (!preCuePtrA || preCuePtrA->id() != templateId() || scorerE)) {
    runModule(*landmarkerE, faceA);
    score = faceA.confidence();
  }
  if (scorerE) {
    runModule(*scorerE, faceA);
    return faceA.confidence();
  }
  if (scoreTagE.length() == 0) return score;
  if (!faceA.contains(epi_ATTRIBUTES)) return preCuePtrA ? presetScoreE : score;
  const auto& attributes = faceA.object<ebs_ObjectSSet>(epi_ATTRIBUTES);
  return attributes.contains(scoreTagE) ? attributes.toFloat(scoreTagE) : presetScoreE;
}

void vcv_ConverterModule::makeTemplate(const Face& faceA, float scoreA) const {
  if (!cueCreatorE) throw ert_Error("%s:\ncue creator missing", "void vcv_ConverterModule::inProcess() const");
  const bool wantsColor = cueCreatorE->imageClass() == eim_SegmLCByteImage::staticClassId();
  dcr().set(epi_MAIN_VISUAL_CUE).share(cueCreatorE->createCue(faceA.image(wantsColor), faceA.graph(), scoreA));
  dcr().setConfidence(scoreA);
}

void vcv_ConverterPluginModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("image trafo ref = ", imageTrafoE);
    fieldsA("compact header = ", compactHeaderE);
  });
}

void vcv_ConverterPluginModule::prepareFace(epi_CommonDCR& carrierA) const {
  if (!carrierA.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error("%s:\ndata carrier has no graph", kPluginInProcess);
  }
  if (!carrierA.contains(epi_MAIN_BYTE_IMAGE)) throw ert_Error("%s:\ndata carrier has no image", kPluginInProcess);
  const ebs_ObjectPtr oldGraph = carrierA.set(epi_MAIN_SPATIAL_GRAPH);
  const auto& landmarks = dynamic_cast<const egp_SpatialGraph&>(*oldGraph);
  const auto image = ert_make<eim_ByteImage>();
  const auto graph = ert_make<egp_SpatialGraph>();
  imageTrafoE->process(carrierA.image(epi_MAIN_BYTE_IMAGE), landmarks, *image, *graph);
  carrierA.set(epi_MAIN_BYTE_IMAGE).share(image);
  carrierA.set(epi_MAIN_SPATIAL_GRAPH).share(graph);
  carrierA.set(epi_TOOLKIT_GRAPH).share(graph);
  if (!carrierA.contains(epi_MAIN_UV_IMAGE)) return;
  const auto chrominance = ert_make<eim_UVByteImage>();
  imageTrafoE->process(carrierA.image(epi_MAIN_UV_IMAGE), landmarks, *chrominance);
  carrierA.set(epi_MAIN_UV_IMAGE).share(chrominance);
}

void vcv_ConverterPluginModule::inProcess() const {
  if (!pluginE.contextPtrE || !pluginE.inFPtrE) {
    throw ert_Error("%s:\nThis plugin has no connection to a parent implementation.", kPluginInProcess);
  }
  epi_CommonDCR face = epi_Module::dcr();
  face.beginResult(epi_Module::dcr().entries());
  if (imageTrafoE) prepareFace(face);
  pluginE.inFPtrE(pluginE.contextPtrE, face);
  ++*pendingE;
}

void vcv_ConverterPluginModule::outProcess() const {
  constexpr char kSignature[] = "void vcv_ConverterPluginModule::outProcess() const";
  if (!pluginE.cueFPtrE) throw ert_Error("%s:\ncue callback not set", kSignature);
  resultE.reset();
  if (*pendingE == 0) return;
  if (*pendingE == 1) {
    *resultE = epi_Module::dcr();
    resultE->beginResult(epi_Module::dcr().entries());
  }
  int32 templateId = 0;
  ebs_ByteArr body;
  const float score = pluginE.cueFPtrE(pluginE.contextPtrE, &templateId, &body);
  --*pendingE;
  resultE->remove(epi_PRE_CUE);
  resultE->set(epi_MAIN_VISUAL_CUE) = vcv_SdkCue::fromBody(
      templateId, body, compactHeaderE,
      "vcv_SdkCue vcv_ConverterPluginModule::createCue( int32 idA, const ebs_ByteArr& dataA ) const");
  resultE->setConfidence(score);
  resultE->setApproved(true);
}
