#include "editing/mobile/auto_enhance_processor.h"

#include <errno.h>
#include <sys/mman.h>
#include <unistd.h>

#include "editing/filters/test_image.h"

namespace lumora_editing_mobile {
namespace {

// Whether the process still has the memory in which these pixels were.
bool HasMemory(const uint8_t* pixels) {
  const uintptr_t page = reinterpret_cast<uintptr_t>(pixels) & -sysconf(_SC_PAGESIZE);
  unsigned char residence;
  return mincore(reinterpret_cast<void*>(page), 1, &residence) == 0 || errno != ENOMEM;
}

TEST(AutoEnhanceProcessorTest, KeepsNothingLargeAfterItsEnd) {
  const TestImage photo(1200, 900, 3);
  std::vector<const uint8_t*> images;
  {
    AutoEnhanceProcessor processor;
    ASSERT_TRUE(processor.Initialize(*photo.buffer()));
    ASSERT_TRUE(processor.ComputePopImage({}));
    PipelineParams edit;
    edit.popStrength = 0.5f;
    std::unique_ptr<PixelBytes> result;
    ASSERT_TRUE(processor.RunPipeline({.valid = true}, edit, nullptr, &result));
    images = {processor.input_image()->buffer()->host, processor.pop_image()->buffer()->host, result->buffer()->host};
    for (const uint8_t* pixels : images) EXPECT_TRUE(HasMemory(pixels));
  }
  for (const uint8_t* pixels : images) EXPECT_FALSE(HasMemory(pixels));
}

}  // namespace
}  // namespace lumora_editing_mobile
