#include "recognition/vcv/PreCueModule.h"

#include <cctype>
#include <cstring>

#include "images/eim/SegmLCByteImage.h"

namespace {

void restoreFace(const evc_PreCue& preCueA, epi_CommonDCR& carrierA) {
  const auto image = ert_make<eim_ByteImage>();
  const auto graph = ert_make<egp_SpatialGraph>();
  preCueA.getByteImage(*image);
  preCueA.getGraph(*graph);
  if (preCueA.hasUVByteImage()) {
    const auto chrominance = ert_make<eim_UVByteImage>();
    preCueA.getUVByteImage(*chrominance);
    carrierA.set(epi_MAIN_UV_IMAGE).share(chrominance);
  }
  carrierA.set(epi_MAIN_BYTE_IMAGE).share(image);
  carrierA.set(epi_MAIN_SPATIAL_GRAPH).share(graph);
  carrierA.setApproved(true);
}

}  // namespace

const eim_Image& vcv_PreCueModule::Face::image(bool colorA) const {
  return dynamic_cast<const eim_Image&>(colorA && colorsPtrE ? *colorsPtrE : *luminancePtrE);
}

const void* vcv_PreCueModule::execute(const ebs_String& commandA, const void* argPtrA) {
  if (commandA == "get template id") {
    templateIdE = templateId();
    return &templateIdE;
  }
  if (commandA != "set pretemplate mode") return epi_Module::execute(commandA, argPtrA);
  setMode(static_cast<const char*>(argPtrA));
  return nullptr;
}

bool vcv_PreCueModule::canExecute(const ebs_String& commandA) const {
  return commandA == "get template id" || commandA == "set pretemplate mode";
}

void vcv_PreCueModule::setMode(const char* nameA) {
  std::string name(nameA, strnlen(nameA, 7));
  for (char& letter : name) letter = char(std::tolower(uint8(letter)));
  constexpr const char* kNames[] = {"off", "out", "in", "restore"};
  const int32 mode = int32(std::find(std::begin(kNames), std::end(kNames), name) - kNames);
  const ebs_String signature = ebs_String::fromFormat(
      "const void* %s::execute( const ebs_String& commandA, const void* argPtrA ):\ncommand = set pretemplate mode",
      classId().name());
  if (mode > RESTORE) {
    throw ert_Error("%s\nInvalid argument (%s), \"in\"|\"out\"|\"off\"|\"restore\" expected.", signature.c_str(),
                    nameA);
  }
  if (mode == MAKE_PRE_TEMPLATE && !preCueCreatorE) preCueCreatorE.share(defaultPreCueCreator());
  if (mode == MAKE_PRE_TEMPLATE && !preCueCreatorE) {
    throw ert_Error("%s\nThis mode is not supported by this converter module.", signature.c_str());
  }
  processModeE = mode;
}

void vcv_PreCueModule::refuse(const char* formatA, ...) const {
  va_list args;
  va_start(args, formatA);
  const std::string reason = ert_format(formatA, args);
  va_end(args);
  throw ert_Error("void %s::inProcess() const:\n%s", classId().name(), reason.c_str());
}

bool vcv_PreCueModule::usesPreCue() const {
  const epi_CommonDCR& carrier = dcr();
  const bool hasImage = carrier.contains(epi_MAIN_BYTE_IMAGE), hasGraph = carrier.contains(epi_MAIN_SPATIAL_GRAPH);
  const bool hasPreCue = carrier.contains(epi_PRE_CUE);
  if (processModeE == USE_PRE_TEMPLATE || processModeE == RESTORE) {
    if (!hasPreCue) refuse("pretemplate expected");
    return true;
  }
  if (hasImage && hasGraph) return false;
  if (hasImage || hasGraph || !hasPreCue) refuse("data carrier contains no useful information for this module");
  return true;
}

void vcv_PreCueModule::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  epi_CommonDCR restored;
  const evc_PreCue* const preCue = usesPreCue() ? &carrier.object<evc_PreCue>(epi_PRE_CUE) : nullptr;
  if (preCue) restoreFace(*preCue, restored);
  epi_CommonDCR& source = preCue ? restored : carrier;
  const float score = examine(source, preCue);

  // The face keeps its objects while entries come and go.
  Face face{source.set(epi_MAIN_BYTE_IMAGE), {}, source.set(epi_MAIN_SPATIAL_GRAPH)};
  if (processModeE == RESTORE) {
    carrier.set(epi_MAIN_BYTE_IMAGE).share(face.luminancePtrE);
    carrier.set(epi_MAIN_SPATIAL_GRAPH).share(face.graphPtrE);
    carrier.remove(epi_MAIN_UV_IMAGE);  // of the picture that the face was cut out of
    if (source.contains(epi_MAIN_UV_IMAGE)) carrier.set(epi_MAIN_UV_IMAGE).share(source.set(epi_MAIN_UV_IMAGE));
    carrier.remove(epi_MAIN_VISUAL_CUE);
    carrier.remove(epi_PRE_CUE);
    return;
  }
  if (source.contains(epi_MAIN_UV_IMAGE)) {
    const auto colors = ert_make<eim_SegmLCByteImage>();
    colors->imagePtr(face.luminancePtrE, source.set(epi_MAIN_UV_IMAGE));
    face.colorsPtrE = colors;
  }
  if (processModeE == MAKE_PRE_TEMPLATE) {
    if (!preCueCreatorE) refuse("pre cue creator missing");
    const ebs_ObjectRef made = preCueCreatorE->createPreCue(face.image(true), face.graph(), templateId());
    carrier.remove(epi_MAIN_VISUAL_CUE);
    carrier.set(epi_PRE_CUE).share(made);
  } else {
    makeTemplate(face, score);
    carrier.remove(epi_PRE_CUE);
  }
}
