#pragma once

#include "foundation/ert/Scratch.h"
#include "foundation/ert/TmplList.h"
#include "tracking/epi/Module.h"
#include "tracking/epi/SharedItems.h"

// A pipeline of modules as one module: what a model file usually is. By mode, the members work one after the other on
// the same carrier, or each tries its luck on a copy and the best result counts.
//
// Like a detector, a list hands out every result of an image, one for each out(): the first that comes through the
// whole chain, then the others that its members have left. A result that a member refuses is skipped. When several
// members compete, the results are those of the winner.
//
// A command goes to the member that knows it; it throws when there are several.
//
// Also takes the modules in an ebs_ObjectFList or ebs_ObjectList. In text:
//   epi_ModuleList epi_Module version = 2.01 ... epi_ModuleList version = 2.01
//   module list mode = epi_SEQUENTIAL_PROCESSING
//   vde_DetectorModule ...
//   "landmarker.txt"
//   end_of_list
//   shared item manager = epi_SharedItemManager ...
// or epi_ModuleList via "list.txt".
class epi_ModuleList : public epi_Module {
  ebs_CLASS(epi_ModuleList);

  epi_ModuleList() = default;
  epi_ModuleList(const epi_ModuleList& listA) : epi_Module() { *this = listA; }
  ~epi_ModuleList() override { free(); }
  epi_ModuleList& operator=(const epi_ModuleList& listA);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;
  // Removes all members.
  void free() override;
  void freeWorkMemory() override;

  int32 size() const { return membersE.size(); }
  // Both throw when there is no such member.
  epi_Module& module(int32 indexA);
  const epi_Module& module(int32 indexA) const;
  // Each puts a module in front of the one at indexA, or behind all at size(): a new one of the class, a copy, or this
  // very one, which must not belong to another list.
  epi_Module& insert(int32 indexA, const ebs_ClassId& classIdA);
  epi_Module& insert(int32 indexA, const epi_Module& moduleA);
  epi_Module& insert(int32 indexA, const epi_ModulePtr& modulePtrA);

  // A source when the first member is one, otherwise a sink when the last one is.
  epi_DataFlowType dataFlowType() const override;
  void reset() override;
  void setGraphicsPtr(const egr_GraphicsPtr& graphicsPtrA) override;

  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  ebs_ObjectPtr execute(const ebs_String& commandA, const ebs_ObjectList& objectListA) override;
  bool canExecute(const ebs_String& commandA) const override;

  ebs_ObjectPtr sharedObject(const ebs_String& nameA) const override;

  epi_ModuleListMode modeE = epi_SEQUENTIAL_PROCESSING;
  epi_SharedItemManager sharedItemsE;

 protected:
  void inProcess() const override;
  void outProcess() const override;
  void dropResults() const override { progressE.reset(); }
  bool convertFrom(const ebs_Object& objectA) override;

 private:
  // How far the results of the last image have been handed out.
  struct Progress {
    enum { NOTHING, FIRST_RESULT, MORE_RESULTS } next = NOTHING;
    epi_ModulePtr winner;  // of members that compete
  };

  void readMembers(esm_InStream& inA);
  bool readOtherForm(esm_InStream& inA);
  // The one member that knows the command, or null.
  epi_Module* executor(const ebs_String& commandA, const char* signatureA) const;
  void runInSequence(epi_CommonDCR& carrierA) const;
  void selectBest(epi_CommonDCR& carrierA) const;
  void selectBestCopy(epi_CommonDCR& carrierA) const;
  bool nextResult(int32 indexA, epi_CommonDCR& carrierA) const;

  ert_TmplList<epi_ModulePtr> membersE;
  mutable ert_Scratch<Progress> progressE;
};
