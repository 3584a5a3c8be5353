#include "cues/enn/MlpNet.h"

#include "cues/enn/BatchLearning.h"
#include "foundation/ebs/Limits.h"

namespace {

const ebs_FloatArr& inputArr(const ebs_Object& inObjA, const char* signatureA) {
  const auto* const inArr = dynamic_cast<const ebs_FloatArr*>(&inObjA);
  if (!inArr) throw ert_Error("%sinObjA '%s' mut be ebs_FloatArr", signatureA, inObjA.classId().name());
  return *inArr;
}

}  // namespace

enn_MlpNet::enn_MlpNet(int32 inNodesA, std::initializer_list<int32> layersA) : inNodesE(inNodesA) {
  int32 inputs = inNodesA;
  for (const int32 nodes : layersA) {
    append(enn_MlpLayer(inputs, nodes));
    inputs = nodes;
  }
}

void enn_MlpNet::append(const enn_MlpLayer& layerA) {
  const int32 inputs = layerCount() > 0 ? outNodes() : inNodesE;
  if (layerA.inNodes() != inputs) {
    throw ert_RangeError("enn_MlpNet: layer %i has %i inputs in place of %i", layerCount(), layerA.inNodes(), inputs);
  }
  layerArrE.append(layerA);
}

// innodes = 2
// layer 0: enn_MlpLayer ...
// layer 1: prenatal 3 nodes
// end_of_list
void enn_MlpNet::fields(ebs_Fields& fieldsA) {
  enn_Net::fields(fieldsA);
  fieldsA.version(101, staticClassId());
  fieldsA("innodes = ", inNodesE);
  const int32 layers = fieldsA.isText() ? layerCount() : fieldsA.count("", layerCount());
  if (fieldsA.writing()) {
    for (int32 i = 0; i < layers; ++i) layerFields(fieldsA, i);
    fieldsA.text("end_of_list\n");
    return;
  }
  layerArrE.clear();
  double weights = 0;  // that the first use will make
  while (fieldsA.isText() ? !fieldsA.in().check("end_of_list") : layerCount() < layers) {
    layerFields(fieldsA, layerCount());
    const enn_MlpLayer& last = layer(layerCount() - 1);
    if (last.nodes().size() == 0) weights += (last.inNodes() + 1.0) * last.outNodes();
    if (weights > ebs_MAX_PIXELS / 4) fieldsA.error("the layers need %.0f weights", weights);
  }
}

void enn_MlpNet::layerFields(ebs_Fields& fieldsA, int32 indexA) {
  int32 index = indexA;
  if (fieldsA.isText()) fieldsA.text("layer ").value(index).text(": ");
  if (fieldsA.reading()) {
    enn_MlpLayer layer;
    if (fieldsA.isText() && fieldsA.in().check("prenatal")) {
      int32 nodes = 0;
      fieldsA.value(nodes).text("nodes");
      if (nodes < 0) fieldsA.error("there are no layers of %i nodes", nodes);
      layer = enn_MlpLayer(indexA > 0 ? outNodes() : inNodesE, nodes);
    } else {
      fieldsA.value(layer);
    }
    append(layer);
  } else if (fieldsA.isText() && layer(indexA).nodes().size() == 0) {
    int32 nodes = layer(indexA).outNodes();
    fieldsA.text("prenatal ").value(nodes).text(" nodes \n");
  } else {
    fieldsA.value(layerArrE[indexA]);
  }
}

const ebs_FloatArr& enn_MlpNet::recall(const ebs_Object& inObjA) const {
  constexpr char kSignature[] = "const ebs_FloatArr& enn_MlpNet::recall( const ebs_Object& inObjA ) const: ";
  if (layerCount() == 0) throw ert_Error("%snetwork has no layers", kSignature);
  if (outNodes() == 0) throw ert_Error("%snetwork no output nodes specified (probalby untrained)", kSignature);
  const ebs_FloatArr* activities = &inputArr(inObjA, kSignature);
  if (inNodesE == 0) {
    layerArrE[0].inNodes(activities->size());
    inNodesE = activities->size();
  }
  for (const enn_MlpLayer& layer : layerArrE) activities = &layer.recall(*activities);
  return *activities;
}

const ebs_FloatArr& enn_MlpNet::learn(const ebs_Object& inObjA, const ebs_FloatArr& refArrA,
                                      const enn_LearnParam& learnParamA) {
  constexpr char kSignature[] =
      "enn_MlpNet::learn( const ebs_Object& inObjA const ebs_FloatArr& refArrA, const enn_LearnParam& learnParamA )";
  const ebs_FloatArr& inArr = inputArr(inObjA, kSignature);
  if (layerCount() > 0 && outNodes() == 0) layerArrE[layerCount() - 1].outNodes(refArrA.size());
  const ebs_FloatArr& activities = recall(inArr);
  if (refArrA.size() != activities.size()) {
    throw ert_Error("%srefArrA.size() = '%i' differs from number of output nodes %i", kSignature, refArrA.size(),
                    activities.size());
  }
  ebs_FloatArr errors = refArrA;
  for (int32 i = 0; i < errors.size(); ++i) errors[i] -= activities[i];
  adapt(inArr, errors, learnParamA);
  return activities;
}

float enn_MlpNet::learn(const ebs_Object& inObjA, float refActivityA, const enn_LearnParam& learnParamA) {
  constexpr char kSignature[] =
      "enn_MlpNet::learn( const ebs_Object& inObjA float refActivityA, const enn_LearnParam& learnParamA )";
  const ebs_FloatArr& inArr = inputArr(inObjA, kSignature);
  if (outNodes() > 1) throw ert_Error("%s: number of output nodes '%i' is not 1", kSignature, outNodes());
  return learn(inArr, ebs_FloatArr{refActivityA}, learnParamA)[0];
}

// From the last layer to the first, each hands down by how much its inputs were wrong.
void enn_MlpNet::adapt(const ebs_FloatArr& inArrA, const ebs_FloatArr& errorArrA, const enn_LearnParam& learnParamA) {
  const auto* const learnParam = dynamic_cast<const enn_MlpLearnParam*>(&learnParamA);
  if (!learnParam) {
    throw ert_Error(
        "enn_MlpNet::adapt( const ebs_FloatArr& inArrA, const ebs_FloatArr& bpArrA, const enn_LearnParam& learnParamA "
        "): learnParamA '%s' is of wrong type",
        learnParamA.classId().name());
  }
  const ebs_FloatArr* errors = &errorArrA;
  for (int32 i = layerCount() - 1; i > 0; --i) {
    const ebs_FloatArr& inputErrors = layerArrE[i].inputErrors(*errors);
    layerArrE[i].adapt(layerArrE[i - 1].activities(), *errors, *learnParam);
    errors = &inputErrors;
  }
  layerArrE[0].adapt(inArrA, *errors, *learnParam);
}

float enn_MlpNet::batchLearn(const ebs_Object& inObjA, const ebs_FloatArrArr& refArrArrA,
                             const ebs_FloatArr& weightArrA, const enn_LearnParam& learnParamA) {
  return enn_learnBatch(*this, inObjA, refArrArrA, weightArrA, learnParamA);
}

float enn_MlpNet::batchLearn(const ebs_Object& inObjA, const ebs_FloatArr& refActivityArrA,
                             const ebs_FloatArr& weightArrA, const enn_LearnParam& learnParamA) {
  return enn_learnBatch(*this, inObjA, refActivityArrA, weightArrA, learnParamA);
}

bool enn_MlpNet::draw(const egr_Graphics& graphicsA, const ets_IntRect& rectA) const {
  // One layer below the other.
  for (int32 i = 0; i < layerCount(); ++i) {
    const int32 top = rectA.height() * i / layerCount(), bottom = rectA.height() * (i + 1) / layerCount();
    layer(i).paint(graphicsA, rectA.vecMin.x, rectA.vecMin.y + top, rectA.width(), bottom - top);
  }
  return true;
}
