#include "cues/enn/FastMlpNet.h"

#include "mathematics/ets/Vectors.h"

namespace {

// Returns the weights behind those of the layer.
const float* recallLayer(const float* weightsA, const ebs_FloatArr& inArrA, ebs_FloatArr& outArrA) {
  const int32 inputs = inArrA.size(), outputs = outArrA.size();
  const auto node = [=](int32 j) { return weightsA + int64(j) * (inputs + 1); };
  ets_rowsTimesVector(node, outputs, inArrA.data(), inputs, outArrA.data());
  for (int32 j = 0; j < outputs; ++j) outArrA[j] = ebs_fastFermi(outArrA[j] - node(j)[inputs]);
  return node(outputs);
}

const float* copyNodes(const float* weightsA, int32 inputsA, ert_TmplArr<enn_MlpNode>& nodesA) {
  for (enn_MlpNode& node : nodesA) {
    node.weightArrE.size(inputsA);
    std::copy_n(weightsA, inputsA, node.weightArrE.begin());
    node.thresholdE = weightsA[inputsA];
    weightsA += inputsA + 1;
  }
  return weightsA;
}

}  // namespace

void enn_FastMlpNet::fields(ebs_Fields& fieldsA) {
  if (fieldsA.reading()) {
    const ebs_ClassId cid = ebs_ClassId().peek(fieldsA.in());
    if (cid == enn_MlpNet::staticClassId()) {
      enn_MlpNet net;
      net.read(fieldsA.in());
      return import(net);
    }
    if (!(cid == staticClassId())) {
      fieldsA.error("esm_InStream& enn_FastMlpNet::read( esm_InStream& inA ): cannot read object '%s'", cid.name());
    }
  }
  enn_Net::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("in nodes =     ", inNodesE);
  fieldsA("hidden nodes = ", hiddenNodesE);
  fieldsA("out nodes =    ", outNodesE);
  fieldsA("weight arr =   ", weightArrE);
  if (fieldsA.writing()) return;
  const int64 weights = hiddenNodesE * (int64(inNodesE) + 1) + outNodesE * (int64(hiddenNodesE) + 1);
  if (inNodesE < 0 || hiddenNodesE < 0 || outNodesE < 0 || weightArrE.size() != weights) {
    fieldsA.error("a network of %i, %i and %i nodes has %i weights", inNodesE, hiddenNodesE, outNodesE,
                  weightArrE.size());
  }
  hiddenArrE.size(hiddenNodesE);
  outArrE.size(outNodesE);
}

const ebs_FloatArr& enn_FastMlpNet::recall(const ebs_Object& inObjA) const {
  const auto* const inArr = dynamic_cast<const ebs_FloatArr*>(&inObjA);
  if (!inArr || inArr->size() != inNodesE) {
    throw ert_Error("enn_FastMlpNet: the input is no ebs_FloatArr of %i elements", inNodesE);
  }
  recallLayer(recallLayer(weightArrE.data(), *inArr, hiddenArrE), hiddenArrE, outArrE);
  return outArrE;
}

const ebs_FloatArr& enn_FastMlpNet::learn(const ebs_Object&, const ebs_FloatArr&, const enn_LearnParam&) {
  throw ert_Error(
      "enn_FastMlpNet::learn( const ebs_Object& inObjA const ebs_FloatArr& refArrA, const enn_LearnParam& learnParamA "
      ")this network cannot be trained");
}

float enn_FastMlpNet::learn(const ebs_Object&, float, const enn_LearnParam&) {
  throw ert_Error(
      "enn_FastMlpNet::learn( const ebs_Object& inObjA float refActivityA, const enn_LearnParam& learnParamA ): this "
      "network cannot be trained");
}

bool enn_FastMlpNet::convertFrom(const ebs_Object& objectA) {
  const auto* const net = dynamic_cast<const enn_MlpNet*>(&objectA);
  if (net) import(*net);
  return net;
}

void enn_FastMlpNet::import(const enn_MlpNet& netA) {
  if (netA.layerCount() != 2) {
    throw ert_Error("enn_FastMlpNet: the network has %i layers; exactly 2 layers are required", netA.layerCount());
  }
  ebs_FloatArr weights;
  for (int32 i = 0; i < 2; ++i) {
    if (netA.layer(i).nodes().size() == 0) throw ert_Error("enn_FastMlpNet: layer %i of the network has no weights", i);
    for (const enn_MlpNode& node : netA.layer(i).nodes()) {
      weights.append(node.weightArrE);
      weights.append(node.thresholdE);
    }
  }
  weightArrE = std::move(weights);
  inNodesE = netA.inNodes();
  hiddenNodesE = netA.layer(0).outNodes();
  outNodesE = netA.outNodes();
  hiddenArrE.size(hiddenNodesE);
  outArrE.size(outNodesE);
}

enn_MlpNet enn_FastMlpNet::mlpNet() const {
  ert_TmplArr<enn_MlpNode> hidden(hiddenNodesE), out(outNodesE);
  copyNodes(copyNodes(weightArrE.data(), inNodesE, hidden), hiddenNodesE, out);
  enn_MlpNet net(inNodesE, {});
  net.append(enn_MlpLayer(inNodesE, hidden));
  net.append(enn_MlpLayer(hiddenNodesE, out));
  return net;
}

bool enn_FastMlpNet::draw(const egr_Graphics& graphicsA, const ets_IntRect& rectA) const {
  const enn_MlpNet net = mlpNet();
  net.paint(graphicsA, rectA.vecMin.x, rectA.vecMin.y, rectA.width(), rectA.height());
  return true;
}
