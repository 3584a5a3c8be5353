#include "tracking/epi/VisualCueCnv.h"

#include "cues/evc/IdCue.h"
#include "foundation/ebs/Registry.h"
#include "images/eim/ByteImage.h"

void epi_VisualCueCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(102, staticClassId());
  fieldsA("trafo ref = ", trafoRefE);
  if (fieldsA.version() == 101) {
    ebs_String className;
    fieldsA("out cue name =", className);
    outCueRefE.share(evc_CuePtr().create(ebs_classId(className.c_str())));
  } else {
    fieldsA("out cue ref = ", outCueRefE, 102);
  }
  endComment(fieldsA, staticClassId());
}

void epi_VisualCueCnv::inProcess() const {
  const auto& trafo = trafoRefE.object<evc_Trafo>();
  evc_CueImagePtr& cueImage = *cueImageE;
  if (!cueImage || !(cueImage->classId() == trafo.cueImageClassId())) cueImage.create(trafo.cueImageClassId());
  epi_CommonDCR& carrier = dcr();
  for (const auto& [id, name] :
       {std::pair(epi_MAIN_BYTE_IMAGE, "byte image"), std::pair(epi_MAIN_SPATIAL_GRAPH, "spatial graph")}) {
    if (carrier.contains(id)) continue;
    throw ert_Error("void epi_VisualCueCnv::init() const:main %s missing in data carrier", name);
  }
  trafo.transform(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE), *cueImage);

  ebs_ObjectRef cues(cueImage->cueCollectionClassId());
  cueImage->extractCues(carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH).cluster2D(), cues.object<evc_CueCollection>());
  const auto result = ert_make<evc_IdCue>();
  if (outCueRefE) {
    result->cueRefE = outCueRefE;
    result->cueRefE->copy(*cues);
  } else {
    result->cueRefE.share(cues);
  }
  result->idE = carrier.imageID();
  carrier.set(epi_MAIN_VISUAL_CUE).share(result);
}
