#include "patch_detectors/vcl/ClassifierModules.h"

#include <cfloat>

#include "cues/evc/PreCue.h"
#include "foundation/ebs/IntAssoc.h"
#include "images/eim/SegmLCByteImage.h"
#include "patch_detectors/vcl/BinClassifier.h"
#include "patch_detectors/vcl/MultiClassifier.h"

namespace {

constexpr char kMultiExecute[] =
    "const void* vcl_MultiClassifierModule::execute( const ebs_String& commandA, const void* argPtrA )";

// An entry that this module once wrote.
constexpr uint32 kOldClassEntry = 0x20E;

int32 indexIn(const void* argPtrA) { return argPtrA ? *static_cast<const int32*>(argPtrA) : 0; }

void checkIndex(int32 indexA, int32 sizeA, const char* signatureA) {
  if (indexA >= 0 && indexA < sizeA) return;
  throw ert_Error("%s:\nindex (%i) out of range [0,%i]", signatureA, indexA, sizeA - 1);
}

}  // namespace

void vcl_getImageGraph(epi_CommonDCR& dcrA, eim_ImagePtr& imagePtrA, ert_TmplPtr<egp_SpatialGraph>& graphPtrA,
                       bool colorImagePreferredA) {
  if (dcrA.contains(epi_MAIN_BYTE_IMAGE) && dcrA.contains(epi_MAIN_SPATIAL_GRAPH)) {
    imagePtrA = epi_mainImage(dcrA.entries(), colorImagePreferredA);
    graphPtrA = &dcrA.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
    return;
  }
  if (!dcrA.contains(epi_PRE_CUE)) {
    throw ert_Error(
        "%s:\nData carrier does not contain the required input data for this module.\nExpected is either an "
        "Image+Graph from preceding Landmarker Module or a Pretemplate.\n",
        "void vcl_getImageGraph( epi_CommonDCR& dcrA, ebs_ObjectPtr& imagePtrA, ebs_ObjectPtr& graphPtrA, bool "
        "colorImagePreferredA )");
  }
  const auto& preCue = dcrA.object<evc_PreCue>(epi_PRE_CUE);
  if (colorImagePreferredA && preCue.hasUVByteImage()) {
    const auto image = ert_make<eim_SegmLCByteImage>();
    preCue.getSegmLCByteImage(*image);
    imagePtrA = image;
  } else {
    const auto image = ert_make<eim_ByteImage>();
    preCue.getByteImage(*image);
    imagePtrA = image;
  }
  graphPtrA = ert_make<egp_SpatialGraph>();
  preCue.getGraph(*graphPtrA);
}

void vcl_setAttribute(epi_CommonDCR& dcrA, const ebs_String& nameA, float valueA) {
  dcrA.set<ebs_ObjectSSet>(epi_ATTRIBUTES).create<ebs_FloatObj>(nameA).valueE = valueA;
}

void vcl_BinClassifierModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("classifier =       ", classifierE);
  fieldsA.optional("pass color image = ", passColorImageE);
}

const void* vcl_BinClassifierModule::execute(const ebs_String& commandA, const void* argPtrA) {
  constexpr char kSignature[] =
      "const void* vcl_BinClassifierModule::execute( const ebs_String& commandA, const void* argPtrA )";
  if (!canExecute(commandA)) return epi_Module::execute(commandA, argPtrA);
  if (indexIn(argPtrA) != 0) throw ert_Error("%s:\nindex out of range", kSignature);
  return classifierE ? vcl_attached<vcl_BinClassifier>(classifierE, kSignature, "classifier").tag() : "";
}

void vcl_BinClassifierModule::inProcess() const {
  const auto& classifier =
      vcl_attached<vcl_BinClassifier>(classifierE, "void vcl_BinClassifierModule::inProcess() const", "classifier");
  epi_CommonDCR& carrier = dcr();
  eim_ImagePtr image;
  ert_TmplPtr<egp_SpatialGraph> graph;
  vcl_getImageGraph(carrier, image, graph, passColorImageE);
  const float score = classifier.process(*image, *graph);
  carrier.setConfidence(score);
  const char* const tag = classifier.tag();
  if (tag && *tag) vcl_setAttribute(carrier, tag, score);
}

void vcl_MultiClassifierModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("classifier =       ", classifierE);
  fieldsA("class type assoc = ", classTypeAssocE);
  fieldsA("pass color image = ", passColorImageE);
  if (fieldsA.optionalLabel("class value dcr id = ")) valueIdField(fieldsA);
}

// Texts may give the id by its name, in quotes.
void vcl_MultiClassifierModule::valueIdField(ebs_Fields& fieldsA) {
  if (fieldsA.reading() && fieldsA.isText() && fieldsA.in().peekCheck("\"")) {
    ebs_String name;
    fieldsA.value(name);
    classValueDcrIdE = epi_dcrId(name.c_str());
  } else {
    fieldsA.value(classValueDcrIdE).text("\n");
  }
}

bool vcl_MultiClassifierModule::canExecute(const ebs_String& commandA) const {
  return commandA == "get number of classes" || commandA == "get class tag" || commandA == "get class type";
}

const void* vcl_MultiClassifierModule::execute(const ebs_String& commandA, const void* argPtrA) {
  if (!canExecute(commandA)) return epi_Module::execute(commandA, argPtrA);
  const bool asksForTag = commandA == "get class tag";
  if (!classifierE) return asksForTag ? "" : nullptr;
  const int32 classes = vcl_attached<vcl_MultiClassifier>(classifierE, kMultiExecute, "classifier").numberOfClasses();
  if (commandA == "get number of classes") {
    *commandResultE = classes;
    return &*commandResultE;
  }
  const int32 index = indexIn(argPtrA);
  checkIndex(index, classes, kMultiExecute);
  if (asksForTag) return classifierE.object<vcl_MultiClassifier>().classTag(index);
  *commandResultE = classType(index);
  return &*commandResultE;
}

int32 vcl_MultiClassifierModule::classType(int32 classIdxA) const {
  int32 type = classIdxA + 0x8000;
  if (!classTypeAssocE) return type;
  const auto& classifier = classifierE.object<vcl_MultiClassifier>();
  checkIndex(classIdxA, classifier.numberOfClasses(),
             "int32 vcl_MultiClassifierModule::classType( int32 classIdxA ) const");
  classTypeAssocE.object<ebs_IntAssoc>().findKey(classifier.classTag(classIdxA), type);
  return type;
}

void vcl_MultiClassifierModule::inProcess() const {
  const auto& classifier =
      vcl_attached<vcl_MultiClassifier>(classifierE, "void vcl_MultiClassifierModule::inProcess() const", "detector");
  epi_CommonDCR& carrier = dcr();
  eim_ImagePtr image;
  ert_TmplPtr<egp_SpatialGraph> graph;
  vcl_getImageGraph(carrier, image, graph, passColorImageE);

  constexpr float kNone = -FLT_MAX;
  int32 classIdx = -1;
  float classValue = kNone;
  ebs_FloatArr scores;
  const float confidence = classifier.process(*image, *graph, scores, &classIdx, &classValue);
  for (const uint32 id : {uint32(epi_CLASS_VALUE), uint32(epi_CLASS_TYPE), kOldClassEntry}) carrier.remove(id);
  if (classValue != kNone) {
    carrier.set<ebs_FloatObj>(epi_CLASS_VALUE).valueE = classValue;
    if (classValueDcrIdE >= 0) carrier.set<ebs_FloatObj>(classValueDcrIdE).valueE = classValue;
  }
  if (classIdx != -1) carrier.set<ebs_IntObj>(epi_CLASS_TYPE).valueE = classType(classIdx);
  auto& info = carrier.set<ebs_ObjectSet>(epi_CLASS_INFO);
  for (int32 i = 0; i < scores.size(); ++i) info.create<ebs_FloatObj>(classType(i)).valueE = scores[i];
  carrier.setConfidence(confidence);
}
