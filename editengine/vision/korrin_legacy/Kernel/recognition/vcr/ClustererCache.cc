/*
 * Builds, joins and completes a similarity matrix whose rows may be computed apart. A part gets
 * its range of rows from createPartialCache, and each row lists earlier records alone; mergeFrom
 * moves such rows into a matrix with one place per record. Once isComplete holds, symmetrize also
 * enters each pair in the row of its earlier record. The offset, the row count and the two flags
 * tell how dataE is to be read, so they must change together with it.
 */
#include "recognition/vcr/ClustererCache.h"

#include <vector>

void vcr_ClustererCache::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    fieldsA("skip both clustered =     ", skipRuleE.bothClusteredE);
    fieldsA("skip equal cluster id =   ", skipRuleE.equalIdE);
    fieldsA("skip unequal cluster id = ", skipRuleE.unequalIdE);
    fieldsA("rows =                    ", rowsE);
    fieldsA("cached offset =           ", cachedOffsetE);
    fieldsA("cached rows =             ", cachedRowsE);
    fieldsA("cached values =           ", cachedValuesE);
    fieldsA("merging =                 ", mergingE);
    fieldsA("symmetric =               ", symmetricE);
    fieldsA("data =                    ", dataE);
  });
  if (fieldsA.reading()) check(fieldsA);
}

void vcr_ClustererCache::check(ebs_Fields& fieldsA) const {
  // A merged matrix has one place per record, a single part one for each row it holds.
  const int32 places = mergingE ? rowsE : cachedRowsE;
  if (cachedOffsetE < 0 || cachedRowsE < 0 || int64(cachedOffsetE) + cachedRowsE > rowsE || dataE.size() != places ||
      (mergingE && cachedOffsetE != 0)) {
    const int64 last = int64(cachedOffsetE) + cachedRowsE - 1;
    fieldsA.error("the rows %i to %lli of %i do not fit %i lists", cachedOffsetE, static_cast<long long>(last), rowsE,
                  dataE.size());
  }
  for (int32 i = 0; i < places; ++i) {
    // Until the matrix is symmetric, row 5 may list the records 0 to 4 alone; afterwards any but
    // itself. symmetrize() uses these numbers as row indexes without a further test.
    const int32 record = cachedOffsetE + i, end = symmetricE ? rowsE : record;
    for (int32 k = 0; dataE.ptr(i) && k < dataE[i].size(); ++k) {
      const int32 idx = dataE[i][k].idxE;
      if (idx < 0 || idx >= end || idx == record) fieldsA.error("row %i lists record %i", record, idx);
    }
  }
}

void vcr_ClustererCache::clear(int32 recordsA) {
  // free() resets all fields, the rule included, so it is put aside first.
  const vcr_SkipRule skipRule = skipRuleE;
  free();
  skipRuleE = skipRule;
  rowsE = recordsA;
}

void vcr_ClustererCache::createPartialCache(float thrA, const vcr_CueInfoBase& baseA, int64 partIndexA, int64 partsA) {
  clear(baseA.size());
  // This also refuses a partsA of 0 or less, so the division below is never by zero.
  if (partIndexA < 0 || partIndexA >= partsA) {
    throw ert_Error("%s:\npartIndexA (%lli) >= partsA (%lli)\n",
                    "void vcr_ClustererCache::createPartialCache( float thrA, const vcr_CueInfoBase& baseA, int64 "
                    "partIndexA, int64 partsA )",
                    static_cast<long long>(partIndexA), static_cast<long long>(partsA));
  }
  // Row r compares r pairs, so parts of equal work end at the square roots.
  const auto begin = [&](int64 partA) { return ebs_toInt32(rowsE * std::sqrt(double(partA) / double(partsA))); };
  // With 100 rows in 4 parts, part 0 ends at 100 * sqrt(1/4) = 50 and covers 1225 of the 4950
  // pairs. A part ends where begin() puts the next one, which leaves no gap or overlap.
  cachedOffsetE = begin(partIndexA);
  cachedRowsE = begin(partIndexA + 1) - cachedOffsetE;
  dataE.size(cachedRowsE);
  createRawCache(thrA, baseA, cachedOffsetE, cachedRowsE);
}

void vcr_ClustererCache::createRawCache(float thrA, const vcr_CueInfoBase& baseA, int32 rowOffsA, int32 rowsA) {
  constexpr char kSignature[] =
      "void vcr_ClustererCache::createRawCache( const vcr_CueInfoBase& baseA, int32 rowOffsA, int32 rowsA )";
  const int64 end = int64(rowOffsA) + rowsA;
  if (rowOffsA < 0 || end > baseA.size()) throw ert_Error("%s:\nrow range outside source data range\n", kSignature);
  if (rowOffsA < cachedOffsetE || end - cachedOffsetE > cachedRowsE) {
    throw ert_Error("%s:\nrow range outside target data range\n", kSignature);
  }
  // Rows of a symmetric matrix list later records as well, which the loop below would drop.
  if (symmetricE) throw ert_Error("%s:\nsymmetricE == true\n", kSignature);
  const vcr_Partners partners(skipRuleE, baseA);
  vcr_IdxSimArr found;
  for (int32 i = rowOffsA; i < end; ++i) {
    found.size(0);
    partners.forEach(i, 0, i, [&](int32 j) {
      const float sim = vcr_CueInfo::sim(baseA[i], baseA[j], *baseA.relatorPtrE);
      if (sim > thrA) found.append({j, sim});
    });
    dataE.share(i - cachedOffsetE, ert_make<vcr_IdxSimArr>(found));
  }
}

// Gives every record's row its place.
void vcr_ClustererCache::spreadRows() {
  dataE.size(rowsE);
  // Runs from the last row down, as old and new places can overlap: with offset 2 and 3 rows, row
  // 0 goes to place 2, whose own row must have moved to place 4 before.
  for (int32 i = cachedRowsE - 1; i >= 0 && cachedOffsetE > 0; --i) {
    dataE.share(cachedOffsetE + i, ert_TmplPtr<vcr_IdxSimArr>(dataE.ptr(i)));
    dataE.share(i, {});
  }
  cachedOffsetE = 0;
  mergingE = true;
}

void vcr_ClustererCache::mergeFrom(vcr_ClustererCache& partialCacheA) {
  constexpr char kSignature[] = "void vcr_ClustererCache::mergeFrom( vcr_ClustererCache& partialCacheA )";
  vcr_ClustererCache& part = partialCacheA;
  if (part.rowsE == 0) return;
  if (part.symmetricE && !part.isComplete()) {
    throw ert_Error("%s:\npartialCacheA is symmetric but not complete", kSignature);
  }
  if (rowsE == 0) rowsE = part.rowsE;
  if (rowsE != part.rowsE) {
    throw ert_Error("%s:\nRows size mismatch (rowsE = %i, partialCacheA.rows() = %i)\n", kSignature, rowsE, part.rowsE);
  }
  // Rows of both kinds in one matrix would count pairs twice, or miss them.
  if (symmetricE && !part.symmetricE) throw ert_Error("%s:\nsymmetricE == true\n", kSignature);
  if (!mergingE) spreadRows();
  if (part.symmetricE) {
    symmetricE = true;  // the part brings all rows
    cachedValuesE = part.cachedValuesE;
  }
  for (int32 i = 0; i < part.dataE.size(); ++i) {
    if (!part.dataE.ptr(i)) continue;
    const int32 record = part.cachedOffsetE + i;
    // Only a new row counts; one that is there already is replaced.
    if (!dataE.ptr(record)) ++cachedRowsE;
    dataE.share(record, ert_TmplPtr<vcr_IdxSimArr>(part.dataE.ptr(i)));
  }
  part.clear();
}

bool vcr_ClustererCache::isComplete() const {
  if (cachedOffsetE != 0 || cachedRowsE != rowsE || dataE.size() != rowsE) return false;
  // The count alone is not enough, since check() lets rows pass that have no list.
  for (int32 i = 0; i < rowsE; ++i) {
    if (!dataE.ptr(i)) return false;
  }
  return true;
}

void vcr_ClustererCache::symmetrize() {
  if (symmetricE) return;
  if (!isComplete()) throw ert_Error("%s:\ncache is incomplete", "void vcr_ClustererCache::symmetrize()");
  std::vector<int32> ownSizes(rowsE), sizes(rowsE);
  for (int32 i = 0; i < rowsE; ++i) {
    ownSizes[i] = dataE[i].size();
    sizes[i] += ownSizes[i];
    for (const vcr_IdxSim& pair : dataE[i]) ++sizes[pair.idxE];
  }
  cachedValuesE = 0;
  for (int32 i = 0; i < rowsE; ++i) {
    // Makes room for the final length at once. The rows {}, {0} and {0, 1} grow to two records
    // each, and cachedValuesE becomes 6, as each pair counts in both of its rows.
    dataE[i].reserve(sizes[i]);
    cachedValuesE += sizes[i];
  }
  for (int32 i = 0; i < rowsE; ++i) {
    // Row i adds itself to earlier rows only, so its own list does not grow while it is walked,
    // and the later records reach each row in ascending order.
    for (int32 k = 0; k < ownSizes[i]; ++k) dataE[dataE[i][k].idxE].append({i, dataE[i][k].simE});
  }
  symmetricE = true;
}
