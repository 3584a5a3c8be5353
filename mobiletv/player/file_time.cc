#include "mobiletv/player/file_time.h"

#include <algorithm>

#include "mobiletv/base/byte_in_stream.h"
#include "mobiletv/demux/demuxer.h"

int64_t get_file_time(Stringr path) {
  const ObjectPtr<FileInStream> input(new FileInStream);
  if (input->open_file(path) != 0) return -1;
  const ObjectPtr<FFAVDemuxer> demuxer = select_av_demuxer(path, input.get());
  return demuxer ? std::max<int64_t>(demuxer->duration, -1) : -1;
}
