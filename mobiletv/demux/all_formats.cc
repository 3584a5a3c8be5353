#include "mobiletv/demux/demuxer.h"
#include "mobiletv/demux/mkv_demuxer.h"
#include "mobiletv/demux/mov_demuxer.h"

// The first that accepts a file reads it.
const FormatInfo all_fmts[] = {
    {create_demuxer<MkvDemuxer>, false},
    {create_mpegts_demuxer, false},
    {create_demuxer<MovDemuxer>, false},
    {},
};

__attribute__((weak)) ObjectPtr<FFAVDemuxer> create_mpegts_demuxer() { return nullptr; }
