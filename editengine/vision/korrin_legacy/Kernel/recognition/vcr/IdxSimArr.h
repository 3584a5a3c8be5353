#pragma once

#include "foundation/ebs/Object.h"

// A record, by its position, that is similar to another one.
struct vcr_IdxSim {
  void fields(ebs_Fields& fieldsA) { fieldsA.text("( ").value(idxE).text(", ").value(simE).text(") "); }
  ebs_VALUE_CLASS;

  int32 idxE = -1;
  float simE = 0;
};

// Such records of one other: a row of a sparse matrix of similarities, without the small ones. Or the best ones of
// many, the least of them first.
class vcr_IdxSimArr : public ebs_Object, public ert_TmplArr<vcr_IdxSim> {
  ebs_CLASS(vcr_IdxSimArr);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }

  // The position of the record's pair; size() when there is none.
  int32 find(int32 idxA) const;
  // Makes room for so many pairs.
  void reserve(int32 sizeA);
  // Removes the last pair, which must exist, and returns it.
  vcr_IdxSim pop();

  // Adds a pair to the best sizeA ones, when it is one of them.
  void insertTopN(const vcr_IdxSim& pairA, int32 sizeA);
  // The same for a record that may be there already, with a smaller similarity. Nothing enters an empty array, nor
  // what is no better than the least: whoever fills it from all records, and again once it is empty, misses none.
  void updateTopN(const vcr_IdxSim& pairA, int32 sizeA);

 private:
  void moveUp(int32 positionA);
};
