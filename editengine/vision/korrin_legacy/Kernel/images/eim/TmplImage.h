#pragma once

#include "foundation/ert/TmplArr.h"

// Pixels in rows behind one another, without gaps: pixel (x, y) is row( y )[ x ] and element y * width() + x. Positions
// are not checked.
template <class Pixel>
class eim_TmplImage : public ert_TmplArr<Pixel> {
  using Arr = ert_TmplArr<Pixel>;

 public:
  // So that the standard library and test matchers take it for a container.
  using value_type = Pixel;
  using iterator = Pixel*;
  using const_iterator = const Pixel*;

  eim_TmplImage() = default;
  eim_TmplImage(int32 widthA, int32 heightA) { size(widthA, heightA); }
  eim_TmplImage(const eim_TmplImage&) = default;
  // Fails as size does.
  eim_TmplImage& operator=(const eim_TmplImage& imageA) {
    if (&imageA == this) return *this;
    size(imageA.widthE, imageA.heightE);
    std::copy(imageA.begin(), imageA.end(), this->begin());
    return *this;
  }
  // Sizes and pixels change places together.
  eim_TmplImage(eim_TmplImage&& imageA) noexcept { swap(imageA); }
  eim_TmplImage& operator=(eim_TmplImage&& imageA) noexcept {
    swap(imageA);
    return *this;
  }

  int32 width() const { return widthE; }
  int32 height() const { return heightE; }

  int32 size() const { return Arr::size(); }
  // The pixels may then be anything. Throws when a side is negative or there is no memory; without memory the image is
  // empty afterwards.
  void size(int32 widthA, int32 heightA);
  // Drops the pixels and their block.
  void clear() {
    Arr::clear();
    widthE = heightE = 0;
  }

  // Uses the pixels of another owner, who keeps them for as long as this image does.
  void refer(Pixel* dataA, int32 widthA, int32 heightA) {
    Arr::refer(dataA, pixelCount(widthA, heightA));
    widthE = widthA;
    heightE = heightA;
  }

  Pixel* row(int32 yA) { return Arr::data() + int64(yA) * widthE; }
  const Pixel* row(int32 yA) const { return Arr::data() + int64(yA) * widthE; }

  void fill(const Pixel& valueA) { std::fill(Arr::begin(), Arr::end(), valueA); }

  void swap(eim_TmplImage& imageA) noexcept {
    Arr::swap(imageA);
    std::swap(widthE, imageA.widthE);
    std::swap(heightE, imageA.heightE);
  }

 private:
  static int32 pixelCount(int32 widthA, int32 heightA);

  int32 widthE = 0;
  int32 heightE = 0;
};

template <class Pixel>
int32 eim_TmplImage<Pixel>::pixelCount(int32 widthA, int32 heightA) {
  const int64 pixels = int64(widthA) * heightA;
  if (widthA < 0 || heightA < 0 || pixels > INT32_MAX) {
    throw ert_RangeError(
        "void eim_TmplImage<Type>::size( int32 widthA, int32 heightA ): there is no image of %i x %i pixels", widthA,
        heightA);
  }
  return static_cast<int32>(pixels);
}

template <class Pixel>
void eim_TmplImage<Pixel>::size(int32 widthA, int32 heightA) {
  const int32 pixels = pixelCount(widthA, heightA);
  widthE = heightE = 0;
  Arr::size(pixels);
  widthE = widthA;
  heightE = heightA;
}
