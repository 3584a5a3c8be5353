#pragma once

#include <stdint.h>

#include <optional>

#include "engineering/factorymenu/verdict.h"

// The outcomes of the tests, in two files of 64 records of four bytes:
//   0  1 in the board's file, 0 in the whole phone's
//   1  the test's id, which is the record's number
//   2  1 when the test was enabled as the file was made
//   3  the result: 0 not tested, 1 pass, 2 fail, 3 not supported; in record 63, which is no test, that over all
// Menu thread only.
namespace factorymenu {

constexpr char kPhoneResults[] = "/productinfo/wholephonetest.txt";
constexpr char kBoardResults[] = "/productinfo/PCBAtest.txt";

// Board tests write the board's results, the others the phone's.
enum TestMode { kPhoneMode = 0, kBoardMode = 1, kSamplingMode = 2 };
extern TestMode pcba_phone;

struct ResultRecord {
  uint8_t kind, id, enabled, result;
};

// The record of the current mode; none for an id outside the table.
std::optional<ResultRecord> result_record(int id);

// Stores a pass or a fail for the current mode; other verdicts change nothing.
void set_test_result(int id, Verdict verdict);

// Makes the result files that are missing, from the configuration.
void test_result_mkdir();

// Reads the result files. One that cannot be read whole leaves its table as a new file would have it. False when one is
// not there.
bool read_bin();

// Works out the verdict over all and writes one of the two files. False when it could not be written.
bool write_bin(const char* path);

// The same for the file of the current mode, and for both after a sampling test.
bool write_results();

}  // namespace factorymenu
