// How long it takes to know where the face is in each image of a film: followed by the tracker, and detected afresh.

#include <stdio.h>

#include <numbers>
#include <vector>

#include "editengine/util/benchmark.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "tracking/vtr/TestTracker.h"

namespace {

constexpr int32 kWidth = 640, kHeight = 480, kImages = 60;

struct Image {
  // Whether the landmarks lie where the face is.
  bool shows(const egp_SpatialGraph& eyesA) const { return (eyesA.center().xy() - faceE).norm() < 10; }

  eim_ByteImage pixelsE;
  ets_Float2DVec faceE;  // between the eyes
};

// Two seconds in which a portrait sways.
std::vector<Image> makeFilm() {
  const eim_ByteImage photo(vlf_testPhoto("astronaut"));
  std::vector<Image> film(kImages);
  for (int32 i = 0; i < kImages; ++i) {
    const float phase = 2 * std::numbers::pi_v<float> * i / kImages;
    ets_Float2DAlt zoom, turn;
    zoom.setScaling(1.3f + 0.1f * std::sin(phase), {225, 100});
    turn.rotation(0.1f * std::sin(2 * phase), {225, 100});
    const ets_Float2DAlt move({1, 0, 0, 1}, {90 + 40 * std::cos(phase), 60 + 20 * std::sin(phase)});
    const ets_Float2DAlt alt = move * turn * zoom;
    film[i].pixelsE.warp(photo, alt, kWidth, kHeight);
    film[i].faceE = alt.map({225, 102});
  }
  return film;
}

// Prints the milliseconds that an image takes, and returns them. The action answers whether it knows the face's place.
template <class Action>
double measure(const char* nameA, const std::vector<Image>& filmA, Action actionA) {
  constexpr double kMegapixels = kWidth * kHeight * 1e-6;
  int32 found = 0;
  const double speed = MegapixelsPerSecond(kMegapixels * kImages, [&] {
    found = 0;
    for (const Image& image : filmA) found += actionA(image);
  });
  const double milliseconds = 1000 * kMegapixels / speed;
  printf("%-16s %8.2f ms an image, the face found in %i of %i\n", nameA, milliseconds, found, kImages);
  return milliseconds;
}

}  // namespace

int main() {
  vtr_MultiTracker tracker = vtr_testTracker();
  const std::vector<Image> film = makeFilm();
  vde_Detector& detector = tracker.detectorE.object<vde_Detector>();
  detector.setRange(tracker.scaleRangeE.minE, tracker.scaleRangeE.maxE);

  const double detecting = measure("detected afresh", film, [&](const Image& image) {
    vde_DetInfoArr infos;
    detector.process(image.pixelsE, {}, infos);
    egp_SpatialGraph eyes;
    return infos.best() && detector.graph(*infos.best(), eyes) && image.shows(eyes);
  });
  const double tracking = measure("tracked", film, [&](const Image& image) {
    vde_TrackInfoArr tracks;
    return tracker.process(image.pixelsE, -1, tracks) > 0 && image.shows(tracks[0].graphE);
  });
  printf("tracking is %.1f times as fast\n", detecting / tracking);
}
