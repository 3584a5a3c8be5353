/*
 * Computes Gabor responses at single places by multiplying a window of the image with whole-number
 * wavelets. egc_SpcKernel samples one wavelet for the coarsest pyramid level its frequency allows;
 * egc_SpcTrafo holds one kernel per wavelet, cuts the windows and gathers the responses in a jet.
 * A response belongs to a block of 2^level pixels, so its phase is afterwards turned to the pixel
 * asked for, and then to the fraction of a pixel. init must precede any jet, and jets are returned
 * in scratch memory that the next one overwrites.
 */
#include "cues/egc/SpcTrafo.h"

#include "cues/egc/Phases.h"
#include "foundation/ebs/Limits.h"
#include "images/eim/ByteImage.h"

namespace {

[[noreturn]] void refuseStream(const ebs_Fields& fieldsA, const char* classA) {
  if (fieldsA.reading()) {
    throw ert_NotImplementedError("esm_InStream& %s::read( esm_InStream& ): function is not available", classA);
  }
  throw ert_NotImplementedError("esm_OutStream& %s::write( esm_OutStream& ) const: function is not available", classA);
}

ebs_Complex product(const ebs_Complex& aA, const ebs_Complex& bA) {
  return {aA.reE * bA.reE - aA.imE * bA.imE, aA.reE * bA.imE + aA.imE * bA.reE};
}

// exp( i angle ) for each pixel of a block, counted from its centre.
void setPhases(float angleA, int32 sizeA, ebs_ComplexArr& phasesA) {
  phasesA.size(sizeA);
  for (int32 i = 0; i < sizeA; ++i) {
    // For 4 pixels the distances are -1.5, -0.5, 0.5 and 1.5; for a single one 0, which leaves a
    // response as it is.
    const double angle = angleA * (i - (sizeA - 1) / 2.0);
    phasesA[i] = {float(std::cos(angle)), float(std::sin(angle))};
  }
}

}  // namespace

void egc_SpcKernel::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  refuseStream(fieldsA, "egc_SpcKernel");
}

void egc_SpcKernel::free() {
  realKernelE.free();
  imagKernelE.free();
  xPhaseArrE.free();
  yPhaseArrE.free();
  sigmaE = precisionE = scaleE = 0;
  // Width 0 marks an empty kernel: create accepts only widths from 1 on, so it cannot take this
  // one for finished.
  imageWidthE = levelE = maxLevelE = 0;
}

// Doubles the wave vector for each level, as long as a wave keeps four pixels.
int32 egc_SpcKernel::chooseLevel(ets_Float2DVec& kA) const {
  // This is (pi / 2)^2, the square for a wave of four pixels, with a little room for rounding. A
  // length of pi / 8 is doubled to pi / 4 and pi / 2, which gives level 2 if maxLevelE allows it.
  constexpr double kMaxNorm2 = 1.0001 * std::numbers::pi * std::numbers::pi / 4;
  int32 level = 0;
  for (; level < maxLevelE && 4 * kA.sqrNorm() <= kMaxNorm2; ++level) kA *= 2;
  return level;
}

void egc_SpcKernel::create(const ets_Float2DVec& kA, float sigmaA, float precisionA, int32 imageWidthA,
                           int32 maxLevelA) {
  if (imageWidthE == imageWidthA && kE.x == kA.x && kE.y == kA.y && sigmaE == sigmaA && precisionE == precisionA &&
      maxLevelE == maxLevelA) {
    return;
  }
  if (std::fabs(sigmaA * sigmaA) < 1e-20f) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float sigmaA, float, int32, int32 ): sigma^2 = 0 (approx)");
  }
  if (kA.sqrNorm() < 1e-20) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float, float, int32, int32 ): k^2 = 0 (approx)");
  }
  if (imageWidthA < 1) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float, float, int32 imageWidthA, int32 ): improper value "
        "of "
        "imageWidthA: %d",
        imageWidthA);
  }
  kE = kA;
  sigmaE = sigmaA;
  precisionE = precisionA;
  imageWidthE = 0;  // until all is there: memory may run out
  maxLevelE = maxLevelA;
  ets_Float2DVec k = kE;
  levelE = chooseLevel(k);

  const double falloff = k.sqrNorm() / (2.0 * sigmaE * sigmaE);
  // Capped before the conversion, since a small falloff could ask for more than an int32 holds.
  const int32 wanted = ebs_toInt32(std::min(precisionE * 0.77 / std::sqrt(falloff), 1e6)) + 1;
  // Odd, so that there is a centre pixel, at least 3, and narrower than the image at this level.
  // With 24 wanted, width 128 and level 2, min(24, 31) = 24 becomes 25.
  const int32 size = std::max(std::min(wanted, (imageWidthA >> levelE) - 1), 2) | 1;
  const int32 centre = size / 2;
  constexpr int32 kMaxSum = 8388608;  // of its numbers: the sum of their products with bytes fits 32 bits
  if (int64(size) * size > kMaxSum) throw ert_RangeError("egc_SpcKernel: a wavelet of %i pixels is too wide", size);

  ert_TmplArr<ebs_Complex> samples(size * size);
  double reMean = 0, imMean = 0;
  for (int32 i = 0; i < samples.size(); ++i) {
    // x falls with the column and y rises with the row, so a window further right raises the phase
    // by k.x and a lower one reduces it by k.y. The signs given to setPhases depend on this.
    const int32 x = centre - i % size, y = i / size - centre;
    const double bell = 2 * falloff * std::exp(-falloff * (x * x + y * y)), phase = x * k.x + y * k.y;
    samples[i] = {float(bell * std::cos(phase)), float(bell * std::sin(phase))};
    reMean += samples[i].reE / samples.size();
    imMean += samples[i].imE / samples.size();
  }
  // The largest number such that size * size products with 255 stay below 2^31: 25 * 25 samples
  // allow 8388608 / 625 = 13421. Up to 15 * 15 the range of int16 is the limit instead.
  const float maximum = std::min(kMaxSum / samples.size(), 32767);
  scaleE = (samples[centre * size + centre].reE - reMean) / maximum;
  realKernelE.size(size, size);
  imagKernelE.size(size, size);
  // Without their means the kernels do not answer to plain brightness.
  for (int32 i = 0; i < samples.size(); ++i) {
    realKernelE.data()[i] = ebs_toInteger<int16>(std::nearbyint((samples[i].reE - reMean) / scaleE));
    imagKernelE.data()[i] = ebs_toInteger<int16>(std::nearbyint((samples[i].imE - imMean) / scaleE));
  }
  // A window moves in steps of 2^levelE image pixels; these factors supply the phase in between.
  // They need kE for the full image, not the doubled k.
  setPhases(kE.x, 1 << levelE, xPhaseArrE);
  setPhases(-kE.y, 1 << levelE, yPhaseArrE);
  imageWidthE = imageWidthA;
}

// The window must have the size of the kernel, as its own size decides how many numbers are read
// from both.
ebs_Complex egc_SpcKernel::response(const eim_ShortImage& windowA) const {
  return {scaleE * ebs_dotProduct(windowA.data(), realKernelE.data(), windowA.size()),
          scaleE * ebs_dotProduct(windowA.data(), imagKernelE.data(), windowA.size())};
}

ebs_Complex egc_SpcKernel::corrected(const ebs_Complex& responseA, int32 xA, int32 yA) const {
  // The low bits are the place within the block: at level 2, x = 5 is pixel 1 of its block.
  const int32 mask = (1 << levelE) - 1;
  return product(product(responseA, xPhaseArrE[xA & mask]), yPhaseArrE[yA & mask]);
}

bool egc_SpcKernel::equals(const ebs_Object& objectA) const {
  const auto* const kernel = dynamic_cast<const egc_SpcKernel*>(&objectA);
  // The sampled kernels are not compared, as they follow from these values.
  return kernel && kE.x == kernel->kE.x && kE.y == kernel->kE.y && sigmaE == kernel->sigmaE &&
         precisionE == kernel->precisionE && imageWidthE == kernel->imageWidthE && levelE == kernel->levelE &&
         maxLevelE == kernel->maxLevelE && scaleE == kernel->scaleE;
}

void egc_SpcTrafo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  refuseStream(fieldsA, "egc_SpcTrafo");
}

void egc_SpcTrafo::free() {
  kernelArrE.clear();
  gaborParamE.free();
  imageWidthE = 0;
  cueE.reset();
  clearCache();
}

void egc_SpcTrafo::init(const egc_GaborParam& gaborParamA, int32 imageWidthA, int32 maxLevelA) {
  gaborParamE = gaborParamA;
  imageWidthE = imageWidthA;
  ert_TmplArr<egc_SpcKernel> kernels;
  kernels.swap(kernelArrE);  // there are none when one of the new ones is refused
  // Kernels kept from the last call return at once from create if their parameters are the same.
  kernels.size(gaborParamE.size());
  for (int32 i = 0; i < kernels.size(); ++i) {
    kernels[i].create(gaborParamE.kArr()[i], gaborParamE.sigmaArr()[i], gaborParamE.precisionArr()[i], imageWidthE,
                      maxLevelA);
    const int64 pixels = int64(kernels[i].size()) * kernels[i].size();
    if (pixels * kernels.size() > ebs_MAX_PIXELS) throw ert_RangeError("egc_SpcTrafo: the wavelets are too wide");
  }
  kernels.swap(kernelArrE);
  // rawJet renews the parameters in the jet only when the number of wavelets differs, so another
  // set of equal size depends on this.
  cueE.reset();
  clearCache();
}

egc_SpcTrafo::Cached* egc_SpcTrafo::cache(int32 cacheSlotA) const {
  if (cacheSlotA < 0) return nullptr;
  if (cacheArrE->size() <= cacheSlotA) cacheArrE->size(cacheSlotA + 1, true);
  ert_TmplArr<Cached>& slot = (*cacheArrE)[cacheSlotA];
  // Entries are found again by their origin alone, not by their image: a slot must be cleared
  // before it serves another one.
  if (slot.size() != kernelArrE.size()) slot = ert_TmplArr<Cached>(kernelArrE.size());
  return slot.data();
}

void egc_SpcTrafo::clearCache(int32 cacheSlotA) const {
  if (cacheSlotA >= 0 && cacheSlotA < cacheArrE->size()) (*cacheArrE)[cacheSlotA].clear();
}

const egc_APhCue& egc_SpcTrafo::rawJet(int32 xA, int32 yA, const eim_PyramidalImage& imageA, int32 firstA, int32 countA,
                                       int32 cacheSlotA) const {
  egc_APhCue& cue = *cueE;
  if (cue.valuesE.size() != kernelArrE.size()) {
    cue.gaborParamE = gaborParamE;
    cue.valuesE.size(kernelArrE.size());
  }
  // Subtracting instead of adding firstA and countA keeps the check itself from overflowing.
  if (firstA < 0 || countA < 0 || countA > kernelArrE.size() - firstA) {
    throw ert_RangeError("const egc_APhCue& egc_SpcTrafo::rawJet(): there are no wavelets %i to %i", firstA,
                         firstA + countA - 1);
  }
  cue.valuesE.fill({});
  Cached* const cached = cache(cacheSlotA);
  const int32 x = egc_wrapIndex(xA, imageA.width()), y = egc_wrapIndex(yA, imageA.height());
  struct {
    int32 size = 0, level = 0;
    ets_Int2DVec origin;
  } window;
  for (int32 i = firstA; i < firstA + countA; ++i) {
    const egc_SpcKernel& kernel = kernelArrE[i];
    const int32 level = kernel.level(), size = kernel.size();
    // The upper left corner of the window, in pixels of the level. For x = 5, level 2, size 25 and
    // width 128 it is 1 - 12 = -11, which wraps to 21 of 32.
    const ets_Int2DVec origin(egc_wrapIndex((x >> level) - size / 2, imageA.width() >> level),
                              egc_wrapIndex((y >> level) - size / 2, imageA.height() >> level));
    ebs_Complex response;
    if (cached && cached[i].originE == origin) {
      response = cached[i].responseE;
    } else {
      // Wavelets of one size and level share their window.
      if (window.size != size || window.level != level || !(window.origin == origin)) {
        copyImageSection(imageA.image(level), origin.x, origin.y, size, size);
        window = {size, level, origin};
      }
      response = kernel.response(*windowE);
      // Kept without the phase correction, so that every pixel of the block can use it; corrected
      // follows for cached and new responses alike.
      if (cached) cached[i] = {origin, response};
    }
    response = kernel.corrected(response, x, y);
    cue.valuesE[i] = {response.abs(), ebs_Phase(response.reE, response.imE)};
  }
  return cue;
}

const egc_APhCue& egc_SpcTrafo::jet(float xA, float yA, const eim_PyramidalImage& imageA, int32 cacheSlotA) const {
  jet(xA, yA, imageA, 0, kernelArrE.size(), cacheSlotA);
  cueE->normalize();
  return *cueE;
}

const egc_APhCue& egc_SpcTrafo::jet(float xA, float yA, const eim_PyramidalImage& imageA, int32 firstA, int32 countA,
                                    int32 cacheSlotA) const {
  const egc_Position position(xA, yA);
  rawJet(position.x, position.y, imageA, firstA, countA, cacheSlotA);
  if (position.dx != 0 || position.dy != 0) {
    // The amplitudes stay those of the whole pixel; only the phases follow the remainder, each by
    // its own wave vector.
    for (int32 i = firstA; i < firstA + countA; ++i) {
      ebs_Phase& phase = cueE->valuesE[i].phaseE;
      phase = egc_turned(phase, egc_phaseStep(gaborParamE.kArr()[i], position.dx, position.dy));
    }
  }
  return *cueE;
}

void egc_SpcTrafo::copyImageSection(const eim_Image& srcImageA, int32 xA, int32 yA, int32 widthA, int32 heightA) const {
  if (widthA > srcImageA.width() || heightA > srcImageA.height()) {
    throw ert_Error("egc_SpcTrafo::copyImageSection(): dstImage must not be larger than srcImage");
  }
  const auto* const bytes = dynamic_cast<const eim_ByteImage*>(&srcImageA);
  if (!bytes) {
    throw ert_Error("egc_SpcTrafo::copyImageSection(): srcImage must be an eim_ByteImage, not %s",
                    srcImageA.classId().name());
  }
  windowE->size(widthA, heightA);
  // xA must already lie within the image. From column 21 of 32, a window 25 wide takes 11 columns
  // here and the other 14 from column 0.
  const int32 columns = std::min(bytes->width() - xA, widthA);  // up to the right side
  for (int32 y = 0; y < heightA; ++y) {
    const uint8* const source = bytes->row(egc_wrapIndex(yA + y, bytes->height()));
    int16* const target = windowE->row(y);
    std::copy_n(source + xA, columns, target);
    std::copy_n(source, widthA - columns, target + columns);
  }
}

bool egc_SpcTrafo::equals(const ebs_Object& objectA) const {
  const auto* const trafo = dynamic_cast<const egc_SpcTrafo*>(&objectA);
  return trafo && trafo->imageWidthE == imageWidthE;
}
