#include "patch_detectors/vlf/CompactFeature.h"

#include <cmath>
#include <complex>
#include <numbers>
#include <set>
#include <sstream>

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/TestImages.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vlf/Picture.h"

namespace {

constexpr int32 kWidth = 24, kHeight = 30;
constexpr char kSpecs[] =
    "fpr arr = ebs_FloatArr ( ) specs = vlf_Specs 1.00 tilt = 0 pan = 5 roll = 10 tilt dev = 0 pan dev = 0 roll dev = "
    "20 "
    "trans dev = 1 scale dev = 0 active stages = 1\n";

// Answers that tell which of the 16 was chosen.
constexpr char kAnswers[] = "act arr = ( 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15 ) act shift = 16\n";
constexpr char kThresholds[] = "thr arr = ( 10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110, 120, 130, 140, 150 )\n";

class Random {
 public:
  int32 below(int32 limitA) { return (seedE = ebs_randomInt(seedE)) / 7 % limitA; }

 private:
  uint32 seedE = 1;
};

// The cells of an atom, which fit into the window.
struct Atom {
  Atom() = default;  // the whole window
  Atom(Random& randomA, int32 colsA, int32 rowsA)
      : cols(colsA), rows(rowsA), w(1 + randomA.below(kWidth / colsA)), h(1 + randomA.below(kHeight / rowsA)) {
    x = randomA.below(kWidth + 1 - cols * w);
    y = randomA.below(kHeight + 1 - rows * h);
  }

  std::string text() const {
    std::ostringstream text;
    text << "x = " << x << " y = " << y << " w = " << w << " h = " << h;
    return text.str();
  }
  int32 pixels() const { return cols * w * rows * h; }
  // The sum of function( pixel, row, column ) over all pixels below the cells.
  template <class Function>
  auto sum(const eim_ByteImage& imageA, Function functionA) const {
    decltype(functionA(0, 0, 0)) sum{};
    for (int32 j = 0; j < rows * h; ++j) {
      for (int32 i = 0; i < cols * w; ++i) sum += functionA(imageA.row(y + j)[x + i], j / h, i / w);
    }
    return sum;
  }
  double mean(const eim_ByteImage& imageA) const {
    return sum(imageA, [](double pixel, int32, int32) { return pixel; }) / pixels();
  }
  double deviation(const eim_ByteImage& imageA) const {
    const double mean = this->mean(imageA);
    return std::sqrt(sum(imageA, [&](double pixel, int32, int32) { return std::pow(pixel - mean, 2); }) / pixels());
  }

  int32 cols = 1, rows = 1, w = kWidth, h = kHeight, x = 0, y = 0;
};

// Evaluates a feature on the whole image, and turned or mirrored copies of the feature on equally changed copies of the
// image: all must say the same. Returns the activity.
float activityOf(const ebs_Object& featureA, const eim_ByteImage& imageA, float toleranceA) {
  eim_IntImage sums, squareSums;
  vlf_Patch patch;
  patch.setImage(imageA, sums, squareSums);
  const float activity = dynamic_cast<const vlf_Feature&>(featureA).activity(patch);
  const int32 width = imageA.width(), height = imageA.height();
  const auto expectSame = [&](int32 widthA, int32 heightA, auto sourceA, auto changeA) {
    eim_ByteImage changed(widthA, heightA);
    for (int32 y = 0; y < heightA; ++y) {
      for (int32 x = 0; x < widthA; ++x) {
        const auto [sourceX, sourceY] = sourceA(x, y);
        changed.row(y)[x] = imageA.row(sourceY)[sourceX];
      }
    }
    const ebs_ObjectPtr object = featureA.clone();
    vlf_Feature& feature = dynamic_cast<vlf_Feature&>(*object);
    changeA(feature);
    patch.setImage(changed, sums, squareSums);
    EXPECT_EQ(feature.patchWidth(), widthA);
    EXPECT_NEAR(feature.activity(patch), activity, toleranceA);
  };
  using Point = std::pair<int32, int32>;
  expectSame(
      height, width, [&](int32 x, int32 y) { return Point(y, height - 1 - x); }, [](auto& f) { f.roll(90); });
  expectSame(
      height, width, [&](int32 x, int32 y) { return Point(width - 1 - y, x); }, [](auto& f) { f.roll(-90); });
  expectSame(
      width, height, [&](int32 x, int32 y) { return Point(width - 1 - x, y); }, [](auto& f) { f.mirror(0); });
  expectSame(
      width, height, [&](int32 x, int32 y) { return Point(x, height - 1 - y); }, [](auto& f) { f.mirror(90); });
  return activity;
}

}  // namespace

class vlf_CompactAtoms : public testing::Test {
 protected:
  void SetUp() override { vlf_initLib(); }

  // The feature of one atom, with thresholds that no window fails.
  float activity(const char* classA, const std::string& firstFieldsA, const std::string& atomA, float toleranceA = 0) {
    const std::string text = std::string(classA) + " 1.00 patch width = 24 patch height = 30 " + firstFieldsA +
                             "rej thr arr = ebs_FloatArr ( -1000 ) " + kSpecs + atomA;
    return activityOf(*ebs_objectFrom(text), imageE, toleranceA);
  }
  // Of 16 answers, the one for an argument between 0 and 16.
  static void expectAnswer(float activityA, double argumentA) {
    EXPECT_LE(std::abs(activityA + 0.5 - std::clamp(argumentA, 0.5, 15.5)), 0.57) << argumentA;
  }

  Random randomE;
  const eim_ByteImage imageE{eim_testPicture(kWidth, kHeight)};
};

TEST_F(vlf_CompactAtoms, RectanglesCompareTheirCells) {
  const double deviation = Atom().deviation(imageE);
  for (int32 i = 0; i < 10 * vlf_CELL_SHAPES; ++i) {
    const int32 type = i % vlf_CELL_SHAPES;
    const vlf_CellShape& shape = vlf_cellShapes[type];
    const Atom atom(randomE, shape.cols, shape.rows);
    const double value =
        atom.sum(imageE, [&](double pixel, int32 row, int32 col) { return pixel * shape.cell(row, col); });
    std::ostringstream text;
    text << atom.text() << " type = " << type << " arg offset = 134217728 arg weight = 20 " << kAnswers;
    SCOPED_TRACE(text.str());
    expectAnswer(activity("vlf_CompactRectFeature",
                          "inv area = 0.00138888889 min variance = 0 stage size arr = ebs_ShortArr ( 1 ) ", text.str()),
                 8 + value / deviation * 20 / 1024);
  }
}

TEST_F(vlf_CompactAtoms, RectanglesSeeTheSameInManyWindowsAsInEach) {
  std::ostringstream text;
  text << "vlf_CompactRectFeature 1.00 patch width = 24 patch height = 30 inv area = 0.00138888889 min variance = 0 "
          "stage size arr = ebs_ShortArr ( 5, 14, 38 ) rej thr arr = ebs_FloatArr ( 38, 155, 468 ) "
       << ebs_changed(kSpecs, "active stages = 1", "active stages = 3");
  for (int32 i = 0; i < 3 * vlf_CELL_SHAPES; ++i) {
    const int32 type = i % vlf_CELL_SHAPES;
    text << Atom(randomE, vlf_cellShapes[type].cols, vlf_cellShapes[type].rows).text() << " type = " << type
         << " arg offset = 134217728 arg weight = 20 " << kAnswers;
  }
  const ebs_ObjectPtr object = ebs_objectFrom(text.str());
  const auto& feature = dynamic_cast<const vlf_Feature&>(*object);

  vlf_Picture picture;
  picture.pixelsE = eim_testPicture(kWidth + 30, kHeight + 10);
  picture.prepare({kWidth, kHeight});
  std::set<uint32> stages;
  for (const int32 part : {1, 4, 100}) {  // one of so many windows
    std::vector<ets_Int2DVec> corners;
    for (int32 y = 0; y <= 10; ++y) {
      for (int32 x = 0; x <= 30; ++x) {
        if (randomE.below(part) == 0) corners.emplace_back(x, y);
      }
    }
    // Between the first and the last they may come twice and in any order.
    const std::vector<ets_Int2DVec> again(corners.rbegin(), corners.rend());
    corners.insert(corners.begin() + corners.size() / 2, again.begin(), again.end());
    std::vector<vlf_Opinion> opinions(corners.size());
    feature.evaluateAll(picture.window(3, 2), corners, opinions);
    for (size_t i = 0; i < corners.size(); ++i) {
      vlf_Opinion expected;
      feature.evaluate(picture.window(corners[i].x, corners[i].y), expected);
      EXPECT_TRUE(opinions[i].hasSameFields(expected)) << corners[i].x << " " << corners[i].y;
      stages.insert(expected.stageE);
    }
  }
  EXPECT_EQ(stages.size(), 4);
}

TEST_F(vlf_CompactAtoms, QuadsCompareBrightAndDarkCells) {
  for (int32 i = 0; i < 200; ++i) {
    const Atom atom(randomE, 4, 4);
    const int32 sig = randomE.below(65536);
    const double value = atom.sum(
        imageE, [&](double pixel, int32 row, int32 col) { return sig >> (4 * row + col) & 1 ? pixel : -pixel; });
    std::ostringstream text;
    text << atom.text() << " sig = " << sig << " arg weight = 8 arg offset = 10 " << kThresholds << kAnswers;
    SCOPED_TRACE(text.str());
    expectAnswer(
        activity("vlf_CompactQuadFeature", "min variance = 0 stage size arr = ebs_ShortArr ( 1 ) ", text.str()),
        (value / atom.pixels() / atom.deviation(imageE) + 10) * 0.8);
  }
}

TEST_F(vlf_CompactAtoms, WavesMeasureOneFrequency) {
  for (int32 i = 0; i < 200; ++i) {
    const Atom atom(randomE, 5, 5);
    const int32 kx = randomE.below(255) - 127, ky = randomE.below(255) - 127, step = randomE.below(60);
    const double mean = atom.mean(imageE);
    const auto window = [step](int32 cell) { return std::exp(-9 * std::pow((cell - 2) * step / 128.0, 2)); };
    const std::complex<double> wave = atom.sum(imageE, [&](double pixel, int32 row, int32 col) {
      const double phase = (col * kx + row * ky) * std::numbers::pi / 128;
      return std::polar((pixel - mean) * window(row) * window(col), phase);
    });
    std::ostringstream text;
    text << atom.text() << " kx = " << kx << " ky = " << ky << " gauss start = " << 128 - 2 * step
         << " gauss step = " << step << " arg weight = 2000 arg offset = 0 " << kThresholds << kAnswers;
    SCOPED_TRACE(text.str());
    expectAnswer(
        activity("vlf_CompactWaveFeature",
                 "min variance = 0 cols = 5 stage size arr = ebs_ShortArr ( 1 ) acc thr arr = ebs_FloatArr ( ) ",
                 text.str(), 1),
        200 * std::norm(wave / (atom.pixels() * atom.deviation(imageE))));
  }
}
