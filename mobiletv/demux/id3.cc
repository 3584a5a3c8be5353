#include "mobiletv/demux/id3.h"

#include <algorithm>

#include "mobiletv/base/utf8.h"

namespace {

// Frames of version 2 first.
constexpr struct {
  Stringr id, key;
} id3v2_metadata_map[] = {
    {u"TAL"_s, u"album"_s},          {u"TCO"_s, u"genre"_s},         {u"TT2"_s, u"title"_s},
    {u"TEN"_s, u"encoded_by"_s},     {u"TP1"_s, u"artist"_s},        {u"TP2"_s, u"album_artist"_s},
    {u"TP3"_s, u"performer"_s},      {u"TRK"_s, u"track"_s},         {u"TALB"_s, u"album"_s},
    {u"TCOM"_s, u"composer"_s},      {u"TCON"_s, u"genre"_s},        {u"TCOP"_s, u"copyright"_s},
    {u"TENC"_s, u"encoded_by"_s},    {u"TIT2"_s, u"title"_s},        {u"TLAN"_s, u"language"_s},
    {u"TPE1"_s, u"artist"_s},        {u"TPE2"_s, u"album_artist"_s}, {u"TPE3"_s, u"performer"_s},
    {u"TPOS"_s, u"disc"_s},          {u"TPUB"_s, u"publisher"_s},    {u"TRCK"_s, u"track"_s},
    {u"TSSE"_s, u"encoder"_s},       {u"TDRL"_s, u"date"_s},         {u"TDRC"_s, u"date"_s},
    {u"TDEN"_s, u"creation_time"_s}, {u"TSOA"_s, u"album-sort"_s},   {u"TSOP"_s, u"artist-sort"_s},
    {u"TSOT"_s, u"title-sort"_s},
};

// Western texts by the standard; but many writers use what their system does.
int guess_character_set(ByteInStream& input, int count) {
  if (const int double_byte = input.guess_cs(count)) return double_byte;
  return input.is_utf8(count) ? CS_UTF8 : CS_ISO_8859_1;
}

int read_character_set(ByteInStream& input, int encoding, int count) {
  switch (encoding) {
    case 0:
      return guess_character_set(input, count);
    case 1:
      return input.check_bom();
    case 2:
      return CS_UTF16_BE;
    default:
      return CS_UTF8;
  }
}

// Reads up to a 0 character or the end.
String read_text(ByteInStream& input, int encoding, int64_t end) {
  const int character_set = read_character_set(input, encoding, end - input.position());
  String text;
  while (input.position() < end) {
    const uint32_t character = input.get_char(character_set);
    if (character == 0) break;
    char16_t units[2];
    text.append(units, encode_utf16(character, units));
  }
  return text;
}

void read_text_frame(ByteInStream& input, String id, int64_t end, StringMap* metadata) {
  constexpr int kLongestText = 0x10000;
  end = std::min(end, input.position() + kLongestText);
  const int encoding = input.get_byte();
  if (id == u"TXXX"_s || id == u"TXX"_s) id = read_text(input, encoding, end);
  for (const auto& row : id3v2_metadata_map) {
    if (row.id == id) (*metadata)[row.key] = read_text(input, encoding, end);
  }
}

uint32_t read_sevens(ByteInStream& input) {
  uint32_t value = 0;
  for (int i = 0; i < 4; ++i) value = value << 7 | (input.get_byte() & 0x7F);
  return value;
}

uint32_t read_frame_size(ByteInStream& input, int version) {
  if (version == 4) return read_sevens(input);
  return version == 3 ? input.get_be32() : input.get_be24();
}

// False when only padding is left.
bool read_frame(ByteInStream& input, int version, int64_t tag_end, StringMap* metadata) {
  String id;
  input.get_str(&id, version == 2 ? 3 : 4, CS_ISO_8859_1);
  if (id.empty()) return false;
  const uint32_t size = read_frame_size(input, version);
  const int flags = version == 2 ? 0 : input.get_be16();
  const int64_t end = std::min(input.position() + size, tag_end);
  const int packed = version == 4 ? 0x0C : 0xC0;  // compressed or encrypted
  const bool has_length = version == 4 && flags & 1;
  if (has_length) input.get_be32();
  if (id[0] == 'T' && !(flags & packed)) read_text_frame(input, id, end, metadata);
  input.seek(end);
  return true;
}

}  // namespace

int id3v1_parse(ByteInStream& input, StringMap* metadata) {
  constexpr int kTextSize = 30;
  if (input.get_byte() != 'T' || input.get_byte() != 'A' || input.get_byte() != 'G') return -1;
  const int character_set = guess_character_set(input, 3 * kTextSize);
  const auto read = [&](Stringr key, int size) { input.get_str(&(*metadata)[key], size, character_set); };
  read(u"title"_s, kTextSize);
  read(u"artist"_s, kTextSize);
  read(u"album"_s, kTextSize);
  read(u"date"_s, 4);
  read(u"comment"_s, kTextSize);
  (*metadata)[u"genre"_s] = String() + int{input.get_byte()};
  return 0;
}

int64_t id3v2_parse(ByteInStream& input, StringMap* metadata) {
  constexpr int kExtendedHeader = 0x40;
  if (input.get_byte() != 'I' || input.get_byte() != 'D' || input.get_byte() != '3') return -1;
  const int version = input.get_byte();
  input.get_byte();
  const int flags = input.get_byte();
  const uint32_t size = read_sevens(input);
  const int64_t end = input.position() + size;
  if (version > 2 && flags & kExtendedHeader) {
    const int extended_size = read_sevens(input);
    input.skip(std::max(0, extended_size - (version == 4 ? 4 : 0)));
  }
  while (input.position() < end && !input.ended() && read_frame(input, version, end, metadata)) {
  }
  return end;
}
