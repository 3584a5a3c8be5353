#include "mobiletv/demux/demuxer.h"
#include "mobiletv/demux/mkv_demuxer.h"
#include "mobiletv/demux/mov_demuxer.h"

// The first that accepts a file reads it.
const FormatInfo all_fmts[] = {
    {create_demuxer<MkvDemuxer>, false},
    {create_demuxer<MovDemuxer>, false},
    {},
};
