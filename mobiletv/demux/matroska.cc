#include "mobiletv/demux/matroska.h"

// One table for each kind of element that holds others, the innermost first.

const EbmlSyntax<EbmlHeader> ebml_header[] = {
    ebml_value<&EbmlHeader::read_version>(0x42F7),
    ebml_value<&EbmlHeader::max_id_length>(0x42F2),
    ebml_value<&EbmlHeader::max_size_length>(0x42F3),
    ebml_value<&EbmlHeader::doc_type_read_version>(0x4285),
    {},
};

namespace {

constexpr EbmlSyntax<MatroskaInfo> matroska_info[] = {
    ebml_value<&MatroskaInfo::timecode_scale>(0x2AD7B1),
    ebml_value<&MatroskaInfo::duration>(0x4489),
    ebml_value<&MatroskaInfo::title>(0x7BA9),
    {},
};

constexpr EbmlSyntax<MatroskaVideo> matroska_track_video[] = {
    ebml_value<&MatroskaVideo::frame_rate>(0x2383E3),
    ebml_value<&MatroskaVideo::display_width>(0x54B0),
    ebml_value<&MatroskaVideo::display_height>(0x54BA),
    ebml_value<&MatroskaVideo::pixel_width>(0xB0),
    ebml_value<&MatroskaVideo::pixel_height>(0xBA),
    ebml_value<&MatroskaVideo::colour_space>(0x2EB524),
    {},
};

constexpr EbmlSyntax<MatroskaAudio> matroska_track_audio[] = {
    ebml_value<&MatroskaAudio::sampling_frequency>(0xB5),
    ebml_value<&MatroskaAudio::output_sampling_frequency>(0x78B5),
    ebml_value<&MatroskaAudio::bit_depth>(0x6264),
    ebml_value<&MatroskaAudio::channels>(0x9F),
    {},
};

constexpr EbmlSyntax<MatroskaCompression> matroska_track_encoding_compression[] = {
    ebml_value<&MatroskaCompression::algorithm>(0x4254),
    ebml_value<&MatroskaCompression::settings>(0x4255),
    {},
};

constexpr EbmlSyntax<MatroskaEncoding> matroska_track_encoding[] = {
    ebml_value<&MatroskaEncoding::scope>(0x5032),
    ebml_value<&MatroskaEncoding::type>(0x5033),
    ebml_list<&MatroskaEncoding::compression, matroska_track_encoding_compression>(0x5034),
    {},
};

constexpr EbmlSyntax<MatroskaEncodings> matroska_track_encodings[] = {
    ebml_list<&MatroskaEncodings::encodings, matroska_track_encoding>(0x6240),
    {},
};

constexpr EbmlSyntax<MatroskaTrack> matroska_track[] = {
    ebml_value<&MatroskaTrack::number>(0xD7),
    ebml_value<&MatroskaTrack::uid>(0x73C5),
    ebml_value<&MatroskaTrack::type>(0x83),
    ebml_value<&MatroskaTrack::name>(0x536E),
    ebml_value<&MatroskaTrack::codec_id>(0x86),
    ebml_value<&MatroskaTrack::language>(0x22B59C),
    ebml_value<&MatroskaTrack::codec_private>(0x63A2),
    ebml_value<&MatroskaTrack::default_duration>(0x23E383),
    ebml_value<&MatroskaTrack::timecode_scale>(0x23314F),
    ebml_value<&MatroskaTrack::flag_default>(0x88),
    ebml_value<&MatroskaTrack::flag_forced>(0x55AA),
    ebml_nest<&MatroskaTrack::video, matroska_track_video>(0xE0),
    ebml_nest<&MatroskaTrack::audio, matroska_track_audio>(0xE1),
    ebml_nest<&MatroskaTrack::content_encodings, matroska_track_encodings>(0x6D80),
    {},
};

constexpr EbmlSyntax<MatroskaTracks> matroska_tracks[] = {
    ebml_list<&MatroskaTracks::entries, matroska_track>(0xAE),
    {},
};

constexpr EbmlSyntax<MatroskaAttachment> matroska_attachment[] = {
    ebml_value<&MatroskaAttachment::uid>(0x46AE),
    ebml_value<&MatroskaAttachment::name>(0x466E),
    ebml_value<&MatroskaAttachment::mime_type>(0x4660),
    ebml_value<&MatroskaAttachment::data>(0x465C),
    {},
};

constexpr EbmlSyntax<MatroskaAttachments> matroska_attachments[] = {
    ebml_list<&MatroskaAttachments::files, matroska_attachment>(0x61A7),
    {},
};

constexpr EbmlSyntax<MatroskaChapterDisplay> matroska_chapter_display[] = {
    ebml_value<&MatroskaChapterDisplay::title>(0x85),
    {},
};

constexpr EbmlSyntax<MatroskaChapter> matroska_chapter_entry[] = {
    ebml_value<&MatroskaChapter::start>(0x91),
    ebml_value<&MatroskaChapter::end>(0x92),
    ebml_value<&MatroskaChapter::uid>(0x73C4),
    ebml_nest<&MatroskaChapter::display, matroska_chapter_display>(0x80),
    {},
};

constexpr EbmlSyntax<MatroskaEdition> matroska_chapter[] = {
    ebml_list<&MatroskaEdition::chapters, matroska_chapter_entry>(0xB6),
    {},
};

constexpr EbmlSyntax<MatroskaChapters> matroska_chapters[] = {
    ebml_nest<&MatroskaChapters::edition, matroska_chapter>(0x45B9),
    {},
};

constexpr EbmlSyntax<MatroskaCuePosition> matroska_index_pos[] = {
    ebml_value<&MatroskaCuePosition::track>(0xF7),
    ebml_value<&MatroskaCuePosition::cluster>(0xF1),
    {},
};

constexpr EbmlSyntax<MatroskaCue> matroska_index_entry[] = {
    ebml_value<&MatroskaCue::time>(0xB3),
    ebml_list<&MatroskaCue::positions, matroska_index_pos>(0xB7),
    {},
};

constexpr EbmlSyntax<MatroskaCues> matroska_index[] = {
    ebml_list<&MatroskaCues::points, matroska_index_entry>(0xBB),
    {},
};

constexpr EbmlSyntax<MatroskaTagTarget> matroska_tagtargets[] = {
    ebml_value<&MatroskaTagTarget::type>(0x63CA),
    ebml_value<&MatroskaTagTarget::type_value>(0x68CA),
    {},
};

extern const EbmlSyntax<MatroskaSimpleTag> matroska_simpletag[7];  // tags nest
constexpr EbmlSyntax<MatroskaSimpleTag> matroska_simpletag[7] = {
    ebml_value<&MatroskaSimpleTag::name>(0x45A3),
    ebml_value<&MatroskaSimpleTag::string>(0x4487),
    ebml_value<&MatroskaSimpleTag::language>(0x447A),
    ebml_value<&MatroskaSimpleTag::flag_default>(0x4484),
    ebml_value<&MatroskaSimpleTag::flag_default>(0x44B4),
    ebml_list<&MatroskaSimpleTag::tags, matroska_simpletag>(0x67C8),
    {},
};

constexpr EbmlSyntax<MatroskaTag> matroska_tag[] = {
    ebml_list<&MatroskaTag::tags, matroska_simpletag>(0x67C8),
    ebml_nest<&MatroskaTag::target, matroska_tagtargets>(0x63C0),
    {},
};

constexpr EbmlSyntax<MatroskaTags> matroska_tags[] = {
    ebml_list<&MatroskaTags::tags, matroska_tag>(0x7373),
    {},
};

constexpr EbmlSyntax<MatroskaSeek> matroska_seekhead_entry[] = {
    ebml_value<&MatroskaSeek::id>(0x53AB),
    ebml_value<&MatroskaSeek::position>(0x53AC),
    {},
};

constexpr EbmlSyntax<MatroskaSeekHead> matroska_seekhead[] = {
    ebml_list<&MatroskaSeekHead::entries, matroska_seekhead_entry>(0x4DBB),
    {},
};

}  // namespace

const EbmlSyntax<MatroskaSegment> matroska_segment[] = {
    ebml_nest<&MatroskaSegment::info, matroska_info>(MATROSKA_INFO),
    ebml_nest<&MatroskaSegment::tracks, matroska_tracks>(MATROSKA_TRACKS),
    ebml_nest<&MatroskaSegment::attachments, matroska_attachments>(MATROSKA_ATTACHMENTS),
    ebml_nest<&MatroskaSegment::chapters, matroska_chapters>(MATROSKA_CHAPTERS),
    ebml_nest<&MatroskaSegment::cues, matroska_index>(MATROSKA_CUES),
    ebml_nest<&MatroskaSegment::tags, matroska_tags>(MATROSKA_TAGS),
    ebml_nest<&MatroskaSegment::seek_head, matroska_seekhead>(MATROSKA_SEEK_HEAD),
    {MATROSKA_CLUSTER, [](EbmlReader& reader, MatroskaSegment&, const EbmlElement&) { reader.stop(); }},
    {},
};

const EbmlSyntax<MatroskaBlockGroup> matroska_blockgroup[] = {
    {0xA1, [](EbmlReader&, MatroskaBlockGroup& group, const EbmlElement& block) { group.block = block; }},
    ebml_value<&MatroskaBlockGroup::duration>(0x9B),
    {0xFB, [](EbmlReader&, MatroskaBlockGroup& group, const EbmlElement&) { group.refers = true; }},
    {},
};
