#include "cues/enn/LearnParam.h"

void enn_LearnParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
}

void enn_MlpLearnParam::fields(ebs_Fields& fieldsA) {
  enn_LearnParam::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("learn factor =     ", learnFactorE);
  fieldsA("decay factor =    ", decayFactorE);
  fieldsA("momentum factor = ", momentumFactorE);
}

void enn_TrainParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(101, staticClassId());
  fieldsA("no improve epochs = ", noImproveEpochsE);
  fieldsA("max epochs =        ", maxEpochsE);
  fieldsA("min error =         ", minErrorE);
  fieldsA("test fraction =     ", testFractionE, 101);
  fieldsA("shuffle =           ", shuffleE, 101);
}

void enn_ActivityScheme::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.namedVersion(100, staticClassId());
  fieldsA("pos distance =    ", posDistanceE);
  fieldsA("neg distance =    ", negDistanceE);
  fieldsA("pattern type =    ", patternTypeE);
  fieldsA("positions =        ", positionsE);
  fieldsA("border distance = ", borderDistanceE);
}
