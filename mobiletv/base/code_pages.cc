#include "mobiletv/base/code_pages.h"

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/base/code_pages/packed_code_page.h"
#include "mobiletv/base/zlib_in_stream.h"

namespace {

const CodePage* unpack(const PackedCodePage& packed, CodePage* page) {
  const ObjectPtr<ZlibInStream> stream(new ZlibInStream(packed.data, packed.size));
  uint16_t unit = 0;
  for (int code = 0; code < 65536; ++code) {
    unit += stream->get_le16();
    page->to_unicode[code] = unit;
    if (unit != 0) page->from_unicode[unit] = code;
  }
  return page;
}

template <const PackedCodePage& kPacked>
const CodePage* unpacked_once() {
  static CodePage storage;
  static const CodePage* const page = unpack(kPacked, &storage);
  return page;
}

}  // namespace

const CodePage* get_cs_table(int character_set) {
  switch (character_set) {
    case CS_SHIFT_JIS:
      return unpacked_once<kPackedShiftJis>();
    case CS_GBK:
      return unpacked_once<kPackedGbk>();
    case CS_BIG5:
      return unpacked_once<kPackedBig5>();
    default:
      return nullptr;
  }
}
