#include "patch_detectors/vcl/ScorerModule.h"

#include "mathematics/vop/ScriptSclOp.h"
#include "patch_detectors/vcl/ClassifierModules.h"
#include "tracking/vde/RefDistance.h"

namespace {

constexpr char kAttrVec[] =
    "ets_FloatVec vcl_attrVec( const ebs_ObjectSSet& attrSetA, const ebs_ObjectCollection& selectionA )";
constexpr char kInProcess[] = "void vcl_ScorerModule::inProcess() const";

float selected(const ebs_ObjectSSet& attrSetA, const ebs_ObjectSSet& selectionA, int32 indexA) {
  const ebs_String& type = selectionA.toString("type");
  if (!attrSetA.contains(type)) {
    if (selectionA.contains("default")) return selectionA.toFloat("default");
    throw ert_Error(
        "%s:\nSelection '%i': Required attribute '%s' not found.\nThere is pobably a missing module in the preceding "
        "pipeline.\n",
        kAttrVec, indexA, type.c_str());
  }
  const float value = attrSetA.toFloat(type);
  if (!selectionA.contains("map")) return value;
  const ebs_Object& map = *selectionA.objectRef("map");
  if (const auto* const op = dynamic_cast<const ets_ScalarOperator*>(&map)) return op->map(value);
  if (dynamic_cast<const ebs_StringObj*>(&map)) return vop_ScriptSclOp(map).map(value);
  throw ert_Error("%s:\nSelection '%i' (%s): 'map' contains invalid operator (%s)", kAttrVec, indexA, type.c_str(),
                  map.classId().name());
}

// Older models of these traits gave their scores in another scale.
void refuseOldTags(const ebs_ObjectSSet& attrSetA) {
  for (const char* const tag : {"<joy>", "<surprise>", "<sorrow>"}) {
    if (!attrSetA.contains(tag)) continue;
    throw ert_Error(
        "%s:\nThe old tag '%s' was detected. It comes from one of the modules \"BCLjoy_100.emd\", "
        "\"BCLanger_100.emd\", "
        "\"BCLsurprise_100.emd\" or \"BCLsorrow_100.emd\".\nThese files were updated so that they pass their results "
        "correctly to \"CLquality_100\" and its successors.\nPlease ask the support team for the most recent copy.\n",
        kInProcess, tag);
  }
}

}  // namespace

void vcl_getAllAttributes(const epi_CommonDCR& dcrA, ebs_ObjectSSet& outSetA, vde_EulerConvention conventionA) {
  outSetA.clear();
  const auto add = [&](const char* nameA, float valueA) { outSetA.create<ebs_FloatObj>(nameA).valueE = valueA; };
  if (dcrA.contains(epi_MAIN_SPATIAL_GRAPH)) {
    const egp_SpatialGraph& graph = dcrA.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
    const ets_Float3DVec pose = vde_poseVec(graph.principalMatE, conventionA);
    add("tilt", pose.x);
    add("pan", pose.y);
    add("roll", pose.z);
    const float eyeDistance = vde_RefDistance(0, 1, 0).distance(graph);
    if (eyeDistance >= 0) add("eye-dist", eyeDistance);
  }
  if (dcrA.contains(epi_LIGHT_INFO)) {
    const auto& light = dcrA.object<ebs_FloatArr>(epi_LIGHT_INFO);
    if (light.size() < 4) {
      throw ert_Error("%s:\ninvalid light vector",
                      "void vcl_getAllAttributes( const epi_CommonDCR& dcrA, ebs_ObjectSSet& outSetA, "
                      "vde_EulerConvention conventionA )");
    }
    add("light-x", light[0]);
    add("light-y", light[1]);
    add("light-z", light[2]);
    add("light-a", light[3]);
  }
  if (dcrA.contains(epi_AGE)) add("age", dcrA.object<ebs_FloatObj>(epi_AGE).valueE);
  if (dcrA.contains(epi_ATTRIBUTES)) outSetA.copyFrom(dcrA.object<ebs_ObjectSSet>(epi_ATTRIBUTES));
}

ets_FloatVec vcl_attrVec(const ebs_ObjectSSet& attrSetA, const ebs_ObjectCollection& selectionA) {
  ets_FloatVec vec(selectionA.size());
  for (int32 i = 0; i < vec.size(); ++i) {
    const ebs_ObjectPtr object = selectionA.objectPtr(i);
    const auto* const selection = dynamic_cast<const ebs_ObjectSSet*>(object.ptr());
    if (!selection) throw ert_Error("%s:\nselection '%i' must be ebs_ObjectSSet", kAttrVec, i);
    vec[i] = selected(attrSetA, *selection, i);
  }
  return vec;
}

void vcl_ScorerModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("attr selection = ", attrSelectionE);
    fieldsA("scalar map =     ", scalarMapE);
    fieldsA("score tag = ", scoreTagE);
  });
}

void vcl_ScorerModule::inProcess() const {
  const auto* const selection = dynamic_cast<const ebs_ObjectCollection*>(attrSelectionE.ptr());
  if (!selection) throw ert_Error("%s:\nmissing or invalid attrSelectionE", kInProcess);
  const auto* const map = dynamic_cast<const ets_ScalarMap*>(scalarMapE.ptr());
  if (!map) throw ert_Error("%s:\nmissing or invalid scalarMapE", kInProcess);
  epi_CommonDCR& carrier = dcr();
  ebs_ObjectSSet attributes;
  vcl_getAllAttributes(carrier, attributes, vde_ROLL_PAN_TILT);
  refuseOldTags(attributes);
  const float score = map->map(vcl_attrVec(attributes, *selection));
  carrier.setConfidence(score);
  if (scoreTagE.length() > 0) vcl_setAttribute(carrier, scoreTagE, score);
}
