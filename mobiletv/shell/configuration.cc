#include "mobiletv/shell/configuration.h"

#include <utility>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/base/files.h"
#include "mobiletv/base/packed_number.h"
#include "mobiletv/base/utf8.h"

namespace {

constexpr int kSmallestChannel = 25;  // in the file, in bytes

String get_text(ByteInStream& stream) {
  String text;
  while (const uint32_t character = stream.get_char(CS_UTF8)) {
    char16_t units[2];
    text.append(units, encode_utf16(character, units));
  }
  return text;
}

void put_text(ByteOutStream& stream, Stringr text) {
  for (int i = 0; i < text.length(); ++i) {
    const char16_t unit = text[i];
    if (unit < 0x80) {
      stream.put_byte(unit);
      continue;
    }
    if (unit < 0x800) {
      stream.put_byte(0xC0 | unit >> 6);
    } else {
      stream.put_byte(0xE0 | unit >> 12);
      stream.put_byte(0x80 | (unit >> 6 & 0x3F));
    }
    stream.put_byte(0x80 | (unit & 0x3F));
  }
  stream.put_byte(0);
}

void put_int(ByteOutStream& stream, uint32_t number) {
  for (int shift = 0; shift < 32; shift += 8) stream.put_byte(number >> shift);
}

SavedChannel get_channel(ByteInStream& stream) {
  SavedChannel channel;
  for (int& number : channel.tuning) number = stream.get_le32();
  channel.channel_id = stream.get_le32();
  channel.pmt_pid = stream.get_le32();
  channel.name = get_text(stream);
  return channel;
}

void put_channel(ByteOutStream& stream, const SavedChannel& channel) {
  for (int number : channel.tuning) put_int(stream, number);
  put_int(stream, channel.channel_id);
  put_int(stream, channel.pmt_pid);
  put_text(stream, channel.name);
}

// Replaces the list by the one in the file, of which it keeps the first entries.
template <typename List, typename Get>
void get_list(ByteInStream& stream, int smallest_entry, int most_entries, List* list, Get get) {
  const int64_t count = get_packed_number(stream);
  if (count * smallest_entry > stream.size() - stream.position()) return;
  list->clear();
  for (int64_t i = 0; i < count && !stream.ended(); ++i) {
    auto entry = get(stream);
    if (i < most_entries) list->append(std::move(entry));
  }
}

void read(ByteInStream& stream, Configuration* configuration) {
  stream.get_bytes(configuration->settings, sizeof configuration->settings);
  configuration->last_path = get_text(stream);
  get_list(stream, 1, Configuration::kRecentFiles, &configuration->recent_files, get_text);
  get_list(stream, kSmallestChannel, INT32_MAX, &configuration->channels, get_channel);
}

}  // namespace

int Configuration::load(Stringr path) {
  bool opened = false;
  const bool complete = pool_guarded([&] {
    const ObjectPtr<FileInStream> file(new FileInStream);
    opened = file->open_file(path) == 0;
    if (!opened) return;
    debug_log << "loading config file " << path << "\r\n";
    Configuration loaded = *this;
    read(*file, &loaded);
    *this = std::move(loaded);
  });
  return opened && complete ? 0 : -1;
}

int Configuration::save(Stringr path) const {
  int result = -1;
  pool_guarded([&] {
    debug_log << "saving config file " << path << "\r\n";
    const String aside = path + ".new";
    const ObjectPtr<FileOutStream> file(new FileOutStream);
    if (file->create_file(aside) != 0) return;
    file->put_bytes(settings, sizeof settings);
    put_text(*file, last_path);
    put_packed_number(*file, recent_files.count());
    for (const String& name : recent_files) put_text(*file, name);
    put_packed_number(*file, channels.count());
    for (const SavedChannel& channel : channels) put_channel(*file, channel);
    result = file->close_file() == 0 ? rename_path(aside, path) : -1;
    if (result != 0) unlink_path(aside);
  });
  return result;
}
