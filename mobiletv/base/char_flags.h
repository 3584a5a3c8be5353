#pragma once

#include <stdint.h>

#include <array>

// Classes of the ASCII characters.
enum CharFlag : uint8_t {
  CHAR_UPPER = 0x01,
  CHAR_LOWER = 0x02,
  CHAR_DIGIT = 0x04,
  CHAR_UNDERSCORE = 0x08,
  CHAR_BLANK = 0x10,
  CHAR_PRINTABLE = 0x20,
  CHAR_CONTROL = 0x40,
  CHAR_HEX_LETTER = 0x80,
};

inline constexpr std::array<uint8_t, 128> char_flags = [] {
  std::array<uint8_t, 128> flags = {};
  for (int c = 0; c < 128; ++c) flags[c] = c < 0x20 || c == 0x7F ? CHAR_CONTROL : CHAR_PRINTABLE;
  for (int c = 'A'; c <= 'Z'; ++c) flags[c] |= CHAR_UPPER | (c <= 'F' ? CHAR_HEX_LETTER : 0);
  for (int c = 'a'; c <= 'z'; ++c) flags[c] |= CHAR_LOWER | (c <= 'f' ? CHAR_HEX_LETTER : 0);
  for (int c = '0'; c <= '9'; ++c) flags[c] |= CHAR_DIGIT;
  flags['_'] |= CHAR_UNDERSCORE;
  for (char c : {'\0', '\n', '\r', ' '}) flags[c] |= CHAR_BLANK;
  flags['\t'] = CHAR_BLANK;
  return flags;
}();

// Whether the unit is ASCII and has one of the flags.
constexpr bool char_is(char16_t unit, int flags) { return unit < 128 && (char_flags[unit] & flags) != 0; }

// Ignoring case means this everywhere in the player: only a to z become A to Z.
constexpr char16_t fold_case(char16_t unit) { return char_is(unit, CHAR_LOWER) ? unit - ('a' - 'A') : unit; }
