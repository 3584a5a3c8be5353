#include "cues/enn/BoostedClassifier.h"

namespace {

// Whether the network decides each sample as its reference does.
ebs_BoolArr findHits(const enn_Net& netA, const ebs_Object& inObjA, const ebs_FloatArr& refActivityArrA) {
  ebs_BoolArr hits(refActivityArrA.size());
  for (int32 j = 0; j < hits.size(); ++j) {
    hits[j] = (netA.floatRecall(enn_getElement(inObjA, j)) > 0.5f) == (refActivityArrA[j] > 0.5f);
  }
  return hits;
}

float weightedError(const ebs_BoolArr& hitArrA, const ebs_FloatArr& weightArrA) {
  double error = 0;
  for (int32 j = 0; j < hitArrA.size(); ++j) error += hitArrA[j] ? 0 : weightArrA[j];
  return static_cast<float>(error);
}

void divideBySum(ebs_FloatArr& weightArrA) {
  const float sum = weightArrA.sum();
  if (sum == 0) return;
  for (float& weight : weightArrA) weight /= sum;
}

}  // namespace

void enn_AdaBoostParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("max classifiers =  ", maxClassifiersE);
  fieldsA("min weight =       ", minWeightE);
  fieldsA("seed network =     ", seedNetworkE);
  fieldsA("seed learn param = ", seedLearnParamE);
}

void enn_BoostedClassifier::fields(ebs_Fields& fieldsA) {
  enn_Net::fields(fieldsA);
  fieldsA.namedVersion(101, staticClassId());
  if (fieldsA.reading() && fieldsA.version() < 101) {  // these streams lost what was learnt
    classifierArrE.clear();
    weightArrE.clear();
    return;
  }
  fieldsA("classifier arr = ", classifierArrE);
  fieldsA("weight arr =     ", weightArrE);
  if (fieldsA.writing()) return;
  if (classifierArrE.size() != weightArrE.size()) {
    fieldsA.error("%i networks have %i weights", classifierArrE.size(), weightArrE.size());
  }
  for (int32 i = 0; i < classifierArrE.size(); ++i) {
    if (!classifierArrE.ptr(i)) fieldsA.error("network %i is missing", i);
  }
}

float enn_BoostedClassifier::floatRecall(const ebs_Object& inObjA) const {
  float score = 0;
  for (int32 i = 0; i < classifierArrE.size(); ++i) {
    if (classifierArrE[i].floatRecall(inObjA) > 0.5f) score += weightArrE[i];
  }
  return score;
}

float enn_BoostedClassifier::batchLearn(const ebs_Object& inObjA, const ebs_FloatArr& refActivityArrA,
                                        const enn_AdaBoostParam& paramA) {
  const int32 positives = refActivityArrA.countGreater(0.5f), negatives = refActivityArrA.size() - positives;
  ebs_FloatArr weights(refActivityArrA.size());
  for (int32 j = 0; j < weights.size(); ++j) {
    weights[j] = 0.5f / (refActivityArrA[j] > 0.5f ? positives : negatives);
  }
  return batchLearn(inObjA, refActivityArrA, weights, paramA);
}

float enn_BoostedClassifier::batchLearn(const ebs_Object& inObjA, const ebs_FloatArr& refActivityArrA,
                                        const ebs_FloatArr& weightArrA, const enn_AdaBoostParam& paramA) {
  if (weightArrA.size() != refActivityArrA.size()) {
    throw ert_RangeError("enn_BoostedClassifier: there are %i weights for %i samples", weightArrA.size(),
                         refActivityArrA.size());
  }
  enn_BoostedClassifier trained;
  ebs_FloatArr sampleWeights = weightArrA;
  while (trained.classifierCount() < paramA.maxClassifiersE) {
    ebs_RefTo<enn_Net> net = paramA.seedNetworkE;
    net->batchLearn(inObjA, refActivityArrA, sampleWeights, *paramA.seedLearnParamE);
    const ebs_BoolArr hits = findHits(*net, inObjA, refActivityArrA);
    // A network without errors would outvote all others for ever.
    const float error = std::max(weightedError(hits, sampleWeights), 1e-6f);
    const float weight = 0.5f * std::log((1 - error) / error);
    if (!(weight >= paramA.minWeightE)) break;
    trained.classifierArrE.append(*net);
    trained.weightArrE.append(weight);
    for (int32 j = 0; j < sampleWeights.size(); ++j) sampleWeights[j] *= std::exp(hits[j] ? -weight : weight);
    divideBySum(sampleWeights);
  }
  divideBySum(trained.weightArrE);
  *this = trained;
  return weightedError(findHits(*this, inObjA, refActivityArrA), weightArrA);
}
