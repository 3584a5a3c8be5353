#include "mobiletv/base/vlc.h"

#include <algorithm>
#include <utility>

namespace {

constexpr uint32_t kWholeSpace = 1u << 31;

int length_of(int32_t node) { return node & 31; }

// Fills the table of one level, which stands for `span` of the code space, and those below it. Returns the source
// position after the last node taken.
const void* vlc_alloc_table2(VLCBuildData* build, const void* source, VLCReader reader, int level, uint32_t span) {
  const int width = build->widths[level];
  const uint32_t start = build->count, entries = 1u << width, worth = span >> width;
  // An address with the low 5 bits clear tells a table from a node.
  build->count += std::max(entries, 8u);
  pool_resize(&build->table, uint64_t{build->count} * sizeof(uint32_t));
  for (uint32_t i = 0; i < entries; ++i) {
    if (build->owed == 0) {
      source = reader(source, &build->node);
      if (length_of(build->node) == 0) {
        ++build->node;
        build->owed = kWholeSpace;
      } else {
        build->owed = kWholeSpace >> length_of(build->node);
      }
    }
    uint32_t place = i;
    if (build->lsb_first) {
      place = 0;
      for (int bit = 0; bit < width; ++bit) place |= (i >> bit & 1) << (width - 1 - bit);
    }
    const bool deeper = build->owed < worth && level < 2 && build->widths[level + 1] > 0;
    if (deeper) {
      build->table[start + place] = build->count * sizeof(uint32_t);
      source = vlc_alloc_table2(build, source, reader, level + 1, worth);
    } else {
      build->table[start + place] = build->node;
      build->owed -= std::min(build->owed, worth);
    }
  }
  return source;
}

}  // namespace

PoolPtr<int32_t> vlc_fill_blen(const uint8_t* lengths, const int32_t* symbols) {
  int counts[32] = {}, symbol_count = 0, node_count = 0;
  for (uint32_t space = 0; space < kWholeSpace && lengths[symbol_count] < 32; ++symbol_count) {
    const int length = lengths[symbol_count];
    if (length == 0) continue;
    space += kWholeSpace >> length;
    ++counts[length];
    ++node_count;
  }
  int places[32] = {};
  for (int length = 1; length < 32; ++length) places[length] = places[length - 1] + counts[length - 1];
  PoolPtr<int32_t> nodes(pool_array<int32_t>(nullptr, node_count + 1));
  for (int i = 0; i < symbol_count; ++i) {
    if (lengths[i] != 0) nodes[places[lengths[i]]++] = (symbols ? symbols[i] : i) * 32 + lengths[i];
  }
  nodes[node_count] = -32;
  return nodes;
}

PoolPtr<int32_t> vlc_fill_words(VLCWord* words, int count) {
  std::sort(words, words + count, [](const VLCWord& a, const VLCWord& b) { return a.start < b.start; });
  int most = count + 1;
  for (int i = 0; i < count; ++i) most += length_of(words[i].node);  // each word has at most so many free neighbours
  PoolPtr<int32_t> nodes(pool_array<int32_t>(nullptr, most));
  int32_t* next = nodes.get();
  uint32_t space = 0;
  for (const VLCWord* word = words; word < words + count; ++word) {
    while (space < word->start) {
      int length = 1;
      while (space % (kWholeSpace >> length) != 0 || kWholeSpace >> length > word->start - space) ++length;
      *next++ = -32 + length;
      space += kWholeSpace >> length;
    }
    *next++ = word->node;
    space += kWholeSpace >> length_of(word->node);
  }
  *next = -32;
  return nodes;
}

PoolPtr<uint32_t> vlc_alloc_table(VLCBuildData* build, const void* source, VLCReader reader) {
  vlc_alloc_table2(build, source, reader, 0, kWholeSpace);
  const uint32_t address = reinterpret_cast<uintptr_t>(build->table.get());
  for (uint32_t i = 0; i < build->count; ++i) {
    if (length_of(build->table[i]) == 0) build->table[i] += address;
  }
  return std::move(build->table);
}

void RLTable2<VLCDecoder<16>>::init_rl(const RLNode* nodes, int count, EscapeType escape) {
  const PoolPtr<int32_t> list(pool_array<int32_t>(nullptr, 2 * count + 1));
  int32_t* next = list.get();
  const auto add = [&next](int level, int run_last, int length) { *next++ = level * 65536 + run_last * 32 + length; };
  for (const RLNode* node = nodes; node < nodes + count; ++node) {
    const int run = node->run_last & 127, last = node->run_last >> 7, level = node->level, length = node->length;
    if (level > 0) {
      int8_t& max_level = max_level_[last][run & 63];
      int8_t& max_run = max_run_[last][level];
      max_level = std::max<int>(max_level, level);
      max_run = std::max<int>(max_run, run);
      add(level, node->run_last, length + 1);
      add(-level, node->run_last, length + 1);
    } else if (node->run_last != 0) {
      add(0, RL_INVALID, length);
    } else if (escape == ESCAPE_0_10_11) {
      add(0, RL_LARGER_LEVEL, length + 1);
      add(0, RL_LONGER_RUN, length + 2);
      add(0, RL_GIVEN, length + 2);
    } else if (escape == ESCAPE_00_01_1) {
      add(0, RL_GIVEN, length + 2);
      add(0, RL_LONGER_RUN, length + 2);
      add(0, RL_LARGER_LEVEL, length + 1);
    } else {
      add(0, RL_GIVEN, length);
    }
  }
  decoder_.init_vlc2(list.get(), vlc_read_node<int32_t>::p);
}

void VLCEncoder::init_vlc2(const void* source, VLCReader reader) {
  int32_t node;
  int smallest = INT32_MAX, largest = INT32_MIN;
  // Calls `take` for each node and the start of its code space.
  const auto walk = [&](auto take) {
    const void* from = source;
    for (uint32_t space = 0; space < kWholeSpace; space += kWholeSpace >> length_of(node)) {
      from = reader(from, &node);
      if (length_of(node) != 0) take(node >> 5, space);
    }
  };
  walk([&](int value, uint32_t) {
    smallest = std::min(smallest, value);
    largest = std::max(largest, value);
  });
  table_.reset(pool_array<uint32_t>(nullptr, largest - smallest + 1));
  smallest_ = smallest;
  walk([&](int value, uint32_t space) {
    const int length = length_of(node);
    table_[value - smallest] = space >> (31 - length) << 5 | length;
  });
}
