#pragma once

#include "tracking/epi/Module.h"

// Sets, clears or flips bits in the status of carriers, mostly the approved bit, bit 31: ( status & AND ) ^ XOR. It
// also processes carriers that are not approved.
class epi_StatusCnv : public epi_Module {
  ebs_CLASS(epi_StatusCnv);

  epi_StatusCnv() { processApprovedOnlyE = false; }

  void fields(ebs_Fields& fieldsA) override;

  ebs_BitField statusAndE = 0xFFFFFFFF;
  ebs_BitField statusXorE;

 protected:
  void inProcess() const override;
};
