#include "engineering/nvstored/nv_image_file.h"

#include <gtest/gtest.h>

TEST(NvChecksum, IsThatOfRfc1071) {
  // The sum of the document's example is 0xDDF2 in its byte order.
  const std::vector<uint8_t> example = {0x00, 0x01, 0xF2, 0x03, 0xF4, 0xF5, 0xF6, 0xF7};
  EXPECT_EQ(nv_checksum(example.data(), example.size()), 0x0D22);
  EXPECT_EQ(nv_checksum(example.data() + 1, 1), 0xFFFE);

  // Beyond 128 KiB images may carry the sum that lost carries.
  std::vector<uint8_t> unwritten(256 * 1024, 0xFF);
  unwritten[unwritten.size() - 2] = 0x12;
  unwritten[unwritten.size() - 1] = 0x34;
  EXPECT_EQ(nv_checksum(unwritten.data(), unwritten.size()), 0xCBED);
  for (const int stored : {0xCBEC, 0xCBED, 0xCBEE, 0xCBEF}) {
    EXPECT_EQ(is_nv_checksum(stored, unwritten.data(), unwritten.size()), stored == 0xCBED || stored == 0xCBEE);
  }
}
