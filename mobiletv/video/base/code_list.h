#pragma once

#include <stdint.h>

#include "mobiletv/base/vector.h"
#include "mobiletv/base/vlc.h"

// Makes a VLC decoder of codes as standards list them: each with its code word, in any order. What no code begins with
// decodes as -1.
//
//   CodeList list;
//   for (int i = 0; i < 12; ++i) list.add(codes[i], lengths[i], i);
//   list.init(&sizes_);
class CodeList {
 public:
  void add(uint32_t code, int length, int value) { words_.append({code << (31 - length), value * 32 | length}); }

  template <typename Decoder>
  void init(Decoder* decoder) {
    decoder->init_vlc2(nodes().get(), vlc_read_node<int32_t>::p);
  }

  // All of the code space in its order: the codes, and nodes of value -1 for what none begins with. The last node has
  // length 0.
  PoolPtr<int32_t> nodes() { return vlc_fill_words(words_.begin(), words_.count()); }

 private:
  Vector<VLCWord> words_;
};

// The same for a table of pairs {code, length}, whose values are the indices.
template <typename Decoder, typename T, int kCount>
void init_indexed_codes(Decoder* decoder, const T (&codes)[kCount][2]) {
  CodeList list;
  for (int i = 0; i < kCount; ++i) list.add(codes[i][0], codes[i][1], i);
  list.init(decoder);
}

// The same where codes and lengths have tables of their own. A length of 0 stands for a value without a code.
template <typename Decoder, typename T>
void init_indexed_codes(Decoder* decoder, const T* codes, const uint8_t* lengths, int count) {
  decoder->init_vlc2(vlc_fill_codes(lengths, codes, count).get(), vlc_read_node<int32_t>::p);
}
