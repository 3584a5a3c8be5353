#include "editing/algorithms/content_detection/haar_util.h"

#include "base/log_message.h"
#include "editing/filters/partial_haar_filter.h"

namespace lumora_editing_content_detection {

bool RunPartialHaar2Levels(const buffer_t& input, buffer_t* output, std::vector<int16_t>* storage) {
  const int width = input.extent[0] / 2, height = input.extent[1] / 2, channels = input.extent[2];
  storage->resize(size_t{1} * width * height * channels);
  *output = MakeBuffer(storage->data(), {width, height, channels}, {0, 1, 2});
  buffer_t source = input;
  if (partial_haar_filter_2_levels(&source, output) != 0) {
    LOG(ERROR) << "partial_haar_filter failed.";
    return false;
  }
  return true;
}

}  // namespace lumora_editing_content_detection
