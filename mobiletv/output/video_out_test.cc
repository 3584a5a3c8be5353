#include "mobiletv/output/video_out.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "mobiletv/drawing/dc.h"
#include "mobiletv/kernels/code_blit.h"
#include "mobiletv/output/egl_renderer.h"

namespace {

constexpr int kWidth = 250, kHeight = 150;  // of the screen

// What the application does: a context with a surface that nobody sees.
class TestRenderer : public EGLRenderer {
 public:
  explicit TestRenderer(int version) : version_(version) {
    setenv("GALLIUM_DRIVER", "softpipe", 1);  // Mesa's default driver reads textures wrongly under qemu
    display_ = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    eglInitialize(display_, nullptr, nullptr);
    eglBindAPI(EGL_OPENGL_ES_API);
    const EGLint wanted[] = {EGL_SURFACE_TYPE,
                             EGL_PBUFFER_BIT,
                             EGL_RENDERABLE_TYPE,
                             version == 2 ? EGL_OPENGL_ES2_BIT : EGL_OPENGL_ES_BIT,
                             EGL_RED_SIZE,
                             8,
                             EGL_NONE};
    EGLConfig config;
    EGLint count = 0;
    eglChooseConfig(display_, wanted, &config, 1, &count);
    const EGLint size[] = {EGL_WIDTH, kWidth, EGL_HEIGHT, kHeight, EGL_NONE};
    const EGLint client[] = {EGL_CONTEXT_CLIENT_VERSION, version, EGL_NONE};
    surface_ = eglCreatePbufferSurface(display_, config, size);
    context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, client);
    EXPECT_TRUE(eglMakeCurrent(display_, surface_, surface_, context_));
  }
  ~TestRenderer() override {
    EXPECT_EQ(GLenum{GL_NO_ERROR}, glGetError());
    eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglTerminate(display_);
  }
  bool is_es2() override { return version_ == 2; }
  int width() override { return has_size ? kWidth : 0; }
  int height() override { return has_size ? kHeight : 0; }
  int flip_egl() override {
    ++flips;
    return 0;
  }

  static inline int flips = 0;
  static inline bool has_size;  // Java may learn it late

 private:
  int version_;
  EGLDisplay display_;
  EGLSurface surface_;
  EGLContext context_;
};

struct TestWindow : OutputWindow {
  void on_event(const WindowEvent& event) override { handler(event); }
  std::function<void(const WindowEvent&)> handler = [](const WindowEvent&) {};
};

template <int version>
ObjectPtr<EGLRenderer> build_test_renderer() {
  return ObjectPtr<EGLRenderer>(new TestRenderer(version));
}

// The roads that a picture can take to the screen.
struct Road {
  const char* name;
  ObjectPtr<EGLRenderer> (*renderer)();
  bool converted;
};
constexpr Road kRoads[] = {{"Version1", build_test_renderer<1>, true},
                           {"Version2", build_test_renderer<2>, false},
                           {"Version2Converted", build_test_renderer<2>, true}};

// A 4:2:0 picture with chroma planes beside each other. Luma is noise, so that each pixel has its own place; chroma
// changes slowly, with a colour of its own in each corner.
struct TestPicture : VideoPicture {
  TestPicture(int width_, int height_) {
    width = width_;
    height = height_;
    format = PIX_YUV420;
    linesize = (width + 1) / 2 * 2 + 6;
    bytes.resize(linesize * height * 2);
    planes[0] = bytes.data();
    planes[1] = planes[0] + linesize * height;
    planes[2] = planes[1] + linesize / 2;
    std::mt19937 random(1);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        bytes[y * linesize + x] = random() % 230 + 10;
        uint8_t* chroma = &bytes[linesize * height + y / 2 * linesize + x / 2];
        chroma[0] = 60 + x / 2;
        chroma[linesize / 2] = 190 - y;
      }
    }
  }

  // Components 0 to 2 are red, green and blue.
  double color(int x, int y, int component) const {
    static constexpr double kFactors[3][2] = {{0, 1.596}, {-0.392, -0.813}, {2.017, 0}};
    const int chroma = y / 2 * linesize + x / 2;
    const double luma = planes[0][y * linesize + x];
    const double colour =
        kFactors[component][0] * (planes[1][chroma] - 128) + kFactors[component][1] * (planes[2][chroma] - 128);
    return std::clamp(full_range ? luma + colour * 224 / 255 : 1.164 * (luma - 16) + colour, 0.0, 255.0);
  }

  std::vector<uint8_t> bytes;
};

class VideoOutTest : public testing::TestWithParam<Road> {
 protected:
  void SetUp() override {
    build_renderer = GetParam().renderer;
    TestRenderer::has_size = false;
    output = build_video_out();
    TestRenderer::has_size = true;
    output->create_window(window);
    output->handle_window_events(window);
    ASSERT_TRUE(window.created && window.width == kWidth && window.height == kHeight);
  }
  void TearDown() override {
    output.reset();
    build_renderer = nullptr;
  }

  void draw_widgets(uint32_t color) {
    if (output->lock_surface() != 0) {
      ASSERT_EQ(0, output->create_surface(kWidth, kHeight));
    }
    ASSERT_EQ(0, output->lock_surface());
    dc.set_surface(output->surface);
    dc.fill_rc(output->surface.bounds(), color);
    ASSERT_EQ(0, output->update_surface(window));
  }

  void show(const VideoPicture& picture, const Rect_zorv& destination, Rect_zorv source = {}) {
    const int flips = TestRenderer::flips;
    const bool direct = !GetParam().converted && picture.format == PIX_YUV420;
    if (!GetParam().converted) {
      ASSERT_EQ(direct ? 0 : -1, output->overlay_frame(window, picture, destination));
    }
    if (!direct) {
      ViewPort view = {picture.width, picture.height, picture.format, destination, source};
      if (picture.orientation & BLIT_TRANSPOSE) std::swap(view.width, view.height);
      if (source.empty()) view.source = {0, 0, view.width, view.height};
      ASSERT_EQ(0, output->create_overlay(output->video_overlay, view));
      ASSERT_EQ(0, output->lock_overlay(output->video_overlay));
      blit_picture(picture, output->locked_overlay);
      ASSERT_EQ(0, output->update_overlay(window, output->video_overlay));
    }
    EXPECT_EQ(flips + 1, TestRenderer::flips);
  }

  // The colour at (x, y), from the top left corner, as 0x00RRGGBB.
  uint32_t pixel(int x, int y) const {
    const uint8_t* bytes = &screen[4 * (kWidth * (kHeight - 1 - y) + x)];
    return bytes[0] << 16 | bytes[1] << 8 | bytes[2];
  }
  void read_screen() { glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, screen.data()); }

  void expect_screen(const TestPicture& picture, const Rect_zorv& place, uint32_t around);

  ObjectPtr<VideoOut> output;
  TestWindow window;
  DC dc;
  std::vector<uint8_t> screen = std::vector<uint8_t>(4 * kWidth * kHeight);
};

// Compares with the formula, and what is around the picture with one colour.
void VideoOutTest::expect_screen(const TestPicture& picture, const Rect_zorv& place, uint32_t around) {
  read_screen();
  int wrong = 0;
  double largest = 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      if (intersect(place, {x, y, x + 1, y + 1}).empty()) {
        wrong += pixel(x, y) != around;
        continue;
      }
      int source_x = picture.orientation & BLIT_MIRROR ? place.right - 1 - x : x - place.left;
      int source_y = picture.orientation & BLIT_FLIP ? place.bottom - 1 - y : y - place.top;
      if (picture.orientation & BLIT_TRANSPOSE) std::swap(source_x, source_y);
      for (int c = 0; c < 3; ++c) {
        const int shown = pixel(x, y) >> (16 - 8 * c) & 255;
        largest = std::max(largest, std::abs(picture.color(source_x, source_y, c) - shown));
      }
    }
  }
  EXPECT_EQ(0, wrong) << "pixels around the picture";
  EXPECT_LE(largest, 5);
}

TEST_P(VideoOutTest, KeepsThePictureOverWidgetsThatAreDrawnAnew) {
  const TestPicture picture(214, 120);
  const Rect_zorv place = {27, 19, 27 + 214, 19 + 120};
  show(picture, place);
  draw_widgets(0x102030);
  expect_screen(picture, place, 0x102030);
}

TEST_P(VideoOutTest, ShowsAllLevelsOfPhotos) {
  TestPicture picture(57, 31);
  picture.full_range = true;
  show(picture, {0, 0, 57, 31});
  expect_screen(picture, {0, 0, 57, 31}, 0);
}

TEST_P(VideoOutTest, TurnsPictures) {
  TestPicture picture(57, 31);
  for (uint32_t orientation = 0; orientation < 8; ++orientation) {
    SCOPED_TRACE(orientation);
    picture.orientation = orientation;
    const bool turned = orientation & BLIT_TRANSPOSE;
    const Rect_zorv place = {3, 10, 3 + (turned ? 31 : 57), 10 + (turned ? 57 : 31)};
    show(picture, place);
    expect_screen(picture, place, 0);

    output->clear_screen();
    const int flips = TestRenderer::flips;
    output->draw_frame(window, picture, place, {0, 0, place.width(), place.height()});
    EXPECT_EQ(flips, TestRenderer::flips);
    expect_screen(picture, place, 0);
  }
  window.video_suppressed = true;
  output->update_surface(window);
  expect_screen(picture, {}, 0);
}

TEST_P(VideoOutTest, ScalesPictures) {
  // One colour stays that, up to the borders.
  TestPicture small(18, 10);
  std::fill(small.bytes.begin(), small.bytes.end(), 150);
  show(small, {10, 10, 90, 60});
  read_screen();
  const uint32_t color = pixel(50, 30);
  for (int y = 10; y < 60; ++y) {
    for (int x = 10; x < 90; ++x) ASSERT_EQ(color, pixel(x, y)) << x << ", " << y;
  }

  // Of a photo that is larger than the screen, the lower right quarter; its pixels would fill a third of the pool.
  std::vector<uint32_t> pixels(3000 * 2000, 0xFF0000);
  for (int y = 1000; y < 2000; ++y) std::fill_n(&pixels[3000 * y + 1500], 1500, 0x00FF00);
  VideoPicture photo;
  photo.planes[0] = reinterpret_cast<uint8_t*>(pixels.data());
  photo.linesize = 12000;
  photo.width = 3000;
  photo.height = 2000;
  photo.format = PIX_RGB32;
  show(photo, {0, 0, 30, 20}, {1510, 1010, 3000, 2000});
  read_screen();
  for (int y = 0; y < 20; ++y) {
    for (int x = 0; x < 30; ++x) ASSERT_EQ(0x00FF00u, pixel(x, y)) << x << ", " << y;
  }
  EXPECT_EQ(0u, pixel(50, 30)) << "the picture before it is still there";
}

INSTANTIATE_TEST_SUITE_P(Roads, VideoOutTest, testing::ValuesIn(kRoads),
                         [](const auto& road) { return std::string(road.param.name); });

TEST(VideoOut, PassesEventsOnWhileItIsReplaced) {
  ObjectPtr<VideoOut> output = build_video_out();
  EXPECT_EQ(0, output->screen_width);
  WindowEvent event = {};
  for (event.code = 0; event.code < 8; ++event.code) EXPECT_TRUE(ui_events.post(event));
  EXPECT_FALSE(ui_events.post(event));
  EXPECT_TRUE(ui_events.post(event, true));
  EXPECT_FALSE(ui_events.post(event, true));
  TestWindow window;
  std::string codes;
  window.handler = [&](const WindowEvent& event) {
    codes += std::to_string(event.code);
    if (event.code == 2) output = build_video_out();
  };
  output->handle_window_events(window);
  EXPECT_EQ("012345678", codes);
}

TEST(VideoOut, DrawsOverlaysIntoMemory) {
  const ObjectPtr<VideoOut> output = build_video_out();
  TestWindow window;
  OverlayViewPort& overlay = output->video_overlay;
  const ViewPort view = {2, 1, PIX_RGB32, {1, 2, 3, 3}, {0, 0, 2, 1}};
  EXPECT_EQ(-1, output->create_overlay(overlay, view)) << "there is no screen";
  ASSERT_EQ(0, output->create_surface(3, 3));
  ASSERT_EQ(0, output->create_overlay(overlay, view));
  ASSERT_EQ(0, output->lock_overlay(overlay));
  const uint32_t pixels[] = {0x112233, 0x445566};
  VideoPicture picture;
  picture.planes[0] = reinterpret_cast<const uint8_t*>(pixels);
  picture.linesize = 8;
  picture.width = 2;
  picture.height = 1;
  picture.format = PIX_RGB32;
  blit_picture(picture, output->locked_overlay);
  EXPECT_EQ(0, output->update_overlay(window, overlay));
  EXPECT_EQ(0x44, *output->surface.at(2, 2));

  overlay.destination.right = 4;
  EXPECT_EQ(-1, output->lock_overlay(overlay));
}

}  // namespace
