#pragma once

#include "images/eim/Image.h"
#include "images/eim/Resample.h"

// The signatures with which a class refuses to copy, as its messages begin.
struct eim_CopyTexts {
  const char* cutFromItself;
  const char* pasteIntoItself;    // null: pastes a copy of itself
  const char* outside = nullptr;  // a section wholly outside the image; null: pastes nothing
  bool outsideWarns = false;
  int32 margin = 1;  // how far behind the last pixel the outside begins
};

// What the images that hold pixels have in common, beside all that eim_TmplImage offers. Self is the image's own class.
template <class Self, class Pixel>
class eim_PixelImage : public eim_Image, public eim_TmplImage<Pixel> {
  using Pixels = eim_TmplImage<Pixel>;

 public:
  eim_PixelImage() = default;
  eim_PixelImage(int32 widthA, int32 heightA, bool exactSizeA = false) {
    Pixels::exactSize(exactSizeA);
    Pixels::size(widthA, heightA);
  }

  int32 width() const final { return Pixels::width(); }
  int32 height() const final { return Pixels::height(); }
  int32 size() const final { return Pixels::size(); }
  void size(int32 widthA, int32 heightA) final { Pixels::size(widthA, heightA); }
  int32 allocatedSize() const final { return Pixels::allocatedSize(); }
  bool ownsData() const final { return Pixels::ownsData(); }
  bool exactSize() const final { return Pixels::exactSize(); }
  void exactSize(bool exactSizeA) final { Pixels::exactSize(exactSizeA); }

  void free() override { Pixels::clear(); }
  void mirrorX() override;
  void mirrorY() override;

 protected:
  // Whether classes, sizes and pixels are equal, complex numbers almost so.
  bool equals(const ebs_Object& objectA) const override;
  void cut(const eim_Image& imageA, const ets_IntRect& sectionA) override;

  // The size, then the pixels, in texts with a line for each row.
  void pixelFields(ebs_Fields& fieldsA, const char* separatorA = ", ", const char* lineEndA = "\n");

  // Replaces each pixel by what the function makes of it and the other image's, which must be as large and of one of
  // the classes Sources. signA is the operator that refuses otherwise.
  template <class... Sources, class Function>
  eim_Image& combine(const eim_Image& imageA, const char* signA, const char* refusalA, Function functionA);

  // Both answer false, and do nothing, when the image is of none of the classes Sources.
  template <class... Sources>
  bool takePixels(const eim_Image& imageA);
  template <class... Sources>
  bool pastePixels(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA);
};

// Calls the action with the image as one of the classes Sources; false when it is none of them.
template <class... Sources, class Action>
bool eim_withImage(const eim_Image& imageA, Action actionA) {
  const auto tryOne = [&](const auto* sourceA) {
    if (sourceA) actionA(*sourceA);
    return sourceA != nullptr;
  };
  return (tryOne(dynamic_cast<const Sources*>(&imageA)) || ...);
}

template <class Self, class Pixel>
void eim_PixelImage<Self, Pixel>::mirrorX() {
  for (int32 y = 0; y < height(); ++y) std::reverse(Pixels::row(y), Pixels::row(y + 1));
}

template <class Self, class Pixel>
void eim_PixelImage<Self, Pixel>::mirrorY() {
  for (int32 y = 0; y < height() / 2; ++y) {
    std::swap_ranges(Pixels::row(y), Pixels::row(y + 1), Pixels::row(height() - 1 - y));
  }
}

template <class Self, class Pixel>
bool eim_PixelImage<Self, Pixel>::equals(const ebs_Object& objectA) const {
  const Self* const image = dynamic_cast<const Self*>(&objectA);
  return image && eim_Image::equals(objectA) && width() == image->width() && height() == image->height() &&
         std::equal(this->begin(), this->end(), image->begin(), eim_samePixel<Pixel>);
}

template <class Self, class Pixel>
void eim_PixelImage<Self, Pixel>::cut(const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (&imageA == this) throw ert_Error("%sdestination and source is the same image", Self::kCopyTexts.cutFromItself);
  size(sectionA.width(), sectionA.height());
  copy(0, 0, imageA, sectionA);
}

template <class Self, class Pixel>
void eim_PixelImage<Self, Pixel>::pixelFields(ebs_Fields& fieldsA, const char* separatorA, const char* lineEndA) {
  int32 widthOfImage = width(), heightOfImage = height();
  fieldsA("width = ", widthOfImage);
  fieldsA("height = ", heightOfImage);
  if (fieldsA.reading()) {
    const int64 pixels = int64(widthOfImage) * heightOfImage;
    // Each pixel takes a byte at least.
    if (widthOfImage < 0 || heightOfImage < 0 || pixels > fieldsA.in().remaining()) {
      fieldsA.in().error("%s: the rest of the data holds no image of %i x %i pixels", classId().name(), widthOfImage,
                         heightOfImage);
    }
    // Without pixels there are no sides either: nobody shall go through a billion empty rows.
    if (pixels == 0) widthOfImage = heightOfImage = 0;
    size(widthOfImage, heightOfImage);
  }
  // Numbers, and colours as the bytes of their channels, lie in memory as they travel.
  constexpr bool isColor = std::is_same_v<Pixel, ebs_RGBByte> || std::is_same_v<Pixel, ebs_UVByte>;
  if ((std::is_arithmetic_v<Pixel> || isColor) && !fieldsA.isText()) {
    constexpr int64 unit = isColor ? 1 : sizeof(Pixel);
    const int64 units = size() * int64(sizeof(Pixel)) / unit;
    if (fieldsA.reading()) {
      fieldsA.in().read(this->data(), unit, units);
    } else {
      fieldsA.out().write(this->data(), unit, units);
    }
    return;
  }
  for (int32 y = 0; y < height(); ++y) {
    for (int32 x = 0; x < width(); ++x) {
      if (x > 0) fieldsA.text(separatorA);
      fieldsA.value(Pixels::row(y)[x]);
    }
    fieldsA.text(lineEndA);
  }
}

template <class Self, class Pixel>
template <class... Sources, class Function>
eim_Image& eim_PixelImage<Self, Pixel>::combine(const eim_Image& imageA, const char* signA, const char* refusalA,
                                                Function functionA) {
  // Operators of one character return a new image.
  const char* const name = Self::staticClassId().name();
  const ebs_String signature =
      signA[1] ? ebs_String::fromFormat("eim_Image& %s::operator%s( const eim_Image& imageA )", name, signA)
               : ebs_String::fromFormat("%s %s::operator%s( const eim_Image& imageA ) const", name, name, signA);
  if (imageA.width() != width() || imageA.height() != height()) {
    throw ert_RangeError("%s: sizes do not fit", signature.c_str());
  }
  const bool known = eim_withImage<Sources...>(imageA, [&](const auto& otherA) {
    std::transform(this->begin(), this->end(), otherA.begin(), this->begin(), functionA);
  });
  if (!known) throw ert_Error("%s: %s", signature.c_str(), refusalA);
  return *this;
}

template <class Self, class Pixel>
template <class... Sources>
bool eim_PixelImage<Self, Pixel>::takePixels(const eim_Image& imageA) {
  return eim_withImage<Sources...>(imageA, [this]<class Source>(const eim_TmplImage<Source>& sourceA) {
    size(sourceA.width(), sourceA.height());
    std::transform(sourceA.begin(), sourceA.end(), this->begin(), eim_toPixel<Pixel, Source>);
  });
}

template <class Self, class Pixel>
template <class... Sources>
bool eim_PixelImage<Self, Pixel>::pastePixels(int32 xA, int32 yA, const eim_Image& imageA,
                                              const ets_IntRect& sectionA) {
  const eim_CopyTexts& texts = Self::kCopyTexts;
  if (imageA.size() == 0) return true;
  if (&imageA == this) {
    if (texts.pasteIntoItself) throw ert_Error("%sdestination and source is the same image", texts.pasteIntoItself);
    return pastePixels<Sources...>(xA, yA, Self(static_cast<Self&>(*this)), sectionA);
  }
  const auto isOutside = [&texts](int64 first, int64 count, int32 size) {
    const int64 last = first + count - 1;
    return (first < 0 && last < 0) || (first >= size + texts.margin && last >= size + texts.margin);
  };
  if (texts.outside && (isOutside(xA, sectionA.width(), width()) || isOutside(yA, sectionA.height(), height()))) {
    constexpr char kFormat[] = "%sno section shared by destination and source rectangle";
    if (!texts.outsideWarns) throw ert_Error(kFormat, texts.outside);
    ert_warning(kFormat, texts.outside);
    return true;
  }
  return eim_withImage<Sources...>(imageA, [&](const auto& sourceA) { eim_paste(sourceA, sectionA, xA, yA, *this); });
}
