#include "images/eim/Sep2DConvolution.h"

namespace {

constexpr char kSignature[] =
    "void eim_Sep2DConvolution::process( const eim_Image& inImageA, eim_Image& outImageA ) const";

// Filters lines of lengthA pixels that lie stepA elements apart. The next line begins lineStepA elements on.
void filterLines(const eim_FloatImage& sourceA, const ets_FloatVec& kernelA, int32 lengthA, int32 stepA, int32 linesA,
                 int32 lineStepA, eim_FloatImage& targetA) {
  if (kernelA.size() % 2 == 0)
    throw ert_Error("%s: a kernel has %i elements: not an odd number", kSignature, kernelA.size());
  targetA.size(sourceA.width(), sourceA.height());
  targetA.fill(0);
  if (lengthA < kernelA.size()) return;
  const int32 half = kernelA.size() / 2;
  for (int32 line = 0; line < linesA; ++line) {
    const float* const source = sourceA.data() + line * lineStepA;
    float* const target = targetA.data() + line * lineStepA;
    for (int32 i = 0; i < lengthA; ++i) {
      float sum = 0;
      const int32 last = std::min(kernelA.size(), lengthA + half - i);
      for (int32 k = std::max(half - i, 0); k < last; ++k) sum += kernelA[k] * source[(i - half + k) * stepA];
      target[i * stepA] = sum;
    }
  }
}

}  // namespace

bool eim_Sep2DConvolution::supports(const ebs_ClassId& srcA, const ebs_ClassId& dstA) const {
  return srcA.isKindOf(eim_FloatImage::staticClassId()) && dstA.isKindOf(eim_FloatImage::staticClassId());
}

eim_Image& eim_Sep2DConvolution::transform(const eim_Image& srcA, eim_Image& dstA) const {
  const auto* const source = dynamic_cast<const eim_FloatImage*>(&srcA);
  auto* const target = dynamic_cast<eim_FloatImage*>(&dstA);
  if (!source) throw ert_Error("%s:inImageA (%s) must be eim_FloatImage\n", kSignature, srcA.classId().name());
  if (!target) throw ert_Error("%s:outImageA (%s) must be eim_FloatImage\n", kSignature, dstA.classId().name());
  const int32 width = source->width(), height = source->height();
  eim_FloatImage rows;
  filterLines(*source, xKernelE, width, 1, height, width, rows);
  filterLines(rows, yKernelE, height, width, width, 1, *target);
  return dstA;
}

bool eim_Sep2DConvolution::equals(const ebs_Object&) const {
  throw ert_NotImplementedError("eim_Sep2DConvolution::operator==( const ebs_Object& objectA ) const\n");
}

void eim_Sep2DConvolution::free() {
  xKernelE.clear();
  yKernelE.clear();
}

void eim_Sep2DConvolution::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("x kernel = ", xKernelE);
  fieldsA("y kernel = ", yKernelE);
}
