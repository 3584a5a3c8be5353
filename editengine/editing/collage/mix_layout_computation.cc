#include "editing/collage/mix_layout_computation.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "editing/collage/collage_layouts.h"

namespace lumora_editing_collage {
namespace {

// A photo whose region of interest is smaller than this in both directions has no say in the choice of the layout.
constexpr float kSmallRegion = 0.25f;
// How much of the displaced photo's region the region of a photo must cover to take over the largest tile.
constexpr float kMinRegionShare = 0.25f;

// What the choice of layout and crop depends on.
struct PhotoContent {
  float width, height;  // of the photo, in pixels
  int face_count = 0;
  Rectangle<float> region{0, 0, 1, 1};  // of interest, in fractions of the photo; may reach outside it

  float Area() const { return region.Width() * region.Height(); }
  // The region's width to its height, in pixels.
  float Ratio() const { return region.Width() * width / (region.Height() * height); }
};

// The face boxes in pixels, without those that are at most half as wide as the widest.
std::vector<Rectangle<float>> LargeFaces(const CollagePhoto& photo) {
  std::vector<Rectangle<float>> faces;
  int max_width = 0;
  for (const auto& face : photo.faces.compact_faces()) {
    const auto& first = face.detection_box().first_point();
    const auto& second = face.detection_box().second_point();
    const int width = second.x() - first.x(), height = second.y() - first.y();
    if (width <= 0 || height <= 0) continue;  // clamped away at the border
    faces.emplace_back(first.x(), first.y(), width, height);
    max_width = std::max(max_width, width);
  }
  std::erase_if(faces, [&](const Rectangle<float>& face) { return face.Width() <= max_width / 2; });
  return faces;
}

// The region around all faces, each widened or heightened to the shape of the photo.
Rectangle<float> RegionOfInterest(const std::vector<Rectangle<float>>& faces, float width, float height) {
  const float photo_ratio = width / height;
  Rectangle<float> region;
  for (const Rectangle<float>& face : faces) {
    const float face_ratio = face.Width() / face.Height();
    const float half_width = (photo_ratio > 1 ? face.Width() * (photo_ratio / face_ratio) : face.Width()) * 0.5f;
    const float half_height = (photo_ratio > 1 ? face.Height() : face.Height() * (face_ratio / photo_ratio)) * 0.5f;
    const float x = (face.min.x + face.max.x) * 0.5f, y = (face.min.y + face.max.y) * 0.5f;
    region.min = {std::min(region.min.x, x - half_width), std::min(region.min.y, y - half_height)};
    region.max = {std::max(region.max.x, x + half_width), std::max(region.max.y, y + half_height)};
  }
  return {region.min.x / width, region.min.y / height, region.Width() / width, region.Height() / height};
}

std::vector<PhotoContent> ComputeRegionsOfInterest(const PhotoList& photo_list) {
  std::vector<PhotoContent> contents;
  for (const CollagePhoto& photo : photo_list) {
    PhotoContent content = {static_cast<float>(photo.image.width()), static_cast<float>(photo.image.height())};
    const std::vector<Rectangle<float>> faces = LargeFaces(photo);
    content.face_count = faces.size();
    if (!faces.empty()) content.region = RegionOfInterest(faces, content.width, content.height);
    contents.push_back(content);
  }
  return contents;
}

// The photo with the most faces decides, and among equals the one whose region is farthest from a square.
const CollageLayout& ChooseLayout(std::span<const CollageLayout> layouts, const std::vector<PhotoContent>& photos) {
  if (layouts.size() == 1) return layouts[0];
  std::pair<int, float> best = {0, -1};
  bool is_wide = true;
  for (const PhotoContent& photo : photos) {
    const bool is_small = photo.region.Width() < kSmallRegion && photo.region.Height() < kSmallRegion;
    const std::pair<int, float> rank = {is_small ? 0 : photo.face_count, std::abs(photo.Ratio() - 1)};
    if (rank > best) {
      best = rank;
      is_wide = photo.Ratio() >= 1;
    }
  }
  return layouts[is_wide];
}

// Which photo each tile of the layout gets.
std::vector<int> AssignTiles(const CollageLayout& layout, const std::vector<PhotoContent>& photos) {
  // Narrow content to narrow tiles, which come first.
  std::vector<int> photo_at_tile(photos.size());
  std::iota(photo_at_tile.begin(), photo_at_tile.end(), 0);
  std::ranges::stable_sort(photo_at_tile, {}, [&](int photo) { return photos[photo].Ratio(); });

  const auto largest_tile =
      std::ranges::max_element(layout.tiles(), {}, [](const LayoutTile& tile) { return tile.width * tile.height; });
  int& at_largest_tile = photo_at_tile[largest_tile - layout.tiles().begin()];
  const int most_faces = std::ranges::max_element(photos, {}, &PhotoContent::face_count) - photos.begin();
  if (photos[most_faces].face_count > photos[at_largest_tile].face_count &&
      photos[most_faces].Area() > kMinRegionShare * photos[at_largest_tile].Area()) {
    std::swap(*std::ranges::find(photo_at_tile, most_faces), at_largest_tile);
  }
  return photo_at_tile;
}

struct Stretch {
  float low, high;
};

// One of this length around the centre of interest, moved into 0 to 1.
Stretch FitInside(float interest_low, float interest_high, float length) {
  const float center = interest_low + (interest_high - interest_low) * 0.5f;
  float low = center - length * 0.5f, high = center + length * 0.5f;
  if (low < 0) {
    high -= low;
    low = 0;
  } else if (high > 1) {
    low -= high - 1;
    high = 1;
  }
  low = std::max(low, 0.0f);
  return {low, low + std::min(high - low, 1.0f)};
}

TilePlacement Place(const PhotoContent& photo, const LayoutTile& tile, float canvas_ratio) {
  // Of their shapes in pixels.
  const float tile_to_photo = tile.width / tile.height * canvas_ratio / (photo.width / photo.height);
  const auto [left, right] = FitInside(photo.region.min.x, photo.region.max.x, std::min(tile_to_photo, 1.0f));
  const auto [top, bottom] = FitInside(photo.region.min.y, photo.region.max.y, std::min(1 / tile_to_photo, 1.0f));
  TilePlacement placement;
  placement.crop = {Point2f{left, top}, Point2f{right, bottom}};
  placement.half_width = tile.width * 0.5f;
  placement.half_height = tile.height * 0.5f;
  placement.center_x = placement.half_width + tile.x - 0.5f;
  placement.center_y = placement.half_height + tile.y - 0.5f;
  return placement;
}

}  // namespace

bool ComputeMixLayout(const PhotoList& photo_list, float canvas_ratio, std::vector<TilePlacement>* tiles) {
  const std::span<const CollageLayout> layouts = LayoutsFor(photo_list.size());
  if (layouts.empty()) return false;
  const std::vector<PhotoContent> photos = ComputeRegionsOfInterest(photo_list);
  const CollageLayout& layout = ChooseLayout(layouts, photos);
  const std::vector<int> photo_at_tile = AssignTiles(layout, photos);
  tiles->resize(photos.size());
  for (size_t i = 0; i < photo_at_tile.size(); ++i) {
    (*tiles)[photo_at_tile[i]] = Place(photos[photo_at_tile[i]], layout.tiles()[i], canvas_ratio);
  }
  return true;
}

Rectangle<float> DestinationRect(const TilePlacement& placement) {
  return {std::max(placement.center_x + 0.5f - placement.half_width, 0.0f),
          std::max(placement.center_y + 0.5f - placement.half_height, 0.0f), std::min(2 * placement.half_width, 1.0f),
          std::min(2 * placement.half_height, 1.0f)};
}

}  // namespace lumora_editing_collage
