/*
 * Answers the screen's requests from the script, read anew for each one, and stores the shown
 * offset in the device's own file.
 */
#include <errno.h>
#include <linux/fb.h>
#include <stdio.h>
#include <unistd.h>

#include "platform/testing/hardware/devices/driver.h"
#include "platform/testing/hardware/devices/script.h"

// /script/framebuffer holds "screen WIDTH HEIGHT BITS LINE-LENGTH MEMORY-SIZE". The y offset that is shown stands
// behind the memory, in four bytes.
namespace platform {

static const Driver framebuffer("/dev/graphics/fb0", [](int fd, unsigned long request, void* argument) {
  unsigned width, height, bits, line_length, size;
  const std::string screen = ScriptValue("framebuffer", "screen", "");
  if (sscanf(screen.c_str(), "%u %u %u %u %u", &width, &height, &bits, &line_length, &size) != 5) return -EIO;
  if (request == FBIOGET_FSCREENINFO) {
    auto* memory = static_cast<fb_fix_screeninfo*>(argument);
    *memory = {};
    memory->line_length = line_length;
    memory->smem_len = size;
    return 0;
  }
  auto* visible = static_cast<fb_var_screeninfo*>(argument);
  if (request == FBIOGET_VSCREENINFO) {
    *visible = {};
    visible->xres = width;
    visible->yres = height;
    visible->bits_per_pixel = bits;
    return 0;
  }
  // The whole screen must fit in the memory from the new offset on: with height 800, lines of 1920
  // bytes and a size of 3072000, offset 800 is still taken, as (800 + 800) * 1920 is just 3072000.
  if (request != FBIOPUT_VSCREENINFO || (visible->yoffset + height) * line_length > size) return -EINVAL;
  // Written at position `size`, just past the pixels, so that the picture stays as it is.
  return pwrite(fd, &visible->yoffset, 4, size) == 4 ? 0 : -EIO;
});

}  // namespace platform
