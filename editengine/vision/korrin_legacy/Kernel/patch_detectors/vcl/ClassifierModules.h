#pragma once

#include "foundation/ebs/ObjectRef.h"
#include "foundation/ert/Scratch.h"
#include "tracking/epi/Module.h"

// Modules that classify the face that the modules before them found.

// The face in a carrier: its image and landmarks, or else those of its stored pre-template. With colorImagePreferredA
// the image is an eim_SegmLCByteImage, when there are colours. Throws when the carrier has neither.
void vcl_getImageGraph(epi_CommonDCR& dcrA, eim_ImagePtr& imagePtrA, ert_TmplPtr<egp_SpatialGraph>& graphPtrA,
                       bool colorImagePreferredA);

// The classifier that a module refers to, as one of the class Type. Throws when there is none or one of another class.
template <class Type>
const Type& vcl_attached(const ebs_ObjectRef& classifierA, const char* signatureA, const char* missingA) {
  if (!classifierA) throw ert_Error("%s:\n%s is missing", signatureA, missingA);
  if (const auto* const classifier = dynamic_cast<const Type*>(classifierA.ptr())) return *classifier;
  throw ert_Error("%s:\nincorrect classifier attached (%s); must be %s", signatureA, classifierA->classId().name(),
                  Type::staticClassId().name());
}

// The set of what is known of a face: an ebs_FloatObj for each name, under epi_ATTRIBUTES. This adds one.
void vcl_setAttribute(epi_CommonDCR& dcrA, const ebs_String& nameA, float valueA);

// Makes a classifier's score the confidence and, under the classifier's tag, an attribute of the face.
//   get class tag    none or an int32, 0     const char*: the classifier's tag, empty without a classifier
class vcl_BinClassifierModule : public epi_Module {
  ebs_CLASS(vcl_BinClassifierModule);

  void fields(ebs_Fields& fieldsA) override;
  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override { return commandA == "get class tag"; }

  ebs_ObjectRef classifierE;  // a vcl_BinClassifier
  bool passColorImageE = false;

 protected:
  void inProcess() const override;
};

// Finds the class of a face. Beside the confidence it leaves
//   epi_CLASS_TYPE     ebs_IntObj: the number of the best class
//   epi_CLASS_VALUE    ebs_FloatObj: such as the age, when the classifier tells one
//   epi_CLASS_INFO     ebs_ObjectSet: the score of each class, an ebs_FloatObj, under its number
// Commands, whose results are valid until the next:
//   get number of classes                    int32; null without a classifier
//   get class tag            int32 index     const char*; empty without a classifier
//   get class type           int32 index     int32, the class's number; null without a classifier
class vcl_MultiClassifierModule : public epi_Module {
  ebs_CLASS(vcl_MultiClassifierModule);

  void fields(ebs_Fields& fieldsA) override;
  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override;

  // The number that stands for a class: the one that its tag has, or else 0x8000 and its index.
  int32 classType(int32 classIdxA) const;

  ebs_ObjectRef classifierE;      // a vcl_MultiClassifier
  ebs_ObjectRef classTypeAssocE;  // an ebs_IntAssoc of tags and numbers, or none
  bool passColorImageE = false;
  int32 classValueDcrIdE = -1;  // where else the class value goes; -1 for nowhere

 protected:
  void inProcess() const override;

 private:
  void valueIdField(ebs_Fields& fieldsA);

  ert_Scratch<int32> commandResultE;
};
