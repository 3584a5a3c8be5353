#include "network_detectors/vin/Shapes.h"

namespace {

// Whether countA windows of the length spanA, stepA apart, end within sizeA. In double, as the products of three
// numbers from a stream may exceed every integer.
bool areInside(double countA, double stepA, double spanA, int32 sizeA) {
  return countA == 0 || (countA - 1) * stepA + spanA <= sizeA;
}

void check(bool isRightA) {
  if (!isRightA) throw ert_Error("the windows of the layer do not fit into its areas");
}

// Windows make images smaller, apart from the channels. A result with room for more would cost its time for nothing,
// again for each place at which a detector looks.
void checkGrowth(const vin_ImageSize& fAreaA, int32 channelsA, const vin_ImageSize& rAreaA) {
  check(rAreaA.w <= double(fAreaA.w) * std::max(channelsA, 1) && rAreaA.h <= fAreaA.h);
}

// So many positions apart, from the first value of one to the last of the other.
double reach(double countA, double spacingA) { return (countA - 1) * spacingA + 1; }

}  // namespace

void vin_ConvShape::fields(ebs_Fields& fieldsA) {
  fieldsA("f bundle =         ", fBundleE);
  fieldsA("r bundle =         ", rBundleE);
  fieldsA("kernel size =      ", kernelSizeE);
  fieldsA("kernel spacing =   ", kernelSpacingE);
  fieldsA("f area =           ", fAreaE);
  fieldsA("step =             ", stepE);
  fieldsA("r size =           ", rSizeE);
  fieldsA("r area =           ", rAreaE);
}

void vin_ConvShape::check() const {
  checkGrowth(fAreaE, rBundleE, rAreaE);
  if (rSizeE.area() == 0) return;
  ::check(fBundleE > 0 && rBundleE > 0 && kernelSizeE.area() > 0 && stepE.x >= 0 && stepE.y >= 0);
  ::check(kernelSpacingE.x > 0 && kernelSpacingE.y > 0);
  ::check(areInside(rSizeE.w, double(stepE.x) * fBundleE, fBundleE * reach(kernelSizeE.w, kernelSpacingE.x), fAreaE.w));
  ::check(areInside(rSizeE.h, stepE.y, reach(kernelSizeE.h, kernelSpacingE.y), fAreaE.h));
  ::check(int64(rBundleE) * rSizeE.w <= rAreaE.w && rSizeE.h <= rAreaE.h);
}

void vin_ConvPoolShape::fields(ebs_Fields& fieldsA) {
  fieldsA("f bundle =         ", fBundleE);
  fieldsA("r bundle =         ", rBundleE);
  fieldsA("kernel size =      ", kernelSizeE);
  fieldsA("f area =           ", fAreaE);
  fieldsA("conv step =        ", convStepE);
  fieldsA("pool size =        ", poolSizeE);
  fieldsA("pool steps =       ", poolStepsE);
  fieldsA("r area =           ", rAreaE);
}

void vin_ConvPoolShape::check() const {
  checkGrowth(fAreaE, rBundleE, rAreaE);
  if (poolStepsE.area() == 0) return;
  const double windows = double(poolStepsE.w) * poolSizeE.w;
  ::check(fBundleE > 0 && rBundleE > 0 && kernelSizeE.area() > 0 && poolSizeE.area() > 0);
  ::check((convStepE.x > 0 || windows == 1) && convStepE.y >= 0);
  ::check(areInside(windows, convStepE.x, double(kernelSizeE.w) * fBundleE, fAreaE.w));
  ::check(
      areInside(poolStepsE.h, double(poolSizeE.h) * convStepE.y, double(poolSizeE.h) - 1 + kernelSizeE.h, fAreaE.h));
  ::check(int64(rBundleE) * poolStepsE.w <= rAreaE.w && poolStepsE.h <= rAreaE.h);
}

void vin_FullShape::fields(ebs_Fields& fieldsA) {
  fieldsA("f area =           ", fAreaE);
  fieldsA("r area =           ", rAreaE);
}

void vin_FullShape::check() const { ::check(fAreaE.area() > 0 || rAreaE.area() == 0); }

void vin_MaxPoolShape::fields(ebs_Fields& fieldsA) {
  fieldsA("f bundle =  ", fBundleE);
  fieldsA("f area =    ", fAreaE);
  fieldsA("pool area = ", poolAreaE);
  fieldsA("step =      ", stepE);
  fieldsA("r area =    ", rAreaE);
  fieldsA("steps =     ", stepsE);
}

void vin_MaxPoolShape::check() const {
  checkGrowth(fAreaE, 1, rAreaE);
  if (stepsE.area() == 0) return;
  ::check(fBundleE > 0 && poolAreaE.area() > 0 && stepE.x >= 0 && stepE.y >= 0);
  ::check(areInside(stepsE.w, double(stepE.x) * fBundleE, double(poolAreaE.w) * fBundleE, fAreaE.w));
  ::check(areInside(stepsE.h, stepE.y, poolAreaE.h, fAreaE.h));
  ::check(int64(fBundleE) * stepsE.w <= rAreaE.w && stepsE.h <= rAreaE.h);
}

void vin_NormShape::fields(ebs_Fields& fieldsA) {
  fieldsA("r area =    ", rAreaE);
  fieldsA("f bundle =  ", fBundleE);
  fieldsA("ground =    ", groundE);
  fieldsA("x bundles = ", xBundlesE);
}

void vin_NormShape::check() const {
  ::check(xBundlesE == 0 || (fBundleE > 0 && xBundlesE > 0 && int64(fBundleE) * xBundlesE <= rAreaE.w));
}
