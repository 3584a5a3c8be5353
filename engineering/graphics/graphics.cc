#include "engineering/graphics/graphics.h"

#include <errno.h>
#include <fcntl.h>
#include <linux/fb.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>

#include "engineering/graphics/font.h"
#include "platform/device.h"

namespace graphics {
namespace {

struct Colour {
  uint8_t red, green, blue, alpha;
};

int framebuffer = -1;
fb_var_screeninfo screen;
uint8_t* pages;  // the framebuffer's memory
size_t memory_size;
size_t line_length;  // of its rows, in bytes
size_t pixel_size;
int page_count;

std::mutex mutex;            // guards the page index and the frame
int page;                    // the last one written
std::vector<uint8_t> frame;  // fb_width() x fb_height() pixels without gaps

thread_local Colour colour = {255, 255, 255, 255};

uint8_t* pixel_at(int x, int y) { return &frame[(static_cast<size_t>(y) * fb_width() + x) * pixel_size]; }

uint8_t* page_row(int y) { return pages + (static_cast<size_t>(page) * fb_height() + y) * line_length; }

// RGB 565, or the bytes red, green, blue, alpha.
void store(uint8_t* pixel, Colour value) {
  if (pixel_size == 2) {
    const uint16_t packed = (value.red >> 3) << 11 | (value.green >> 2) << 5 | value.blue >> 3;
    memcpy(pixel, &packed, sizeof packed);
  } else {
    memcpy(pixel, &value, sizeof value);
  }
}

Colour load(const uint8_t* pixel) {
  Colour value;
  if (pixel_size == 4) {
    memcpy(&value, pixel, sizeof value);
    return value;
  }
  uint16_t packed;
  memcpy(&packed, pixel, sizeof packed);
  const int red = packed >> 11, green = packed >> 5 & 63, blue = packed & 31;
  return {static_cast<uint8_t>(red << 3 | red >> 2), static_cast<uint8_t>(green << 2 | green >> 4),
          static_cast<uint8_t>(blue << 3 | blue >> 2), 255};
}

Colour blended(Colour under) {
  const auto mix = [](int over, int below) {
    return static_cast<uint8_t>((over * colour.alpha + below * (255 - colour.alpha) + 127) / 255);
  };
  return {mix(colour.red, under.red), mix(colour.green, under.green), mix(colour.blue, under.blue),
          mix(colour.alpha, under.alpha)};
}

void fill(int x1, int y1, int x2, int y2) {
  x1 = std::max(x1, 0);
  x2 = std::min(x2, fb_width());
  y1 = std::max(y1, 0);
  y2 = std::min(y2, fb_height());
  if (x1 >= x2) return;
  for (int y = y1; y < y2; ++y) {
    uint8_t* row = pixel_at(x1, y);
    const size_t size = (x2 - x1) * pixel_size;
    if (colour.alpha == 255 && y > y1) {
      memcpy(row, pixel_at(x1, y1), size);
      continue;
    }
    for (uint8_t* pixel = row; pixel < row + size; pixel += pixel_size) store(pixel, blended(load(pixel)));
  }
}

int fail(const char* what) {
  perror(what);
  gfx_exit();
  return -1;
}

// The pages show memory that a driver may lay out with longer rows than the screen's.
bool open_framebuffer(const char** problem) {
  fb_fix_screeninfo memory;
  *problem = "failed to get fb0 info";
  if (platform::DeviceRequest(framebuffer, FBIOGET_FSCREENINFO, &memory) < 0) return false;
  if (platform::DeviceRequest(framebuffer, FBIOGET_VSCREENINFO, &screen) < 0) return false;
  pixel_size = screen.bits_per_pixel == 16 ? 2 : 4;
  line_length = std::max<size_t>(memory.line_length, screen.xres * pixel_size);
  const uint64_t page_size = static_cast<uint64_t>(line_length) * screen.yres;
  errno = EINVAL;
  if (page_size == 0 || page_size > memory.smem_len) return false;
  page_count = memory.smem_len / page_size >= 2 ? 2 : 1;

  *problem = "failed to mmap framebuffer";
  memory_size = memory.smem_len;
  void* mapped = mmap(nullptr, memory_size, PROT_READ | PROT_WRITE, MAP_SHARED, framebuffer, 0);
  if (mapped == MAP_FAILED) return false;
  pages = static_cast<uint8_t*>(mapped);
  return true;
}

}  // namespace

int gfx_init() {
  font_init();
  framebuffer = open(platform::DevicePath("/dev/graphics/fb0").c_str(), O_RDWR | O_CLOEXEC);
  if (framebuffer < 0) return fail("cannot open fb0");
  errno = 0;
  perror("can open fb0");
  if (const char* problem; !open_framebuffer(&problem)) return fail(problem);
  frame.assign(static_cast<size_t>(fb_width()) * fb_height() * pixel_size, 0);
  fprintf(stderr, "framebuffer: fd %d (%d x %d)\n", framebuffer, fb_width(), fb_height());
  page = 0;
  fb_show_page(page);
  return framebuffer;
}

void gfx_exit() {
  if (pages) munmap(pages, memory_size);
  pages = nullptr;
  if (framebuffer >= 0) close(framebuffer);
  framebuffer = -1;
  frame = {};
  screen = {};
}

int fb_width() { return screen.xres; }
int fb_height() { return screen.yres; }

void gfx_font_size(int* wide_width, int* wide_height, int* ascii_width, int* ascii_height) {
  *wide_width = kWideWidth;
  *ascii_width = kAsciiWidth;
  *wide_height = *ascii_height = kGlyphHeight;
}

void gfx_color(int red, int green, int blue, int alpha) {
  colour = {static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue),
            static_cast<uint8_t>(alpha)};
}

void gfx_fill(int x1, int y1, int x2, int y2) {
  std::lock_guard<std::mutex> lock(mutex);
  fill(x1, y1, x2, y2);
}

void draw_line(int x0, int y0, int x1, int y1) {
  const int across = x1 - x0, down = y1 - y0;
  const int steps = std::max(abs(across), abs(down));
  for (int step = 1; step <= steps; ++step) {
    const int x = x0 + across * step / steps, y = y0 + down * step / steps;
    gfx_fill(x, y, x + 1, y + 1);
  }
}

int gfx_text(int x, int y, const char* text) {
  std::lock_guard<std::mutex> lock(mutex);
  while (*text) {
    if (*text < ' ') {
      ++text;
      continue;
    }
    uint32_t code_point;
    const int length = utf8_decode(&code_point, text, strlen(text));
    if (length <= 0) break;
    const Glyph glyph = font_glyph(font_glyph_index(text));
    for (int row = 0; row < glyph.height; ++row) {
      const uint8_t *pixels = glyph.alpha + row * glyph.width, *end = pixels + glyph.width;
      for (const uint8_t *start = pixels, *stop; (start = std::find(start, end, 255)) < end; start = stop) {
        stop = std::find(start, end, 0);
        const int top = y - kAscent + row;
        fill(x + (start - pixels), top, x + (stop - pixels), top + 1);
      }
    }
    x += glyph.width;
    text += length;
  }
  return x;
}

size_t fitting_size(std::string_view text) {
  int width = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    if ((text[at] & 0xC0) == 0x80) continue;  // within a character
    width += text[at] < 0x80 ? kAsciiWidth : kWideWidth;
    if (width > fb_width() && at > 0) return at;
  }
  return text.size();
}

std::vector<std::string> wrap_text(std::string_view text) {
  std::vector<std::string> lines;
  while (fitting_size(text) < text.size()) {
    const size_t fitting = fitting_size(text);
    size_t end = fitting;
    while (end > 0 && text[end] != ' ' && text[end - 1] != ',') --end;
    if (end == 0) end = fitting;
    lines.emplace_back(text.substr(0, end));
    text.remove_prefix(text[end] == ' ' ? end + 1 : end);
  }
  if (lines.empty() || !text.empty()) lines.emplace_back(text);
  return lines;
}

int surface_width(const Surface* surface) { return surface ? surface->width : 0; }
int surface_height(const Surface* surface) { return surface ? surface->height : 0; }

void gfx_blit(const Surface* surface, int sx, int sy, int w, int h, int dx, int dy) {
  if (!surface) return;
  std::lock_guard<std::mutex> lock(mutex);
  const int left = std::max({0, -sx, -dx}), top = std::max({0, -sy, -dy});
  const int right = std::min({w, surface->width - sx, fb_width() - dx});
  const int bottom = std::min({h, surface->height - sy, fb_height() - dy});
  if (left >= right) return;
  for (int y = top; y < bottom; ++y) {
    const size_t offset = (static_cast<size_t>(sy + y) * surface->stride + sx + left) * pixel_size;
    memcpy(pixel_at(dx + left, dy + y), surface->data + offset, (right - left) * pixel_size);
  }
}

void gfx_flip() {
  std::lock_guard<std::mutex> lock(mutex);
  page = (page + 1) % std::max(page_count, 1);
  for (int y = 0; y < fb_height(); ++y) memcpy(page_row(y), pixel_at(0, y), fb_width() * pixel_size);
  fb_show_page(page);
}

int fb_show_page(int page) {
  screen.yoffset = page * screen.yres;
  const int result = platform::DeviceRequest(framebuffer, FBIOPUT_VSCREENINFO, &screen);
  if (result >= 0) return result;
  perror("active fb swap failed");
  return 0;
}

int button_height() { return fb_height() / 8; }

int button_width() {
  constexpr int kWord = 7 * kAsciiWidth, kMargin = 4;
  return std::min(std::max(button_height(), kWord + 2 * kMargin), fb_width() / 3);
}

void gfx_overlay_buttons(bool with_middle) {
  std::lock_guard<std::mutex> lock(mutex);
  page = (page + 1) % std::max(page_count, 1);
  const int width = button_width();
  const auto copy = [width](int x, int y) { memcpy(page_row(y) + x * pixel_size, pixel_at(x, y), width * pixel_size); };
  for (int y = fb_height() - button_height(); y < fb_height(); ++y) {
    copy(0, y);
    copy(fb_width() - width, y);
    if (with_middle) copy((fb_width() - width) / 2, y);
  }
}

}  // namespace graphics
