#include "tracking/vde/LocalDetectorSequence.h"

#include <limits>
#include <vector>

#include "foundation/ebs/Fields.h"
#include "foundation/ebs/Limits.h"

namespace {

ets_Float2DVec meanPose(const ebs_ObjectCollection& detectorsA) {
  ets_Float2DVec sum;
  for (int32 i = 0; i < detectorsA.size(); ++i) {
    sum += ebs_cast<vde_LocalDetector>(detectorsA.objectPtr(i), "ets_Float2DVec refPose() const").refPose();
  }
  return detectorsA.size() > 0 ? sum * (1.0 / detectorsA.size()) : sum;
}

struct Result {
  egp_SpatialGraph graph;
  float confidence = 0;
};

Result strongest(std::vector<Result>& resultsA) {
  Result* best = nullptr;
  float confidence = -std::numeric_limits<float>::max();
  for (Result& result : resultsA) {
    if (!(result.confidence > confidence)) continue;
    best = &result;
    confidence = result.confidence;
  }
  return best ? *best : Result{{}, -1};
}

Result appended(const std::vector<Result>& resultsA) {
  Result all = resultsA[0];
  for (size_t i = 1; i < resultsA.size(); ++i) {
    const egp_SpatialGraph& graph = resultsA[i].graph;
    // In a sequence, such arrays could double the nodes until they take all memory.
    if (all.graph.nodeCount() + graph.nodeCount() > ebs_MAX_STEPS) {
      throw ert_Error("vde_LocalDetectorPrlArr: there are too many nodes to append");
    }
    for (int32 j = 0; j < graph.nodeCount(); ++j) all.graph.addNode() = graph.node(j);
    all.confidence += resultsA[i].confidence;
  }
  all.confidence /= resultsA.size();
  return all;
}

Result fused(const std::vector<Result>& resultsA) {
  Result mean;
  mean.graph.principalMatE = ets_Float3DMat();
  std::vector<float> weights;  // of the nodes
  int32 count = 0;
  for (const auto& [graph, confidence] : resultsA) {
    if (!(confidence > 0)) continue;
    ++count;
    mean.confidence += confidence;
    mean.graph.principalMatE += graph.principalMatE * confidence;
    for (int32 i = 0; i < graph.nodeCount(); ++i) {
      const egp_SpatialNode& node = graph.node(i);
      int32 place = mean.graph.nodeIndex(node.idE);
      if (place < 0) {
        place = mean.graph.nodeCount();
        egp_SpatialNode& added = mean.graph.addNode();
        added = node;
        added.posE = {};
        weights.push_back(0);
      }
      mean.graph.node(place).posE += node.posE * confidence;
      weights[place] += confidence;
    }
  }
  if (count == 0) return {{}, -1};
  mean.graph.principalMatE *= 1 / mean.confidence;
  for (int32 i = 0; i < mean.graph.nodeCount(); ++i) mean.graph.node(i).posE *= 1 / weights[i];
  mean.confidence /= count;
  return mean;
}

}  // namespace

void vde_LocalDetectorSequence::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("sequence = ", sequenceE);
}

ets_Float2DVec vde_LocalDetectorSequence::refPose() const { return meanPose(sequenceE); }

float vde_LocalDetectorSequence::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                         egp_SpatialGraph& outGraphA) const {
  egp_SpatialGraph graph = inGraphA;
  float sum = 0;
  for (int32 i = 0; i < sequenceE.size(); ++i) {
    const auto* const detector = dynamic_cast<const vde_LocalDetector*>(sequenceE[i].ptr());
    if (!detector) {
      throw ert_Error("%s:\nsequenceE[%i] is %s (must be vde_LocalDetector)",
                      "float vde_LocalDetectorSequence::process( .... )", i,
                      sequenceE[i] ? sequenceE[i]->classId().name() : "NULL");
    }
    sum += detector->process(imageA, graph, graph);
  }
  outGraphA = graph;
  return sequenceE.size() > 0 ? sum / sequenceE.size() : 0;
}

void vde_LocalDetectorPrlArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("arr = ", arrE);
  fieldsA("fusion method = ", fusionMethodE, 101);
}

ets_Float2DVec vde_LocalDetectorPrlArr::refPose() const {
  return arrE ? meanPose(arrE.object<ebs_ObjectCollection>()) : ets_Float2DVec();
}

float vde_LocalDetectorPrlArr::process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                                       egp_SpatialGraph& outGraphA) const {
  constexpr char kSignature[] =
      "float vde_LocalDetectorPrlArr::process( const eim_Image& imageA, const egp_SpatialGraph& inGraphA, "
      "egp_SpatialGraph& outGraphA ) const";
  const auto* const detectors = dynamic_cast<const ebs_ObjectCollection*>(arrE.ptr());
  if (arrE && !detectors) throw ert_Error("%s:\nwrong array object (%s)", kSignature, arrE->classId().name());
  if (!detectors || detectors->size() == 0) throw ert_Error("%s:\narray is empty", kSignature);

  std::vector<Result> results(detectors->size());
  for (int32 i = 0; i < detectors->size(); ++i) {
    const ebs_ObjectPtr object = detectors->objectPtr(i);
    const auto* const detector = dynamic_cast<const vde_LocalDetector*>(object.ptr());
    if (!detector) {
      throw ert_Error("%s:\narray contains wrong detector object (%s)", kSignature,
                      object ? object->classId().name() : "NULL");
    }
    results[i].confidence = detector->process(imageA, inGraphA, results[i].graph);
  }

  Result result;
  if (fusionMethodE == "" || fusionMethodE == "max conf") {
    result = strongest(results);
  } else if (fusionMethodE == "append nodes") {
    result = appended(results);
  } else if (fusionMethodE == "fuse graphs") {
    result = fused(results);
  } else {
    throw ert_Error("%s:\nUnhandled fusion method '%s'", kSignature, fusionMethodE.c_str());
  }
  if (result.confidence >= 0) {
    outGraphA = result.graph;
    return result.confidence;
  }
  outGraphA = inGraphA;
  return 0;
}
