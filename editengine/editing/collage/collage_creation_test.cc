#include "editing/collage/collage_creation.h"

#include <exempi-2.0/exempi/xmp.h>
#include <gmock/gmock.h>

#include "editing/collage/collage_client_for_android.h"
#include "editing/collage/mix_layout_computation.h"
#include "util/jpeg/decode_jpeg.h"

namespace lumora_editing_collage {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::Ge;

struct Box {
  double x, y, width, height;
};

struct Photo {
  int width, height;
  std::vector<Box> faces;  // in pixels
  Box tile;                // where it must appear, in thousandths of the canvas
  Box crop;                // and what of it, in fractions of the photo
};

constexpr int kSide = 1000;

// A photo whose red tells the column, green the row, and blue the photo.
void AddPhoto(const Photo& photo, PhotoList* photos) {
  const int blue = 28 * photos->size();
  CollagePhoto& added = photos->emplace_back();
  ASSERT_TRUE(added.image.InitFromDimensions(photo.width, photo.height, 4, 1, 1));
  for (int y = 0; y < photo.height; ++y) {
    for (int x = 0; x < photo.width; ++x) {
      const int levels[] = {255 * x / (photo.width - 1), 255 * y / (photo.height - 1), blue, 0};
      std::copy_n(levels, 4, ElementAt<uint8_t>(*added.image.buffer(), x, y));
    }
  }
  for (const Box& face : photo.faces) {
    auto* box = added.faces.add_compact_faces()->mutable_detection_box();
    box->mutable_first_point()->set_x(face.x);
    box->mutable_first_point()->set_y(face.y);
    box->mutable_second_point()->set_x(face.x + face.width);
    box->mutable_second_point()->set_y(face.y + face.height);
  }
}

// Near each corner of its tile the photo must show the place that the crop puts there, and outside it must be white.
void ExpectPhoto(const DecodedJpeg& collage, const Photo& photo, int index) {
  const Box &tile = photo.tile, &crop = photo.crop;
  const double inside = 8, outside = 6;
  for (const bool right : {false, true}) {
    for (const bool bottom : {false, true}) {
      SCOPED_TRACE(testing::Message() << "photo " << index << (bottom ? ", bottom" : ", top")
                                      << (right ? " right" : " left"));
      const double x = right ? tile.width - inside : inside, y = bottom ? tile.height - inside : inside;
      const std::vector<int> pixel = collage.Pixel(tile.x + x, tile.y + y);
      EXPECT_NEAR(pixel[0], 255 * (crop.x + crop.width * x / tile.width), 4);
      EXPECT_NEAR(pixel[1], 255 * (crop.y + crop.height * y / tile.height), 4);
      EXPECT_NEAR(pixel[2], 28 * index, 10);
      const double margin_x = tile.x + (right ? tile.width + outside : -outside);
      const double margin_y = tile.y + (bottom ? tile.height + outside : -outside);
      EXPECT_THAT(collage.Pixel(margin_x, tile.y + y), Each(Ge(235)));
      EXPECT_THAT(collage.Pixel(tile.x + x, margin_y), Each(Ge(235)));
    }
  }
}

// Each property of the packet, as "name=value".
std::vector<std::string> XmpProperties(const std::string& app1) {
  constexpr size_t kSignature = 29;
  xmp_init();
  const XmpPtr xmp = xmp_new(app1.data() + kSignature, app1.size() - kSignature);
  const XmpIteratorPtr iterator = xmp_iterator_new(xmp, nullptr, nullptr, XMP_ITER_JUSTLEAFNODES);
  const XmpStringPtr name = xmp_string_new(), value = xmp_string_new();
  std::vector<std::string> properties;
  while (xmp_iterator_next(iterator, nullptr, name, value, nullptr)) {
    properties.push_back(std::string(xmp_string_cstr(name)) + "=" + xmp_string_cstr(value));
  }
  xmp_string_free(value);
  xmp_string_free(name);
  xmp_iterator_free(iterator);
  xmp_free(xmp);
  xmp_terminate();
  return properties;
}

TEST(CollageCreationTest, ShowsTheFacesOfEveryPhoto) {
  const std::vector<Photo> collages[] = {
      // Square tiles. The panorama is the widest, but the photo with two faces takes the large tile from it; a third
      // face there is too small to count. Crops move as far towards a face as the photo reaches.
      {
          {400, 300, {}, {344, 668, 312, 312}, {0.125, 0, 0.75, 1}},
          {300, 400, {}, {668, 344, 312, 312}, {0, 0.125, 1, 0.75}},
          {300, 300, {}, {20, 668, 312, 312}, {0, 0, 1, 1}},
          {600,
           200,
           {{300, 80, 40, 40}, {5, 150, 20, 20}, {420, 60, 40, 40}},
           {20, 20, 636, 636},
           {7 / 15., 0, 1 / 3., 1}},
          {200, 500, {{80, 440, 40, 40}}, {668, 20, 312, 312}, {0, 0.6, 1, 0.4}},
          {1000, 200, {{0, 60, 50, 50}}, {668, 668, 312, 312}, {0, 0, 0.2, 1}},
      },
      // The faces of the first photo are too small together to choose the layout: the portrait's face does, and keeps
      // the tall tile.
      {
          {400, 200, {{100, 50, 16, 16}, {120, 50, 16, 16}}, {508, 508, 472, 472}, {0.045, 0, 0.5, 1}},
          {200, 400, {{50, 100, 100, 100}}, {20, 20, 472, 960}, {1 / 120., 0, 59 / 60., 1}},
          {300, 300, {}, {508, 20, 472, 472}, {0, 0, 1, 1}},
      },
      // Without faces the shape that is farthest from a square chooses: wide tiles.
      {
          {400, 300, {}, {20, 506.25, 960, 473.75}, {0, 0.1710, 1, 0.6580}},
          {300, 400, {}, {20, 20, 960, 473.75}, {0, 0.3149, 1, 0.3701}},
      },
  };
  for (const std::vector<Photo>& collage : collages) {
    PhotoList photos;
    for (const Photo& photo : collage) AddPhoto(photo, &photos);
    CollageClientForAndroid client(photos, kSide, kSide);
    std::string file;
    CreateCollage(photos, &client, &file);
    ASSERT_EQ(client.error(), "");
    const DecodedJpeg jpeg(file);
    ASSERT_EQ(jpeg.width, kSide);
    ASSERT_EQ(jpeg.height, kSide);
    EXPECT_EQ(jpeg.dpi, 300);
    for (size_t i = 0; i < collage.size(); ++i) ExpectPhoto(jpeg, collage[i], i);
    ASSERT_EQ(jpeg.app1.size(), 1u);
    EXPECT_THAT(XmpProperties(jpeg.app1[0]), ElementsAre("ZCreations:Type=VemtoraCollage"));
  }
}

TEST(CollageCreationTest, KeepsTheShapeOfPhotosOnAnyCanvas) {
  PhotoList photos;
  for (const int width : {400, 100, 250}) {
    ASSERT_TRUE(photos.emplace_back().image.InitFromDimensions(width, 200, 3, 1, 1));
    for (const float canvas_ratio : {0.5f, 1.0f, 16 / 9.0f}) {
      std::vector<TilePlacement> tiles;
      if (!ComputeMixLayout(photos, canvas_ratio, &tiles)) continue;
      for (size_t i = 0; i < tiles.size(); ++i) {
        const float shown = tiles[i].crop.Width() * photos[i].image.width() / (tiles[i].crop.Height() * 200);
        EXPECT_NEAR(shown, canvas_ratio * tiles[i].half_width / tiles[i].half_height, 1e-4) << i << " of " << width;
      }
    }
  }
}

TEST(CollageCreationTest, SaysWhyThereIsNoCollage) {
  struct {
    int photo_count, width, height;
    const char* error;
  } cases[] = {
      {0, 100, 100, "Fail to compute the layout."},
      {1, 100, 100, "Fail to compute the layout."},
      {10, 100, 100, "Fail to compute the layout."},
      {4, 0, 100, "Client fails to create an output image."},
      {4, 32768, 32768, "Client fails to create an output image."},
      {4, 70000, 10, "Fail to serialize xmp data"},
  };
  for (const auto& [photo_count, width, height, error] : cases) {
    PhotoList photos;
    for (int i = 0; i < photo_count; ++i) photos.emplace_back();
    CollageClientForAndroid client(photos, width, height);
    std::string file = "something older";
    CreateCollage(photos, &client, &file);
    EXPECT_EQ(client.error(), error);
    EXPECT_EQ(file, "");
  }
}

}  // namespace
}  // namespace lumora_editing_collage
