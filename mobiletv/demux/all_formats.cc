#include "mobiletv/demux/demuxer.h"

// The first that accepts a file reads it.
const FormatInfo all_fmts[] = {
    {},
};
