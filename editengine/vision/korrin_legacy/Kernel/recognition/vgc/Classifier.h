#pragma once

#include "tracking/epi/Module.h"

// Modules that tell to which of two classes a face belongs. They stand behind a landmarker, and leave in epi_CLASS_INFO
// an ebs_ObjectSet with the confidence of each class, an ebs_FloatObj, under 1 and 2.

// Goes by the weighted mean of the scores of several features.
class vgc_Classifier : public epi_Module {
  ebs_CLASS(vgc_Classifier);

  void fields(ebs_Fields& fieldsA) override;

  ebs_ObjectArr genderFeatureArrE;  // objects that are no vgc_Feature have no say
  ebs_FloatArr weightArrE;          // one for each of them, or else all count the same

 protected:
  void inProcess() const override;
};

// Goes by another classifier, whose result is the confidence of the first class.
class vgc_VclClassifier : public epi_Module {
  ebs_CLASS(vgc_VclClassifier);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  void freeWorkMemory() override;

  ebs_ObjectRef binClassifierE;  // a vcl_BinClassifier
  int32 classTypeE = 0;          // 2: its result is that of the second class
  bool passColorImageE = false;

 protected:
  void inProcess() const override;
};
