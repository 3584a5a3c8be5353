// The 8-bit layers of a network beside the float ones, on the same image, and how often both networks name the same
// digit.

#include "network_detectors/vin/Library.h"
#include "network_detectors/vin/TestDigits.h"
#include "util/benchmark.h"

namespace {

// functionA runs 200 times per timed block, and the same count goes to the timer as the amount of
// work, so it returns a rate that is inverted into a time.
template <class Function>
double microseconds(Function functionA) {
  constexpr int kRuns = 200;
  const auto runOften = [&] {
    for (int i = 0; i < kRuns; ++i) functionA();
  };
  return 1e6 / MegapixelsPerSecond(kRuns, runOften);
}

// The last column is the float time divided by the 8-bit time: 30 against 10 prints 3.0, and
// values above 1 favour the 8-bit side.
void printRow(const char* nameA, double floatTimeA, double int8TimeA) {
  printf("%-24s %10.2f %10.2f %10.1f\n", nameA, floatTimeA, int8TimeA, floatTimeA / int8TimeA);
  fflush(stdout);
}

double sameDigits(const vin_NetStack& floatNetA, const vin_Int8NetStack& int8NetA) {
  const std::vector<vin_TestDigit> digits = vin_testDigits();
  ebs_ObjectStack stack;
  int same = 0;
  for (const vin_TestDigit& digit : digits) {
    vin_Image result(floatNetA.rArea());
    vin_Int8Image int8Image, int8Result;
    int8Image.import(digit.image);
    int8Result.init(result.width(), result.height(), 0, 0);
    floatNetA.fwdMap(digit.image, result);
    int8NetA.fwdMap(int8Image, int8Result, stack);
    // Only the position of the largest output counts, the first one on a tie, so the two results
    // need not share a scale.
    same += std::max_element(result.begin(), result.end()) - result.begin() ==
            std::max_element(int8Result.begin(), int8Result.end()) - int8Result.begin();
  }
  return 100.0 * same / digits.size();
}

}  // namespace

int main() {
  vin_initLib();
  const vin_NetStack floatNet = vin_testNetwork();
  // The reference has to stay in scope as long as int8Net, which is the object behind it.
  const ebs_ObjectRef int8Ref = floatNet.convertToInt8();
  const auto& int8Net = int8Ref.object<vin_Int8NetStack>();
  ebs_ObjectStack stack;

  vin_Image image = vin_testDigits()[0].image, result;
  vin_Int8Image int8Image, int8Result;
  int8Image.import(image);
  const auto measure = [&](const vin_Net& floatLayerA, const vin_Int8Net& int8LayerA) {
    // Both results get their size before the timing starts, so resizing is not measured.
    const vin_ImageSize& size = floatLayerA.rArea();
    result.size(size.w, size.h);
    int8Result.size(size.w, size.h);
    printRow(floatLayerA.classId().name(), microseconds([&] { floatLayerA.fwdMap(image, result); }),
             microseconds([&] { int8LayerA.fwdMap(int8Image, int8Result, stack); }));
  };

  printf("%-24s %10s %10s %10s\n", "microseconds", "float", "8 bit", "ratio");
  measure(floatNet, int8Net);
  // Measuring the whole network wrote only to the results, so the first layer still gets the test
  // digit. From then on each layer gets what the one before it computed in its own number format,
  // which needs the layers of both networks in the same order.
  for (int i = 0; i < floatNet.layerArrE.size(); ++i) {
    measure(floatNet.layerArrE[i], int8Net.layerArrE[i]);
    image = result;
    int8Image = int8Result;
  }
  printf("the same digit on %.1f %% of the images\n", sameDigits(floatNet, int8Net));
}
