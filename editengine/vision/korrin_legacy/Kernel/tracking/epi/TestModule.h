#pragma once

#include <deque>
#include <functional>

#include "tracking/epi/Module.h"

// For tests: a module that does what it is told.
class epi_TestModule : public epi_Module {
 public:
  using Step = std::function<void(epi_CommonDCR& carrierA)>;

  // Does a step for each carrier that comes in.
  static ert_TmplPtr<epi_TestModule> processor(Step stepA) {
    const auto module = ert_make<epi_TestModule>();
    module->processE = std::move(stepA);
    return module;
  }

  // Finds something with each of these confidences in every image. What has confidence 0 is not approved.
  static ert_TmplPtr<epi_TestModule> finder(std::deque<float> confidencesA) {
    const auto module = ert_make<epi_TestModule>();
    module->confidencesE = std::move(confidencesA);
    return module;
  }

  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override {
    lastCommandE = commandA;
    return argPtrA;
  }
  bool canExecute(const ebs_String& commandA) const override { return commandA == knownCommandE; }

  ebs_String knownCommandE = "?";
  ebs_String lastCommandE;
  mutable int32 runsE = 0;

 protected:
  void inProcess() const override {
    ++runsE;
    if (processE) processE(dcr());
    leftE = confidencesE;
    entriesE.share(dcr().entries());
  }
  void outProcess() const override {
    if (confidencesE.empty()) return;
    if (leftE.empty()) return dcr().setApproved(false);
    dcr().beginResult(entriesE);
    dcr().setConfidence(leftE.front());
    dcr().setApproved(leftE.front() > 0);
    dcr().set(epi_TOOLKIT_BOUNDING_BOX, ets_FloatRect(0, 0, leftE.front(), 1));
    leftE.pop_front();
  }
  void dropResults() const override { leftE.clear(); }

 private:
  Step processE;
  std::deque<float> confidencesE;
  mutable std::deque<float> leftE;
  mutable ebs_ObjectSet entriesE;
};
