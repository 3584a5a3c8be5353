#pragma once

#include <stdint.h>

// The characters of a double-byte code page. Codes are lead byte x 256 + trail byte; 0 stands for none.
struct CodePage {
  uint16_t to_unicode[65536];
  uint16_t from_unicode[65536];
};

// The page of CS_SHIFT_JIS, CS_GBK or CS_BIG5, unpacked on its first use; null for any other number. Any thread.
const CodePage* get_cs_table(int character_set);
