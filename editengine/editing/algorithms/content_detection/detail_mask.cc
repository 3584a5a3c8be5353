#include "editing/algorithms/content_detection/detail_mask.h"

#include <stdlib.h>

#include <algorithm>

#include "base/log_message.h"
#include "editing/algorithms/content_detection/haar_util.h"

namespace lumora_editing_content_detection {

bool ComputeDetailMask(const PixelBytes& image, std::vector<uint8_t>* mask) {
  const int width = image.width() / 4, height = image.height() / 4;
  mask->resize(size_t{1} * width * height);
  return AccumulateDetailMask(*image.buffer(), MakeBuffer(mask->data(), {width, height}, {0, 1}));
}

bool AccumulateDetailMask(const buffer_t& image, const buffer_t& mask) {
  buffer_t haar;
  std::vector<int16_t> storage;
  if (!RunPartialHaar2Levels(image, &haar, &storage)) {
    LOG(ERROR) << "RunPartialHaar2Levels failed";
    return false;
  }
  const int width = mask.extent[0], height = mask.extent[1];
  for (int c = 0; c < haar.extent[2]; ++c) {
    for (int y = 0; y < height; ++y) {
      const int16_t* const upper = ElementAt<int16_t>(haar, 0, y, c);
      const int16_t* const lower = ElementAt<int16_t>(haar, 0, y + height, c);
      for (int x = 0; x < width; ++x) {
        uint8_t& detail = *ElementAt<uint8_t>(mask, x, y);
        const int sum = abs(upper[x + width]) + abs(lower[x]) + abs(lower[x + width]);
        detail = std::min(detail + sum / 16, 255);
      }
    }
  }
  return true;
}

}  // namespace lumora_editing_content_detection
