#pragma once

#include "foundation/ebs/ObjectSets.h"
#include "mathematics/ets/Maps.h"
#include "recognition/vcv/Model.h"
#include "recognition/vmm/ModelSimMap.h"

// A template, and how much it counts.
class vmm_WgtCue : public ebs_Object {
  ebs_CLASS(vmm_WgtCue);

  vmm_WgtCue() = default;
  vmm_WgtCue(const evc_Cue& cueA, double weightA) : cueE(cueA), weightE(weightA) {}

  void fields(ebs_Fields& fieldsA) override;

  ebs_RefTo<evc_Cue> cueE;
  double weightE = 1;
};

// The weighted templates of a person.
class vmm_WgtModel : public vcv_Model {
  ebs_CLASS(vmm_WgtModel);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { wgtCueSetE.free(); }

  int32 numberOfEntries() const override { return wgtCueSetE.size(); }
  const ebs_String& key(int32 indexA) const override { return wgtCueSetE.keys()[indexA]; }
  const evc_Cue& cue(int32 indexA) const override { return *entry(indexA).cueE; }
  const evc_Cue& cue(const ebs_String& keyA) const override {
    return *wgtCueSetE.objectRef(keyA).object<vmm_WgtCue>().cueE;
  }
  bool contains(const ebs_String& keyA) const override { return wgtCueSetE.contains(keyA); }
  int32 index(const ebs_String& keyA) const override { return wgtCueSetE.index(keyA); }
  void remove(const ebs_String& keyA) override;
  void remove(int32 indexA) override;
  // An entry keeps its weight; that of a new one is 1.
  void set(const ebs_String& keyA, const evc_Cue& cueA) override;
  void set(const ebs_String& keyA, const vmm_WgtCue& wgtCueA) { wgtCueSetE.put(keyA, wgtCueA); }

  // In the order of the entries. The second throws for another number of weights.
  ets_DoubleVec wgtVec() const;
  void wgtVec(const ets_DoubleVec& vecA);
  // The entry that counts least; the first of equal ones. There must be one.
  int32 weakest() const;
  const vmm_WgtCue& entry(int32 indexA) const { return wgtCueSetE[indexA].object<vmm_WgtCue>(); }

 private:
  ebs_ObjectSSet wgtCueSetE;  // of vmm_WgtCue
};

// Compares with the weighted power mean of the similarities to the templates, so that the most alike count most. A new
// template counts the more, the more it is expected to tell.
class vmm_WgtModelManager : public vcv_ModelManager {
  ebs_CLASS(vmm_WgtModelManager);

  vmm_WgtModelManager() { modelSimMapE.share(ert_make<vmm_ModelSimMap>()); }

  void fields(ebs_Fields& fieldsA) override;
  void free() override;

  const ebs_ClassId& modelClass() const override { return vmm_WgtModel::staticClassId(); }
  void setRelator(const evc_Relator& relatorA) override { relatorE = relatorA; }
  void setMaxModelSize(int32 sizeA) override { maxSizeE = sizeA; }
  int32 getMaxModelSize() const override { return maxSizeE; }

  float compare(const evc_Cue& cueA, const vcv_Model& modelA) const override;
  float compare(const vcv_Model& model1A, const vcv_Model& model2A) const override;
  using vcv_ModelManager::accept;
  // A full model takes a template under a new key only in the place of one that counts less.
  bool accept(const ebs_String& keyA, const evc_Cue& cueA, vcv_Model& modelA) const override;
  // Lowers the similarity to the target by other weights; a single template can't.
  bool reject(const evc_Cue& cueA, vcv_Model& modelA) const override;
  bool shrink(int32 sizeA, vcv_Model& modelA) const override;

  // The mean before its root is taken and it is calibrated.
  float rawSim(const evc_Cue& cueA, const vcv_Model& modelA) const;
  // What the weight of a new template is found from: powers of its score, then moments of its similarities to the
  // model.
  ets_FloatVec infoVec(const evc_Cue& cueA, const vcv_Model& modelA) const;

  ebs_RefTo<evc_Relator> relatorE;
  float normExpE = 32;  // of the power mean
  int32 maxSizeE = 100;
  ebs_ObjectRef rejectTargetSimE;  // an ebs_FloatObj, or an ets_ScalarOperator of the present similarity
  ebs_FloatArr scorePowArrE;
  ebs_FloatArr simPowMomentsE;       // 0 is the geometric mean
  float wgtBaseE = 2;                // the weight is a power of this
  ebs_ObjectISet infoTargetMapSetE;  // under the sizes of models, ets_ScalarMaps from the info vector to the exponent
  ebs_RefTo<vmm_ModelSimMap> modelSimMapE;
  float defaultScoreE = 0.85f;  // of templates without one
  ebs_RefTo<ets_FlagOperator> scoreAcceptFilterE;

 private:
  float score(const evc_Cue& cueA) const { return cueA.score() > 0 ? cueA.score() : defaultScoreE; }
  double weight(const evc_Cue& cueA, const vmm_WgtModel& modelA) const;
  double powSim(const evc_Cue& cue1A, const evc_Cue& cue2A) const;
  float calibrated(double rawSimA, double sizeA) const;
};
