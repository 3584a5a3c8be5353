#include <fstream>
#include <numbers>

#include "facade/vtk/Library.h"
#include "facade/vtk/Module.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "patch_detectors/vlf/test_model/Portrait.h"

namespace {

constexpr int32 kLeft = 105, kSide = 240;  // of the part of the photograph that shows the person, below its upper edge

// The film has 30 pictures a second. In it the person on the right lays her head on her shoulder and lifts it again.
eim_ByteImage picture(const eim_ByteImage& photoA, int32 numberA) {
  const auto done = [numberA](int32 beginA) { return std::clamp((numberA - beginA) / 20.0f, 0.0f, 1.0f); };
  const float lean = 45 * (done(100) - done(160));
  const ets_Float2DAlt toPicture({1, 0, 0, 1}, {-kLeft, 0});
  ets_Float2DAlt turn;
  turn.rotation(lean * std::numbers::pi_v<float> / 180, {225, 130});
  eim_ByteImage picture(2 * kSide, kSide), person;
  person.warp(photoA, toPicture, kSide, kSide);
  picture.copy(0, 0, person);
  person.warp(photoA, toPicture * turn, kSide, kSide);
  picture.copy(kSide, 0, person);
  return picture;
}

ets_Float2DVec eye(const vtk_DCR& faceA, int32 indexA) {
  return {faceA.nodeXPosition(indexA), faceA.nodeYPosition(indexA)};
}

TEST(Film, IsFollowedWhileAHeadLeans) {
  vtk_initLibraries();
  std::ifstream file(FACE_TEST_DATA "/film_module.emd", std::ios::binary);
  const std::string model(std::istreambuf_iterator<char>(file), {});
  vtk_GeneralModule module;
  module.read(model.data(), model.size());

  struct Kept {
    vtk_DCR face;
    ets_Float2DVec eyes[2];
  };
  std::vector<Kept> kept;
  const eim_ByteImage photo(vlf_testPhoto("astronaut"));
  vtk_DCR carrier;
  size_t facesBefore = 0;
  // Every third picture, from before the head leans until it is found again.
  for (int32 i = 90; i < 186; i += 3) {
    SCOPED_TRACE(i);
    const eim_ByteImage image = picture(photo, i);
    carrier.putImage(image.data(), image.width(), image.height(), vtk_GRAY_BYTE);
    carrier.acquisitionTime(i / 30.0);
    carrier >> module;
    facesBefore = kept.size();
    for (carrier = module.out(); carrier.approved(); carrier = module.out()) {
      kept.push_back({carrier, {eye(carrier, 0), eye(carrier, 1)}});
    }
    // The upright face is always there, and the first.
    ASSERT_GT(kept.size(), facesBefore);
    EXPECT_EQ(kept[facesBefore].face.trackID(), 0);
    for (const int32 k : {0, 1}) {
      EXPECT_LT((kept[facesBefore].eyes[k] - vlf_portrait::kPupils[k] + ets_Float2DVec(kLeft, 0)).norm(), 6);
    }
  }
  EXPECT_EQ(kept.size() - facesBefore, 2u);

  // What came later has not changed them.
  for (const auto& [face, eyes] : kept) {
    ASSERT_EQ(face.numberOfNodes(), 2);
    for (const int32 k : {0, 1}) EXPECT_EQ(eye(face, k), eyes[k]);
  }
}

}  // namespace
