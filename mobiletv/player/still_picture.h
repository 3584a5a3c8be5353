#pragma once

#include "mobiletv/demux/demuxer.h"

// A picture of the application, by its number. It is the current video of what is returned: null when the application
// has none that can be decoded.
ObjectPtr<FFAVDemuxer> load_picture(int resource);
