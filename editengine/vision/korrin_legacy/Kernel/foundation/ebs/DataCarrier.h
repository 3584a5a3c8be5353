#pragma once

#include "foundation/ebs/Values.h"

// The base of what processing modules pass along: a status word, whose other bits belong to the derived classes.
class ebs_DataCarrier : public ebs_Object {
  ebs_CLASS(ebs_DataCarrier);

  ebs_DataCarrier() = default;
  // The copy starts with status 0.
  ebs_DataCarrier(const ebs_DataCarrier& carrierA) : ebs_Object(carrierA) {}
  ebs_DataCarrier& operator=(const ebs_DataCarrier&) = default;

  void fields(ebs_Fields& fieldsA) override;

  // Whether the carrier holds a result that the last module accepted.
  bool approved() const { return statusE & kApproved; }
  // Takes the other carrier's status, with its approval also noted in bit 30: clear when approved.
  void inheritStatus(const ebs_DataCarrier& carrierA);

 protected:
  static constexpr uint32 kApproved = 0x80000000;

  ebs_BitField statusE;
};
