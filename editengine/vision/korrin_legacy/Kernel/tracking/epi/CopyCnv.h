#pragma once

#include "tracking/epi/Module.h"

// Copies, shares and removes entries of carriers, one action after the other. In text:
//   copy      epi_MAIN_BYTE_IMAGE  to epi_TEMP_IMAGE
//   reference epi_MAIN_BYTE_IMAGE  to epi_USER1
//   remove    epi_MAIN_BYTE_IMAGE
//   end_of_list
class epi_CopyCnv : public epi_Module {
  ebs_CLASS(epi_CopyCnv);

  epi_CopyCnv() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;
  void free() override { actionsE.clear(); }

  enum ActionType : int32 { COPY = 1, REFERENCE = 2 };
  struct Action {
    void fields(ebs_Fields& fieldsA);
    ebs_VALUE_CLASS;

    ActionType type = COPY;
    epi_DCRID source = epi_UNUSED;
    epi_DCRID destination = epi_UNUSED;  // unused: removes the source
  };

  ert_TmplArr<Action> actionsE;

 protected:
  void inProcess() const override;
};
