#pragma once

// Writes transport streams for tests. Include from test programs only.
//
//   TransportWriter stream;
//   stream.section(0x11, 0x42, 1, be16(0x7FE0) + '\xFF' + ...);
//   stream.pes(0x100, pes_packet(0xBD, "payload", 90000));

#include <algorithm>
#include <functional>
#include <map>
#include <string>

#include "mobiletv/base/algorithm_builder.h"
#include "mobiletv/live/live_receiver.h"

inline std::string be(uint64_t value, int bytes) {
  std::string text;
  while (bytes-- > 0) text += char(value >> 8 * bytes);
  return text;
}
inline std::string be16(int value) { return be(value, 2); }

// A text or descriptor body with its length in one byte; descriptors with theirs in 12 bits.
inline std::string counted(const std::string& text) { return char(text.size()) + text; }
inline std::string descriptor(int tag, const std::string& body) { return char(tag) + counted(body); }
inline std::string descriptors(const std::string& list) { return be16(0xF000 | list.size()) + list; }

inline std::string pes_packet(int stream_id, const std::string& payload, int64_t pts, bool with_length = true) {
  const std::string time =
      be((2ull << 36) | (pts >> 30 << 33) | 1ull << 32 | (pts >> 15 & 0x7FFF) << 17 | 1 << 16 | (pts & 0x7FFF) << 1 | 1,
         5);
  const std::string rest = "\x84\x80" + counted(time) + payload;
  return std::string("\0\0\1", 3) + char(stream_id) + be16(with_length ? rest.size() : 0) + rest;
}

class TransportWriter {
 public:
  struct Place {
    int number = 0;
    int last_number = 0;
    bool current = true;
  };

  void section(int pid, int table_id, int id, const std::string& body) { section(pid, table_id, id, body, {}); }
  void section(int pid, int table_id, int id, const std::string& body, Place place) {
    std::string section = char(table_id) + be16(0xB000 | (body.size() + 9)) + be16(id) + char(0xC0 | place.current) +
                          char(place.number) + char(place.last_number) + body;
    if (damage) damage(section);
    const uint32_t checksum =
        algorithm_builder.crc(AlgorithmBuilder::CRC_32_IEEE, 0xFFFFFFFF, section.data(), section.size());
    packets(pid, '\0' + section + be(__builtin_bswap32(checksum), 4), '\xFF');
  }
  // A whole unit: the first packet has an adaptation field, as muxers like to do, and so has the last one for stuffing.
  void pes(int pid, std::string unit) {
    if (damage) damage(unit);
    packets(pid, unit, 0);
  }

  std::function<void(std::string& unit)> damage;  // what is wrong with units though their checksums are right
  std::string bytes;

 private:
  // Fills up the last packet with the byte, or, if that is 0, with an adaptation field.
  void packets(int pid, const std::string& unit, char stuffing) {
    for (size_t at = 0; at < unit.size();) {
      const bool has_field = stuffing == 0 && (at == 0 || unit.size() - at < 184);
      const size_t size = std::min<size_t>(unit.size() - at, has_field ? 182 : 184);
      std::string packet = '\x47' + be16((at == 0) << 14 | pid);
      packet += char((has_field ? 0x30 : 0x10) | (counters_[pid]++ & 15));
      if (has_field) {
        packet += char(183 - size) + std::string(1, at == 0 ? '\x40' : '\0');
        packet.resize(188 - size, '\xFF');
      }
      packet += unit.substr(at, size);
      packet.resize(188, stuffing);
      bytes += packet;
      at += size;
    }
  }

  std::map<int, int> counters_;
};

// Is fed by hand.
class TestReceiver : public LiveReceiver {
 public:
  int lock_channel(int, int, int) override { return 0; }
  int add_pid_filter(int pid) override {
    pids += ' ' + std::to_string(pid);
    return 0;
  }

  // As the reader thread does.
  void send(const std::string& data) {
    if (!ring_) ring_.reset(pool_new<ReceiverRing>(nullptr));
    ring_->write(reinterpret_cast<const uint8_t*>(data.data()), data.size(), ring_->channel());
  }

  std::string pids;  // that were added

 protected:
  int init() override { return 0; }
};

inline std::string text_of(Stringr text) { return text.utf8().get(); }
