#pragma once

#include <stdint.h>

#include "mobiletv/base/strings.h"
#include "mobiletv/codec_base/packet.h"
#include "mobiletv/demux/ebml.h"

// What the header of a Matroska file says. Members have the names of their elements.

struct EbmlHeader {
  uint64_t read_version = 1;
  uint64_t max_id_length = 4;
  uint64_t max_size_length = 8;
  uint64_t doc_type_read_version = 1;
};

struct MatroskaInfo {
  uint64_t timecode_scale = 1000000;  // nanoseconds of a tick
  double duration = 0;                // in ticks
  String title;
};

struct MatroskaVideo {
  double frame_rate = 0;
  uint64_t display_width = 0;
  uint64_t display_height = 0;
  uint64_t pixel_width = 0;
  uint64_t pixel_height = 0;
  EbmlBinary colour_space;  // the four letters of a raw format
};

struct MatroskaAudio {
  double sampling_frequency = 8000;
  double output_sampling_frequency = 0;
  uint64_t bit_depth = 0;
  uint64_t channels = 1;
};

struct MatroskaCompression {
  enum { kZlib = 0, kHeaderStripping = 3 };  // algorithm

  uint64_t algorithm = kZlib;
  EbmlBinary settings;
};

struct MatroskaEncoding {
  enum { kFrames = 1, kCodecPrivate = 2 };  // scope

  uint64_t scope = kFrames;
  uint64_t type = 0;
  Vector<MatroskaCompression> compression;  // none: frames are as they were
};

struct MatroskaEncodings {
  Vector<MatroskaEncoding> encodings;
};

struct MatroskaTrack {
  enum { kVideo = 1, kAudio = 2, kSubtitle = 17 };  // type

  uint64_t number = 0;
  uint64_t uid = 0;
  uint64_t type = 0;
  String name;
  String codec_id;
  String language = u"eng"_s;
  EbmlBinary codec_private;
  uint64_t default_duration = 0;  // nanoseconds of a frame
  double timecode_scale = 1;
  uint64_t flag_default = 1;
  uint64_t flag_forced = 0;
  MatroskaVideo video;
  MatroskaAudio audio;
  MatroskaEncodings content_encodings;
};

struct MatroskaAttachment {
  uint64_t uid = 0;
  String name;
  String mime_type;
  EbmlBinary data;
};

struct MatroskaChapterDisplay {
  String title;
};

struct MatroskaChapter {
  uint64_t start = ~uint64_t{0};  // nanoseconds
  uint64_t end = ~uint64_t{0};
  uint64_t uid = 0;
  MatroskaChapterDisplay display;
};

struct MatroskaCuePosition {
  uint64_t track = 0;
  uint64_t cluster = 0;  // from the start of the segment's body
};

struct MatroskaCue {
  uint64_t time = 0;  // in ticks
  Vector<MatroskaCuePosition> positions;
};

struct MatroskaTagTarget {
  String type;
  uint64_t type_value = 50;
};

struct MatroskaSimpleTag {
  String name;
  String string;
  String language = u"und"_s;
  uint64_t flag_default = 0;
  Vector<MatroskaSimpleTag> tags;
};

struct MatroskaTag {
  MatroskaTagTarget target;
  Vector<MatroskaSimpleTag> tags;
};

struct MatroskaSeek {
  uint64_t id = 0;
  uint64_t position = ~uint64_t{0};  // from the start of the segment's body
};

struct MatroskaTracks {
  Vector<MatroskaTrack> entries;
};
struct MatroskaAttachments {
  Vector<MatroskaAttachment> files;
};
struct MatroskaEdition {
  Vector<MatroskaChapter> chapters;
};
struct MatroskaChapters {
  MatroskaEdition edition;
};
struct MatroskaCues {
  Vector<MatroskaCue> points;
};
struct MatroskaTags {
  Vector<MatroskaTag> tags;
};
struct MatroskaSeekHead {
  Vector<MatroskaSeek> entries;
};

struct MatroskaSegment {
  MatroskaInfo info;
  MatroskaTracks tracks;
  MatroskaAttachments attachments;
  MatroskaChapters chapters;
  MatroskaCues cues;
  MatroskaTags tags;
  MatroskaSeekHead seek_head;
};

struct MatroskaBlockGroup {
  EbmlElement block;
  uint64_t duration = 0;  // in ticks; 0: the track's default
  bool refers = false;    // to another block: no key frame
};

enum MatroskaId : uint32_t {
  MATROSKA_EBML = 0x1A45DFA3,
  MATROSKA_SEGMENT = 0x18538067,
  MATROSKA_CLUSTER = 0x1F43B675,
  MATROSKA_INFO = 0x1549A966,
  MATROSKA_TRACKS = 0x1654AE6B,
  MATROSKA_ATTACHMENTS = 0x1941A469,
  MATROSKA_CHAPTERS = 0x1043A770,
  MATROSKA_CUES = 0x1C53BB6B,
  MATROSKA_TAGS = 0x1254C367,
  MATROSKA_SEEK_HEAD = 0x114D9B74,
  MATROSKA_TIMECODE = 0xE7,
  MATROSKA_BLOCK_GROUP = 0xA0,
  MATROSKA_SIMPLE_BLOCK = 0xA3,
};

extern const EbmlSyntax<EbmlHeader> ebml_header[];
extern const EbmlSyntax<MatroskaSegment> matroska_segment[];  // reading stops at the first cluster
extern const EbmlSyntax<MatroskaBlockGroup> matroska_blockgroup[];
