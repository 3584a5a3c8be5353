#include "mobiletv/base/zlib_in_stream.h"

#include <gtest/gtest.h>
#include <string.h>
#include <zlib.h>

#include <random>
#include <string>

namespace {

using std::string_literals::operator""s;

// Text that repeats itself near and far, runs of one byte, and noise.
std::string make_input(size_t size) {
  std::mt19937 random(1);
  std::string input;
  while (input.size() < size) {
    const size_t count = 1 + random() % (random() % 4 == 0 ? 40000 : 300);
    const int kind = random() % 4;
    if (kind == 0) {
      input.append(count, random());
    } else if (kind == 1 || input.empty()) {
      for (size_t i = 0; i < count; ++i) input += static_cast<char>(random());
    } else {
      const size_t from = input.size() - std::min<size_t>(input.size(), 1 + random() % 40000);
      for (size_t i = 0; i < count; ++i) input += input[from + i];
    }
  }
  input.resize(size);
  return input;
}

// What zlib makes of the input, flushed at random places. `bits` chooses the header as deflateInit2 does.
std::string deflated(const std::string& input, int level, int strategy, int bits, gz_header* header = nullptr) {
  z_stream stream = {};
  EXPECT_EQ(deflateInit2(&stream, level, Z_DEFLATED, bits, 8, strategy), Z_OK);
  if (header) deflateSetHeader(&stream, header);
  std::string output(deflateBound(&stream, input.size()) + 1000 + input.size() / 100, ' ');
  std::mt19937 random(level);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
  stream.next_out = reinterpret_cast<Bytef*>(output.data());
  stream.avail_out = output.size();
  for (size_t left = input.size(); left > 0;) {
    constexpr int kFlushes[] = {Z_NO_FLUSH, Z_SYNC_FLUSH, Z_FULL_FLUSH, Z_PARTIAL_FLUSH};
    stream.avail_in = std::min<size_t>(left, random() % 200000);
    left -= stream.avail_in;
    deflate(&stream, kFlushes[random() % 4]);
  }
  EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
  output.resize(stream.total_out);
  deflateEnd(&stream);
  return output;
}

// The number of bytes that the stream gives until its end, all as in `expected`; -1 when one differs.
int inflated(const std::string& data, const std::string& expected) {
  const std::unique_ptr<ZlibInStream> stream(new ZlibInStream(data.data(), data.size()));
  char part[100000];
  size_t total = 0;
  while (const int count = stream->get_bytes(part, sizeof part)) {
    if (expected.compare(total, count, part, count) != 0) return -1;
    total += count;
  }
  EXPECT_TRUE(stream->ended());
  return total;
}

TEST(ZlibInStreamTest, InflatesWhatZlibDeflates) {
  constexpr int kSize = 5000000;
  const std::string input = make_input(kSize);
  constexpr int kZlibHeader = 15, kGzipHeader = 31;
  for (int level = 0; level <= 9; ++level) {
    const int header = level % 2 ? kZlibHeader : kGzipHeader;
    ASSERT_EQ(inflated(deflated(input, level, Z_DEFAULT_STRATEGY, header), input), kSize) << level;
  }
  for (int strategy : {Z_FILTERED, Z_HUFFMAN_ONLY, Z_RLE, Z_FIXED}) {
    ASSERT_EQ(inflated(deflated(input, 6, strategy, kZlibHeader), input), kSize) << strategy;
  }
  for (int fields = 0; fields < 16; ++fields) {
    gz_header header = {};
    Bytef extra[] = "extra", name[] = "name", comment[] = "comment";
    if (fields & 1) header.extra = extra, header.extra_len = sizeof extra;
    if (fields & 2) header.name = name;
    if (fields & 4) header.comment = comment;
    header.hcrc = fields & 8;
    ASSERT_EQ(inflated(deflated("short", 9, 0, kGzipHeader, &header), "short"), 5) << fields;
  }
}

TEST(ZlibInStreamTest, EndsWhereDataAreCutOrDamaged) {
  const std::string input = make_input(30000);
  for (int level : {0, 1, 9}) {
    const std::string whole = deflated(input, level, Z_DEFAULT_STRATEGY, 31);
    for (size_t size = 0; size < whole.size(); size += size < 200 ? 1 : 37) {
      // In memory of its own size, so that the sanitizer sees any step beyond.
      const std::string cut(whole, 0, size);
      ASSERT_GE(inflated(cut, input), 0) << size;
    }
    std::mt19937 random(level);
    for (int i = 0; i < 500; ++i) {
      std::string damaged = whole;
      for (int times = 0; times < 3; ++times) damaged[random() % damaged.size()] = random();
      inflated(damaged, input);
    }
  }
  // A match before the start, an unassigned block type, a stored block of wrong length.
  for (const std::string& data :
       {"\x78\x9C\x4B\x04\x12\x00"s, "\x78\x9C\x07\x00"s, "\x78\x9C\x01\x05\x00\x05\x00Hello"s}) {
    EXPECT_LE(inflated(data, "a"), 1);
  }
}

}  // namespace
