#include "patch_detectors/vcl/Switch.h"

#include "patch_detectors/vcl/BinClassifier.h"

namespace {

constexpr char kOfGraph[] = "int32 vcl_BinSwitch::process( const egp_SpatialGraph& graphA ) const";
constexpr char kOfImage[] =
    "int32 vcl_BinSwitch::process( const eim_Image& imageA, const egp_SpatialGraph& graphA ) const";

// The processor when it is a switch, otherwise null.
const vcl_Switch* switchIn(const ebs_ObjectRef& processorA, const char* signatureA) {
  if (!processorA) throw ert_Error("%s:\nprocessor is missing", signatureA);
  return dynamic_cast<const vcl_Switch*>(processorA.ptr());
}

[[noreturn]] void refuseProcessor(const ebs_ObjectRef& processorA, const char* signatureA) {
  throw ert_Error("%s:\nunhandled processor '%s'", signatureA, processorA->classId().name());
}

}  // namespace

int32 vcl_Switch::process(const egp_SpatialGraph&) const {
  throw ert_Error("%s:\nfunction is not available in %s",
                  "int32 vcl_Switch::process( const egp_SpatialGraph& graphA ) const", classId().name());
}

void vcl_BinSwitch::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("processor = ", processorE);
  fieldsA("decision =  ", decisionE);
}

int32 vcl_BinSwitch::process(const egp_SpatialGraph& graphA) const {
  const vcl_Switch* const processor = switchIn(processorE, kOfGraph);
  if (!processor) refuseProcessor(processorE, kOfGraph);
  return processor->process(graphA) == ebs_round(decisionE);
}

int32 vcl_BinSwitch::process(const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  if (const vcl_Switch* const processor = switchIn(processorE, kOfImage)) {
    return processor->process(imageA, graphA) == ebs_round(decisionE);
  }
  const auto* const classifier = dynamic_cast<const vcl_BinClassifier*>(processorE.ptr());
  if (!classifier) refuseProcessor(processorE, kOfImage);
  return classifier->process(imageA, graphA) >= decisionE;
}
