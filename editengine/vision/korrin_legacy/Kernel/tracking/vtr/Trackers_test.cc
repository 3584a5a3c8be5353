/*
 * Runs the trackers on small drawn pictures in which the places of the faces are known. One
 * detector finds a pasted patch and counts its searches, another returns just what it is told, so
 * both the tracks and the moments of searching can be checked. The tests cover ids while faces
 * cross, which detections begin a track, when a new search is due, and the smoothing of a
 * trembling face.
 */
#include "foundation/ebs/ObjectTest.h"
#include "tracking/vde/TestDetector.h"
#include "tracking/vtr/Library.h"
#include "tracking/vtr/StdTracker.h"
#include "tracking/vtr/TestTracker.h"

namespace {

using testing::HasSubstr;

constexpr int32 kFace = 24;  // pixels

// Landmarks of a face at a position: the eyes and, when three are wanted, the mouth.
egp_SpatialGraph landmarksAt(float xA, float yA, int32 countA = 2) {
  // Measured from the upper left corner of the face. The index wraps around after three, so a test
  // can ask for 300'001 landmarks; the fourth lies on the first but has the id 3.
  constexpr float kPlaces[][2] = {{4.5f, 6}, {19.5f, 6}, {12, 20}};
  egp_SpatialGraph graph;
  for (int32 i = 0; i < countA; ++i) {
    egp_SpatialNode& node = graph.addNode();
    node.idE = i;
    node.posE = {xA + kPlaces[i % 3][0], yA + kPlaces[i % 3][1], 0};
  }
  return graph;
}

// Counts its searches of whole images, and those in windows, which are the revisors'. Begins with a detection that is
// none, as detectors need not sort.
class CountingDetector : public vde_TestDetector {
 public:
  using vde_TestDetector::vde_TestDetector;

  int32 process(const eim_Image& imageA, const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) const override {
    // An empty region stands for the whole image.
    ++(regionA.isEmpty() ? searchesE : revisionsE);
    eim_ByteImage image = byteImage(imageA);
    for (const ets_IntRect& rect : exclusionsE) {
      image.copy(rect.vecMin.x, rect.vecMin.y, eim_ByteImage(rect.width(), rect.height()));
    }
    vde_DetInfoArr found;
    vde_TestDetector::process(image, regionA, found);
    infoArrA = vde_DetInfoArr{vde_DetInfo({0, 0, 1}, -0.5)};
    infoArrA.append(found);
    return infoArrA.size();
  }
  bool addExclusion(const ets_IntRect& rectA) override {
    exclusionsE.push_back(rectA);
    return true;
  }
  bool clearExclusions() override {
    exclusionsE.clear();
    return true;
  }

  mutable int32 searchesE = 0;
  mutable int32 revisionsE = 0;

 protected:
  bool landmarks(const vde_DetInfo& infoA, const eim_Image*, egp_SpatialGraph& graphA, float&) const override {
    graphA = landmarksAt(infoA.ulsE.x, infoA.ulsE.y);
    return true;
  }

 private:
  std::vector<ets_IntRect> exclusionsE;
};

vtr_MultiTracker multiTracker(const ebs_ObjectPtr& detectorA) {
  vtr_MultiTracker tracker = vtr_testTracker();
  tracker.detectorE.share(detectorA);
  return tracker;
}

// With the same parts.
vtr_StdTracker stdTracker() {
  // Kept in a variable because vtr_trackOf returns a reference into it.
  const vtr_MultiTracker multiTracker = vtr_testTracker();
  const vtr_StdTrack& track = vtr_trackOf(multiTracker);
  vtr_StdTracker tracker;
  tracker.revisorE = track.revisorE;
  tracker.flowE = track.flowE;
  tracker.filterE = track.filterE;
  tracker.graphSimThrE = track.graphSimThrE;
  return tracker;
}

// A picture with faces, which may lie outside.
eim_ByteImage pictureWith(const eim_ByteImage& faceA, std::initializer_list<ets_Int2DVec> positionsA) {
  constexpr int32 kWidth = 150, kHeight = 60;
  // The canvas has a margin of one face on both sides, so that a face can be pasted partly
  // outside: x = -10 becomes 14 on the canvas, and the cut from 24 on leaves its right 14 columns.
  // At -24 or less nothing would show, and it is left out.
  eim_ByteImage canvas(eim_testPicture(kWidth + 2 * kFace, kHeight)), image;
  for (const ets_Int2DVec& position : positionsA) {
    if (position.x > -kFace) vde_paste(canvas, faceA, position.x + kFace, position.y);
  }
  image.copy(canvas, ets_IntRect(kFace, 0, kFace + kWidth, kHeight));
  return image;
}

// How far the track with the id is from a position; far for none.
double distance(const vde_TrackInfoArr& infosA, int32 idA, const ets_Int2DVec& positionA) {
  for (const vde_TrackInfo& info : infosA) {
    if (info.idE == idA) return (info.graphE.node(0).posE - landmarksAt(positionA.x, positionA.y).node(0).posE).norm();
  }
  // Fails every check against a largest distance, so a missing id is noticed.
  return 1e10;
}

TEST(MultiTracker, KeepsTheIdsOfFacesThatCross) {
  vtr_initLib();
  const eim_ByteImage face = vde_testPatch(1, kFace);
  const auto detector = ert_make<CountingDetector>(face);
  vtr_MultiTracker tracker = multiTracker(detector);

  constexpr int32 kInterval = 30;  // between searches
  for (const bool isBlinding : {true, false}) {
    SCOPED_TRACE(isBlinding ? "blinding" : "");
    if (!isBlinding) tracker.blindRegionE.release();
    tracker.reset();
    // Lets the search in the first image pass the check of the interval.
    int32 lastSearch = -kInterval;
    // The second face starts at x = 100, goes left by 2 pixels an image and turns back at i = 65,
    // while the first goes right by 1, so they meet at about i = 31. The second leaves the picture
    // after i = 50 and is wholly inside again from i = 80 on.
    for (int32 i = 0; i < 110; ++i) {
      SCOPED_TRACE(i);
      // Both look alike. They touch where they cross; then one is away for a while.
      const ets_Int2DVec first(6 + i, 6), second(std::abs(i - 65) * 2 - 30, 6 + kFace);
      const int32 searches = detector->searchesE;
      vde_TrackInfoArr infos;
      const int32 count = tracker.process(pictureWith(face, {first, second}), -1, infos);
      EXPECT_EQ(count, infos.size());
      EXPECT_LT(distance(infos, 0, first), 2);
      // A loss may cause a search up to i = 64, so the next regular one comes by i = 94, when the
      // face is back. It then has a new id.
      if (i <= 50 || i >= 95) {
        EXPECT_LT(distance(infos, i <= 50 ? 1 : 2, second), 2);
      }
      const bool isLoss = i > 50 && i < 65 && infos.size() == 1;
      if (detector->searchesE == searches) continue;
      EXPECT_TRUE(i - lastSearch == kInterval || isLoss);
      lastSearch = i;
    }
  }
  EXPECT_GT(detector->revisionsE, 20);
}

// Gives the detections that it is told, with as many landmarks as gdx says.
class ToldDetector : public vde_Detector {
 public:
  int32 width() const override { return kFace; }
  int32 height() const override { return kFace; }
  int32 process(const eim_Image&, const ets_IntRect&, vde_DetInfoArr& infoArrA) const override {
    infoArrA = infosE;
    return infoArrA.size();
  }

  vde_DetInfoArr infosE;

 protected:
  bool landmarks(const vde_DetInfo& infoA, const eim_Image*, egp_SpatialGraph& graphA, float&) const override {
    graphA = landmarksAt(infoA.ulsE.x, infoA.ulsE.y, infoA.gdxE);
    return infoA.gdxE > 0;
  }
};

TEST(MultiTracker, BeginsATrackForEachObject) {
  vtr_initLib();
  const auto detector = ert_make<ToldDetector>();
  vtr_MultiTracker tracker = multiTracker(detector);
  dynamic_cast<vtr_StdTrack&>(*tracker.trackE).filterE.release();  // it gives each the eyes alone
  const auto infoAt = [](float x, float activity, int32 nodes) {
    return vde_DetInfo({x, 10, 1}, activity, 0, 0, 0, nodes);
  };
  // Each step is one image: what the detector returns and the ids that must come out. In the
  // second step 1 is missing, as a detection that begins no track may still use up an id; in the
  // third the tracks go on though nothing is detected.
  const struct {
    vde_DetInfoArr infos;
    std::vector<int32> ids;
  } kSteps[] = {
      {{infoAt(10, -0.5, 2)}, {-1}},
      // Nothing, something, something without landmarks, the first again, and another one with more landmarks.
      {{infoAt(90, -0.5, 2), infoAt(50, 0.5, 2), infoAt(90, 0.5, 0), infoAt(51, 0.5, 2), infoAt(50, 0.5, 3)}, {0, 2}},
      {{}, {0, 2}},
  };
  for (const auto& [infos, ids] : kSteps) {
    detector->infosE = infos;
    vde_TrackInfoArr tracks;
    EXPECT_EQ(tracker.process(pictureWith(eim_ByteImage(), {}), -1, tracks), int32(ids.size()));
    std::vector<int32> trackIds;
    for (const vde_TrackInfo& track : tracks) trackIds.push_back(track.idE);
    EXPECT_EQ(trackIds, ids);
  }

  // After a model that ends too early, no track is left that knows the former detector.
  const std::string half = "vtr_MultiTracker 1.00 detector = NULL";
  esm_InMemStream in(half.data(), half.size(), esm_IO_TEXT);
  EXPECT_THROW(in >> tracker, ert_Error);
  tracker.detectorE.share(detector);
  vde_TrackInfoArr tracks;
  EXPECT_EQ(tracker.process(pictureWith(eim_ByteImage(), {}), -1, tracks), 0);

  // 3000 objects are accepted and 3001 refused. Landmarks have a limit of their own, which a
  // single object can exceed.
  for (const auto& [infos, reason] : {std::pair(vde_DetInfoArr(3000), "no error"),
                                      {vde_DetInfoArr(3001), "too many objects to follow"},
                                      {vde_DetInfoArr{infoAt(10, 0.5, 300'001)}, "too many landmarks to follow"}}) {
    detector->infosE = infos;
    EXPECT_THAT(ert_messageOf([&] { tracker.process(pictureWith(eim_ByteImage(), {}), -1, tracks); }),
                HasSubstr(reason));
  }
}

TEST(StdTracker, DetectsOnlyWhenItMust) {
  vtr_initLib();
  const eim_ByteImage face = vde_testPatch(1, kFace);
  const auto detector = ert_make<CountingDetector>(face);
  vtr_StdTracker tracker = stdTracker();
  // Begins with one entry to show that process leaves the array alone without a detector.
  vde_TrackInfoArr infos{vde_TrackInfo()};
  EXPECT_EQ(tracker.process(face, 0, infos), 0);
  EXPECT_EQ(infos.size(), 1);
  tracker.detectorE = vtr_Range();
  EXPECT_THAT(ert_messageOf([&] { tracker.process(face, 0, infos); }),
              HasSubstr("wrong detector (vtr_Range) attached"));

  tracker.detectorE.share(detector);
  // At quality 1 a search is due after more than 1 s, at quality 0 after more than 5. So 11.1
  // searches, 1.1 s after the first, while 13 does not. At 13.1 the face is gone and is searched
  // for at once, and again at 13.2; the time 2 goes back and begins a new film.
  tracker.detectionIntervalE = {1, 5};
  tracker.revisionIntervalE = {0.3f, 5};
  const struct {
    double time;
    float quality;
    int32 x;  // of the face; none when negative
    int32 searches;
  } kSteps[] = {
      {10, 1, 20, 1},    {10.1, 1, 21, 0}, {10.5, 1, 23, 0}, {11.1, 1, 25, 1}, {13, 0, 27, 0},
      {13.1, 0, -99, 1}, {13.2, 0, 90, 1}, {13.3, 0, 91, 0}, {2, 0, 30, 1},    {2.1, 0, 31, 0},
  };
  for (const auto& [time, quality, x, searches] : kSteps) {
    SCOPED_TRACE(time);
    const int32 before = detector->searchesE;
    tracker.setQuality(quality);
    tracker.process(pictureWith(face, {{x, 20}}), time, infos);
    EXPECT_EQ(detector->searchesE - before, searches);
    EXPECT_EQ(infos.size(), x < 0 ? 0 : 1);
    if (x >= 0) {
      EXPECT_LT(distance(infos, 0, {x, 20}), 1);
    }
  }
  // The refused value leaves the 0 of the last step in place.
  EXPECT_THAT(ert_messageOf([&] { tracker.setQuality(1.5); }),
              HasSubstr("bool vtr_StdTracker::setQuality( float qualityA ):\nquality out of range"));
  EXPECT_EQ(tracker.qualityE, 0);
}

// Also without times, which filters need.
TEST(Trackers, SmoothAFaceThatTrembles) {
  vtr_initLib();
  const eim_ByteImage face = vde_testPatch(1, kFace);
  const auto detector = ert_make<CountingDetector>(face);
  // The leading :: is needed because the new variable already hides the function of that name.
  vtr_StdTracker stdTracker = ::stdTracker();
  stdTracker.detectorE.share(detector);
  // 20 images at 30 a second last less than a second, so neither interval runs out after the first
  // image.
  stdTracker.detectionIntervalE = stdTracker.revisionIntervalE = {10, 10};
  EXPECT_TRUE(stdTracker.setSmoothness(1));
  vtr_MultiTracker multiTracker = ::multiTracker(detector);
  multiTracker.setSmoothness(1);
  for (const vde_Tracker* const tracker :
       {static_cast<vde_Tracker*>(&stdTracker), static_cast<vde_Tracker*>(&multiTracker)}) {
    SCOPED_TRACE(tracker->classId().name());
    for (int32 i = 0; i < 20; ++i) {
      vde_TrackInfoArr infos;
      tracker->process(pictureWith(face, {{i % 2 ? 61 : 59, 20}}), -1, infos);
      // The face jumps between 59 and 61, 1 pixel from the middle, so a track that is not smoothed
      // would miss the limit of 0.7. The first ten images let the filters settle.
      if (i >= 10) {
        EXPECT_LT(distance(infos, 0, {60, 20}), 0.7) << i;
      }
    }
  }
}

}  // namespace
