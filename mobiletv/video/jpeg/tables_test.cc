#include <gtest/gtest.h>

#include <numeric>
#include <set>

#include "mobiletv/video/jpeg/tables/jpeg.h"

namespace {

// Each code takes its share of the code space. The format keeps the one of 16 ones free.
TEST(TablesTest, JpegCodesAreComplete) {
  using namespace jpeg_tables;
  struct Code {
    const uint8_t* counts;
    int symbols;
    int used;  // of 65536
  };
  for (const Code& code : {Code{dc_luma_counts, 12, 65536 - 128},
                           {dc_chroma_counts, 12, 65536 - 32},
                           {ac_luma_counts, 162, 65535},
                           {ac_chroma_counts, 162, 65535}}) {
    int used = 0;
    for (int length = 1; length <= 16; ++length) used += code.counts[length] << (16 - length);
    EXPECT_EQ(used, code.used);
    EXPECT_EQ(std::accumulate(code.counts, code.counts + 17, 0), code.symbols);
  }
  EXPECT_EQ(std::set<int>(std::begin(zigzag), std::end(zigzag)).size(), 64u);
}

}  // namespace
