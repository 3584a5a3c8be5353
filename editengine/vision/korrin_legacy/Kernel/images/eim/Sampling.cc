#include "images/eim/Sampling.h"

namespace {

template <class Pixel>
Pixel blockMean(const Pixel& aA, const Pixel& bA, const Pixel& cA, const Pixel& dA) {
  return eim_perChannel([](int32 a, int32 b, int32 c, int32 d) { return uint8((a + b + c + d) >> 2); }, aA, bA, cA, dA);
}

// The line that pixel( i ) gives for i below sizeA, at half its length, through put( i, pixel ).
template <class Get, class Put>
void halveSmoothly(int32 sizeA, Get pixelA, Put putA) {
  const int32 last = (sizeA + 1) / 2 - 1;
  for (int32 i = 0; i < last; ++i) {
    putA(i, eim_perChannel([](int32 a, int32 b, int32 c) { return uint8((a + 2 * b + c) >> 2); }, pixelA(2 * i),
                           pixelA(2 * i + 1), pixelA(2 * i + 2)));
  }
  if (sizeA % 2) {
    putA(last, pixelA(sizeA - 1));
  } else if (sizeA > 0) {
    // The line goes on with the mean of its last two pixels.
    putA(last, eim_perChannel([](int32 a, int32 b) { return uint8((a + (a >> 1) + 2 * b + (b >> 1)) >> 2); },
                              pixelA(sizeA - 2), pixelA(sizeA - 1)));
  }
}

// The same at double length.
template <class Get, class Put>
void doubleSmoothly(int32 sizeA, Get pixelA, Put putA) {
  for (int32 i = 0; i < sizeA; ++i) {
    putA(2 * i,
         eim_perChannel([](int32 a, int32 b) { return uint8((a + b) >> 1); }, pixelA(std::max(i - 1, 0)), pixelA(i)));
    putA(2 * i + 1, pixelA(i));
  }
}

template <class Pixel, class Function>
eim_TmplImage<Pixel> resampleRows(const eim_TmplImage<Pixel>& imageA, int32 widthA, Function functionA) {
  eim_TmplImage<Pixel> result(widthA, imageA.height());
  for (int32 y = 0; y < imageA.height(); ++y) {
    functionA(
        imageA.width(), [&](int32 x) { return imageA.row(y)[x]; },
        [&](int32 x, const Pixel& pixel) { result.row(y)[x] = pixel; });
  }
  return result;
}

template <class Pixel, class Function>
eim_TmplImage<Pixel> resampleColumns(const eim_TmplImage<Pixel>& imageA, int32 heightA, Function functionA) {
  eim_TmplImage<Pixel> result(imageA.width(), heightA);
  for (int32 x = 0; x < imageA.width(); ++x) {
    functionA(
        imageA.height(), [&](int32 y) { return imageA.row(y)[x]; },
        [&](int32 y, const Pixel& pixel) { result.row(y)[x] = pixel; });
  }
  return result;
}

template <class Pixel>
[[noreturn]] void refuse(const char* functionA) {
  const char* const name = std::is_same_v<Pixel, uint8> ? "eim_ByteImage" : "eim_UVByteImage";
  throw ert_Error("eim_SegmLCByteImage::%s( const %s&, %s&, const eim_YuvSampleType& ): undefined UV sample type",
                  functionA, name, name);
}

}  // namespace

template <class Pixel>
void eim_downsampleBy2(const eim_TmplImage<Pixel>& sourceA, eim_TmplImage<Pixel>& targetA, eim_YuvSampleType typeA) {
  const int32 width = (sourceA.width() + 1) / 2, height = (sourceA.height() + 1) / 2;
  eim_TmplImage<Pixel> result;
  if (typeA == UVSampleFast) {
    result.size(width, height);
    for (int32 y = 0; y < height; ++y) {
      const Pixel* const above = sourceA.row(2 * y);
      const Pixel* const below = sourceA.row(std::min(2 * y + 1, sourceA.height() - 1));
      for (int32 x = 0; x < width; ++x) {
        const int32 left = 2 * x, right = std::min(2 * x + 1, sourceA.width() - 1);
        result.row(y)[x] = blockMean(above[left], above[right], below[left], below[right]);
      }
    }
  } else if (typeA == UVSampleSmooth) {
    const auto halve = [](int32 size, auto pixel, auto put) { halveSmoothly(size, pixel, put); };
    result = resampleColumns(resampleRows(sourceA, width, halve), height, halve);
  } else {
    refuse<Pixel>("downsampleBy2");
  }
  targetA = result;
}

template <class Pixel>
void eim_upsampleBy2(const eim_TmplImage<Pixel>& sourceA, eim_TmplImage<Pixel>& targetA, eim_YuvSampleType typeA) {
  const int32 width = 2 * sourceA.width(), height = 2 * sourceA.height();
  eim_TmplImage<Pixel> result;
  if (typeA == UVSampleFast) {
    result.size(width, height);
    for (int32 y = 0; y < height; ++y) {
      for (int32 x = 0; x < width; ++x) result.row(y)[x] = sourceA.row(y / 2)[x / 2];
    }
  } else if (typeA == UVSampleSmooth) {
    const auto twice = [](int32 size, auto pixel, auto put) { doubleSmoothly(size, pixel, put); };
    result = resampleRows(resampleColumns(sourceA, height, twice), width, twice);
  } else {
    refuse<Pixel>("upsampleBy2");
  }
  targetA = result;
}

template void eim_downsampleBy2(const eim_TmplImage<uint8>&, eim_TmplImage<uint8>&, eim_YuvSampleType);
template void eim_downsampleBy2(const eim_TmplImage<ebs_UVByte>&, eim_TmplImage<ebs_UVByte>&, eim_YuvSampleType);
template void eim_upsampleBy2(const eim_TmplImage<ebs_UVByte>&, eim_TmplImage<ebs_UVByte>&, eim_YuvSampleType);
