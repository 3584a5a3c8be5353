#include "images/eim/StereoImage.h"

#include "images/eim/ImagePtr.h"

namespace {

constexpr int32 kStereo = int32(eim_ImageType::StereoImage), kSequence = int32(eim_ImageType::ImageSequence);
constexpr int32 kGap = 4;

// Applies an operation to each image of the pair with its counterpart: that of another pair, or the same image.
template <class Operation>
eim_Image& combine(eim_StereoImage& pairA, const eim_Image& imageA, Operation operationA) {
  const auto* const other = dynamic_cast<const eim_StereoImage*>(&imageA);
  operationA(pairA.leftImage(), other ? other->leftImage() : imageA);
  operationA(pairA.rightImage(), other ? other->rightImage() : imageA);
  return pairA;
}

}  // namespace

eim_StereoImage::eim_StereoImage(eim_ImageType typeA) {
  int32 type = int32(typeA);
  if (type >= kStereo && type < kSequence) type -= kStereo;
  const eim_ImageType single = type == 0 ? eim_ImageType::ByteImage : eim_ImageType(type);
  leftE.share(eim_ImagePtr().create(single));
  rightE.share(eim_ImagePtr().create(single));
}

eim_Image& eim_StereoImage::operator=(const eim_Image& imageA) {
  const auto* const pair = dynamic_cast<const eim_StereoImage*>(&imageA);
  if (!pair) {
    throw ert_Error("operator=( const eim_Image& ) cannot copy image of type '%s'into StereoImage",
                    eim_string(imageA.imageType()).c_str());
  }
  return *this = *pair;
}

eim_Image& eim_StereoImage::operator+=(const eim_Image& imageA) {
  return combine(*this, imageA, [](eim_Image& image, const eim_Image& other) { image += other; });
}

eim_Image& eim_StereoImage::operator-=(const eim_Image& imageA) {
  return combine(*this, imageA, [](eim_Image& image, const eim_Image& other) { image -= other; });
}

eim_Image& eim_StereoImage::operator*=(const eim_Image& imageA) {
  return combine(*this, imageA, [](eim_Image& image, const eim_Image& other) { image *= other; });
}

eim_ImageType eim_StereoImage::imageType() const {
  const int32 type = int32(leftImage().imageType());
  return eim_ImageType(type < kStereo ? kStereo + type : kStereo);
}

void eim_StereoImage::size(int32 widthA, int32 heightA) {
  leftImage().size(widthA, heightA);
  rightImage().size(widthA, heightA);
}

void eim_StereoImage::exactSize(bool exactSizeA) {
  leftImage().exactSize(exactSizeA);
  rightImage().exactSize(exactSizeA);
}

void eim_StereoImage::free() {
  leftE.create(leftE->classId());
  rightE.create(rightE->classId());
}

bool eim_StereoImage::equals(const ebs_Object& objectA) const {
  const auto* const pair = dynamic_cast<const eim_StereoImage*>(&objectA);
  if (!pair || pair->imageType() != imageType()) return false;
  throw ert_NotImplementedError(
      "bool eim_StereoImage::operator==( const eim_StereoImage& /* stereoImageA */ ) const: not impleneted");
}

void eim_StereoImage::draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const {
  leftImage().paint(graphicsA, xA, yA);
  rightImage().paint(graphicsA, xA + width() + kGap, yA);
}

void eim_StereoImage::drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA, int32 heightA) const {
  const int32 half = (widthA - kGap) / 2;
  leftImage().paint(graphicsA, xA, yA, half, heightA);
  rightImage().paint(graphicsA, xA + half + kGap, yA, half, heightA);
}

void eim_StereoImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(100, staticClassId());
  if (fieldsA.writing()) {
    fieldsA.value(leftImage()).value(rightImage());
    return;
  }
  eim_ImagePtr left, right;
  left.load(fieldsA.in());
  right.load(fieldsA.in());
  if (left->imageType() != right->imageType() || left->width() != right->width() || left->height() != right->height()) {
    throw ert_Error(
        "esm_InStream& eim_StereoImage::read( esm_InStream& inA ): left and right image have different settings ");
  }
  leftE.share(left);
  rightE.share(right);
}
