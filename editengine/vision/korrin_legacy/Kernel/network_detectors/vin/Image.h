#pragma once

#include "images/eim/FloatImage.h"
#include "mathematics/ets/Vectors.h"
#include "network_detectors/vin/ImageSize.h"

// The feature maps of the networks. A map with B channels at each position is an image B times as wide: the channels of
// a position (a "bundle") lie side by side in its row, channel c of position x in column x * B + c.
//
// A vin_Image holds floats, a vin_Int8Image 8-bit codes with one exponent for all: code * 2 ^ exp is the value.

class vin_Int8ImageArr;

class vin_Image : public eim_FloatImage {
  ebs_CLASS(vin_Image);

  vin_Image() = default;
  // The pixels may be anything.
  explicit vin_Image(const vin_ImageSize& sizeA) { size(sizeA.w, sizeA.h); }
  vin_Image(const vin_ImageSize& sizeA, float valueA) { init(sizeA.w, sizeA.h, valueA); }
  void init(int32 wA, int32 hA, float valueA);

  vin_ImageSize imageSize() const { return {width(), height()}; }
  using eim_FloatImage::size;

  // The smallest and the largest pixel. Of an empty image 0, with a warning.
  float min() const;
  float max() const;
  // Whether a pixel is no number.
  bool hasNan() const;
  bool isFinite() const;

  // Copies a block to another image.
  void getSubImage(const vin_Offset& offsetA, const vin_ImageSize& sizeA, vin_Image& imageA) const;
  // Copies sizeA bundles of xBundleA channels, which lie stepA positions and rows apart. The offset counts columns.
  void getSubImage(const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA, int32 xBundleA,
                   vin_Image& imageA) const;

  // The sum of the products of this image's pixels with the first ones of the other.
  float dotProduct(const vin_Image& imageA) const { return ebs_dotProduct(data(), imageA.data(), size()); }
  // The same for the block at the offset, as large as the kernel and inside this image.
  float dotProduct(const vin_Offset& offsetA, const vin_Image& kernelA) const;
  // The largest of the pixels that lie stepA columns and rows apart, sizeA of them, all inside this image.
  float max(const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA) const;

  // Pixel by pixel, with an image of as many.
  vin_Image& operator+=(const vin_Image& imageA);
  vin_Image& operator-=(const vin_Image& imageA);

  void toVec(ets_FloatVec& vecA) const;
  // Uses the elements of the vector, which must neither end nor change its size before this image does.
  vin_Image& refFromVec(int32 wA, int32 hA, const ets_FloatVec& vecA);

 protected:
  // A float image of another class.
  bool convertFrom(const ebs_Object& objectA) override;
};

// Images one after another, each a whole object; in texts between braces, in binary behind their 64-bit number. Also
// takes the objects of a collection; where there is none, the image is empty.
class vin_ImageArr : public ebs_Object, public ert_TmplArr<vin_Image> {
  ebs_CLASS(vin_ImageArr);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }

  // Over all images; 0 when there is none.
  float min() const;
  float max() const;
  bool hasNan() const;
  // Each image gets an exponent of its own.
  void toInt8(vin_Int8ImageArr& arrA) const;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

class vin_Int8Image : public ebs_Object, public eim_TmplImage<int8> {
  ebs_CLASS(vin_Int8Image);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }

  vin_ImageSize imageSize() const { return {width(), height()}; }
  void init(int32 wA, int32 hA, int8 valueA, int32 expA);
  void fill(int8 valueA, int32 expA);

  // The nearest codes for the exponent, cut to what 8 bits hold.
  void import(const vin_Image& imageA, int32 expA);
  // With the exponent that uses the whole range of codes. It is 0 when all pixels are, or one is infinite.
  void import(const vin_Image& imageA);
  void toFloat(ets_FloatVec& vecA) const;

  // As those of vin_Image; the other image also gets the exponent.
  void getSubImage(const vin_Offset& offsetA, const vin_ImageSize& sizeA, vin_Int8Image& imageA) const;
  void getSubImage(const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA, int32 xBundleA,
                   vin_Int8Image& imageA) const;
  int32 dotProduct(const vin_Int8Image& imageA) const { return ebs_dotProduct(data(), imageA.data(), size()); }
  // The largest code of each of the bundleA channels in a window of sizeA positions, which lies inside this image.
  void maxBundle(const vin_Offset& offsetA, int32 bundleA, const vin_ImageSize& sizeA, int8* outA) const;

  int32 expE = 0;

 protected:
  bool equals(const ebs_Object& objectA) const override;
  // A vin_Image.
  bool convertFrom(const ebs_Object& objectA) override;
};

// As vin_ImageArr.
class vin_Int8ImageArr : public ebs_Object, public ert_TmplArr<vin_Int8Image> {
  ebs_CLASS(vin_Int8ImageArr);

  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};

// Gives an image of either class a size, and zeros everywhere.
template <class Image>
void vin_clear(Image& imageA, const vin_ImageSize& sizeA) {
  imageA.size(sizeA.w, sizeA.h);
  std::fill(imageA.begin(), imageA.end(), 0);
}

// 2 ^ expA.
inline double vin_power(int32 expA) { return std::ldexp(1.0, expA); }
// The nearest code, the even one of two.
inline int8 vin_toInt8(double valueA) { return ebs_toInteger<int8>(std::nearbyint(valueA)); }

// Refuses a stream with an exponent that no image has, so that sums of exponents need no care.
void vin_checkExponent(ebs_Fields& fieldsA, int32 expA);

// For each channel, the largest value in a window of sizeA positions. originA is the window's first value, rowLengthA
// what parts it from the one below. Values that are no numbers are left out.
template <class Pixel>
void vin_maxBundle(const Pixel* originA, int32 rowLengthA, int32 bundleA, const vin_ImageSize& sizeA, Pixel* outA) {
  std::fill_n(outA, bundleA, std::numeric_limits<Pixel>::lowest());
  for (int32 y = 0; y < sizeA.h; ++y) {
    const Pixel* values = originA + int64(y) * rowLengthA;
    for (int32 x = 0; x < sizeA.w; ++x, values += bundleA) {
      for (int32 c = 0; c < bundleA; ++c) outA[c] = values[c] > outA[c] ? values[c] : outA[c];
    }
  }
}

// A region of an image: its first pixel, and the length of the image's rows.
template <class Pixel>
struct vin_Block {
  Pixel* row(int32 yA) const { return dataE + int64(yA) * rowLengthE; }

  Pixel* dataE;
  int32 rowLengthE;
};

template <class Image>
auto vin_block(Image& imageA, const vin_Offset& offsetA) {
  return vin_Block<std::remove_pointer_t<decltype(imageA.data())>>{imageA.row(offsetA.y) + offsetA.x, imageA.width()};
}

// Copies sizeA bundles of bundleA values, spacingA positions and rows apart, one behind another.
template <class Pixel, class Value>
void vin_copyPatch(const vin_Block<const Pixel>& fA, int32 xA, int32 yA, const vin_ImageSize& sizeA, int32 bundleA,
                   const ets_Int2DVec& spacingA, Value* patchA) {
  for (int32 j = 0; j < sizeA.h; ++j) {
    const Pixel* const row = fA.row(yA + j * spacingA.y) + xA;
    if (spacingA.x == 1) {
      patchA = std::copy_n(row, sizeA.w * bundleA, patchA);
    } else {
      for (int32 i = 0; i < sizeA.w; ++i) patchA = std::copy_n(row + i * spacingA.x * bundleA, bundleA, patchA);
    }
  }
}
