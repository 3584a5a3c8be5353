#pragma once

// Writes CMMB multiplexes for tests, as a broadcaster does. Include from test programs only.
//
//   Multiplex multiplex;
//   feed(multiplex.services({{2, {101}}}));  // the services of frame 2
//   feed(multiplex.frame(2, {multiplex.subframe(0, {.video = {{0, 4500, block("a picture")}}})}));

#include "mobiletv/live/transport_testing.h"

using namespace std::string_literals;

inline std::string block(const std::string& bytes) { return 'U' + be16(0x1000 | bytes.size()) + '\0' + bytes; }
inline std::string long_block(const std::string& bytes) { return 'U' + be16(0x2000 | bytes.size()) + "\0\0"s + bytes; }
inline std::string sound_frame(const std::string& bytes) {
  return std::string(bytes.size() / 255, '\xFF') + char(bytes.size() % 255) + bytes;
}

struct Multiplex {
  std::function<void(std::string& unit)> damage = {};  // what is wrong with units though their checksums are right

  std::string with_crc(std::string unit) {
    if (damage) damage(unit);
    return unit + be(__builtin_bswap32(
                         algorithm_builder.crc(AlgorithmBuilder::CRC_32_IEEE, 0xFFFFFFFF, unit.data(), unit.size())),
                     4);
  }

  std::string frame(int id, const std::vector<std::string>& subframes) {
    std::string lengths, contents;
    for (const std::string& subframe : subframes) {
      lengths += be(subframe.size(), 3);
      contents += subframe;
    }
    const std::string header = "\x08"s + char(0x40 | id) + "ABCD" + char(subframes.size()) + lengths;
    return with_crc("\0\0\0\1"s + char(header.size() + 5) + header) + contents;
  }

  // Each frame with its services.
  std::string services(const std::map<int, std::vector<int>>& frames) {
    std::string table = "\2\0\0"s + char(0xC0 | frames.size());
    for (const auto& [frame, ids] : frames) {
      table += char(frame << 2 | 1) + "\x99\x82\x14\x18"s + char(0xF0 | ids.size());
      for (const int id : ids) table += '\0' + be16(id);
    }
    return frame(0, {with_crc(table)});
  }

  struct Unit {
    int stream;
    int time;  // in 22,500ths of a second
    std::string bytes;
  };
  struct Segments {
    std::vector<Unit> video = {}, sound = {}, data = {};  // of data, the stream's number is the type
    bool plain = false;
    bool encrypted = false;
  };
  std::string subframe(uint32_t start_time, const Segments& segments) {
    std::string video = "\0\0"s, sound(1, segments.sound.size()), data(1, segments.data.size());
    std::string video_units, sound_units, data_units;
    for (const Unit& unit : segments.video) {
      video += be16(unit.bytes.size()) + char(unit.stream << 2 | (unit.time != 0)) +
               (unit.time ? be16(unit.time) : std::string());
      video_units += unit.bytes;
    }
    for (const Unit& unit : segments.sound) {
      sound += be16(unit.bytes.size()) + char(unit.stream << 5) + be16(unit.time);
      sound_units += unit.bytes;
    }
    for (const Unit& unit : segments.data) {
      data += char(unit.stream) + be16(unit.bytes.size());
      data_units += unit.bytes;
    }
    video.replace(0, 2, be16(video.size() << 4 | 15));
    video = with_crc(video) + video_units;
    sound = with_crc(sound) + sound_units;
    data = with_crc(data) + data_units;

    const int flags = 0xF8 | (segments.encrypted ? 4 : 0) | (segments.plain ? 1 : 0);
    const std::string pictures = "\x1E\x0F\xA0\xAB\xCD"s + be(0xF << 20 | 320 << 10 | 240, 3) + '\x3F';
    const std::string language = "\x0E"s + be16(640 << 2) + "\xF6" + "chi";
    const std::string header = char(flags) + be(start_time, 4) + be(video.size() << 3 | 1, 3) +
                               be(sound.size() << 3 | 1, 3) + be(data.size() << 3, 3) + pictures + language;
    return with_crc(char(header.size() + 1) + header) + video + sound + data;
  }

  // In the guide's own frame.
  std::string guide_frame(const std::string& fragment) {
    const std::string unit = with_crc(fragment);
    const std::string blocks = long_block(unit.substr(0, 4)) + block(unit.substr(4));
    return frame(1, {subframe(0, {.data = {{0, 0, blocks}}})});
  }
};

inline std::string guide_fragment(int type, int encoding, int number, int count, const std::string& text) {
  return '\0' + std::string(1, type << 4 | encoding) + char(number) + char(count) + be16(text.size()) + text;
}
inline std::string guide(const std::string& members) {
  return "<?xml version=\"1.0\"?><esg:ESGDATA>" + members + "</esg:ESGDATA>";
}
inline std::string service(const std::string& id, const std::string& name) {
  return "<Service ServiceID=\"" + id + "\"><ServiceClass>2</ServiceClass><ServiceName><ServiceNameStr>" + name +
         "</ServiceNameStr></ServiceName></Service>";
}
inline std::string schedule(int id, int service, const std::string& date, const std::string& time) {
  return "<Schedule ScheduleID=\"" + std::to_string(id) + "\"><ServiceID>" + std::to_string(service) +
         "</ServiceID><Title><TitleStr>Event " + std::to_string(id) + "</TitleStr></Title><StartTime><Date>" + date +
         "</Date><Time>" + time + "</Time></StartTime></Schedule>";
}
