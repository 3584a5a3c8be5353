#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "recognition/vcr/SimCache.h"

// The matrix of all similarities above a threshold among some records. It can be computed in parts, also by other
// processes, each with some of its rows. A row first holds the records before its own alone, and all of them once the
// matrix is complete and made symmetric.
class vcr_ClustererCache : public ebs_Object {
  ebs_CLASS(vcr_ClustererCache);

  // What is read is checked: a part may come from another process.
  void fields(ebs_Fields& fieldsA) override;
  void free() override { *this = vcr_ClustererCache(); }
  // Drops all rows; the skip rule stays. Until the first part arrives, only parts for so many records will be taken;
  // 0 for any number.
  void clear(int32 recordsA = 0);

  // Becomes a part of partsA, which all take about as long.
  void createPartialCache(float thrA, const vcr_CueInfoBase& baseA, int64 partIndexA, int64 partsA);
  // Computes some of the rows that this part holds.
  void createRawCache(float thrA, const vcr_CueInfoBase& baseA, int32 rowOffsA, int32 rowsA);
  // Moves all rows of a part here.
  void mergeFrom(vcr_ClustererCache& partialCacheA);
  bool isComplete() const;
  // Throws when rows are missing.
  void symmetrize();

  int32 rows() const { return rowsE; }
  int32 cachedOffset() const { return cachedOffsetE; }
  int32 cachedRows() const { return cachedRowsE; }
  int64 cachedValues() const { return cachedValuesE; }
  // Of a complete matrix.
  const vcr_IdxSimArr& row(int32 recordA) const { return dataE[recordA]; }

  vcr_SkipRule skipRuleE;

 private:
  void check(ebs_Fields& fieldsA) const;
  void spreadRows();

  int32 rowsE = 0;          // the number of records
  int32 cachedOffsetE = 0;  // the record of the first row here
  int32 cachedRowsE = 0;
  int64 cachedValuesE = 0;  // the number of pairs, once symmetric
  bool mergingE = false;    // there is a place for each record's row
  bool symmetricE = false;
  ebs_ObjectArrOf<vcr_IdxSimArr> dataE;
};
