#include "network_detectors/vin/Image.h"

#include "foundation/ebs/ObjectCollection.h"

namespace {

template <class Image>
void copyBundles(const Image& fromA, const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA,
                 int32 xBundleA, Image& toA) {
  toA.size(sizeA.w * xBundleA, sizeA.h);
  vin_copyPatch(vin_block(fromA, offsetA), 0, 0, sizeA, xBundleA, stepA, toA.data());
}

// A block is a column of bundles as wide as the block.
template <class Image>
void copyBlock(const char* signatureA, const Image& fromA, const vin_Offset& offsetA, const vin_ImageSize& sizeA,
               Image& toA) {
  vin_checkArea(signatureA, offsetA, sizeA, fromA.imageSize());
  copyBundles(fromA, offsetA, {1, 1}, {1, sizeA.h}, sizeA.w, toA);
}

template <class Image>
void copyBundles(const char* signatureA, const Image& fromA, const vin_Offset& offsetA, const ets_Int2DVec& stepA,
                 const vin_ImageSize& sizeA, int32 xBundleA, Image& toA) {
  const auto reach = [](int32 countA, int32 stepA) { return (int64(countA) - 1) * stepA + 1; };
  const vin_ImageSize area(ebs_toInt32(double(xBundleA) * reach(sizeA.w, stepA.x)),
                           ebs_toInt32(reach(sizeA.h, stepA.y)));
  vin_checkArea(signatureA, offsetA, area, fromA.imageSize());
  copyBundles(fromA, offsetA, stepA, sizeA, xBundleA, toA);
}

template <class Image>
void arrayFields(ebs_Fields& fieldsA, ert_TmplArr<Image>& arrA) {
  fieldsA.text("{\n");
  if (fieldsA.writing()) {
    int64 count = arrA.size();
    if (!fieldsA.isText()) fieldsA.value(count);
    for (Image& image : arrA) fieldsA.value(image);
  } else if (fieldsA.isText()) {
    arrA.size(0);
    while (!fieldsA.in().peekCheck("}")) {
      ebs_ObjectRef ref;
      fieldsA.in() >> ref;
      Image& image = arrA.append();
      if (ref) image.copy(*ref);
    }
  } else {
    int64 count = 0;
    fieldsA.value(count);
    // Growing with what is really there, a short stream cannot ask for much memory.
    arrA.size(0);
    if (count < 0 || count > fieldsA.in().remaining()) fieldsA.error("the data holds no %lli images", (long long)count);
    for (int64 i = 0; i < count; ++i) fieldsA.value(arrA.append());
  }
  fieldsA.text("}\n");
}

template <class Image>
bool takeCollection(const ebs_Object& objectA, ert_TmplArr<Image>& arrA) {
  const auto* const collection = dynamic_cast<const ebs_ObjectCollection*>(&objectA);
  if (!collection) return false;
  arrA.size(collection->size());
  for (int32 i = 0; i < arrA.size(); ++i) {
    if (const ebs_ObjectPtr object = collection->objectPtr(i)) {
      arrA[i].copy(*object);
    } else {
      arrA[i].free();
    }
  }
  return true;
}

}  // namespace

void vin_Image::init(int32 wA, int32 hA, float valueA) {
  size(wA, hA);
  fill(valueA);
}

float vin_Image::min() const {
  if (size() == 0) ert_warning("min: image is empty");
  return size() == 0 ? 0 : eim_FloatImage::min();
}

float vin_Image::max() const {
  if (size() == 0) ert_warning("max: image is empty");
  return size() == 0 ? 0 : eim_FloatImage::max();
}

bool vin_Image::hasNan() const {
  return std::any_of(begin(), end(), [](float pixel) { return std::isnan(pixel); });
}

bool vin_Image::isFinite() const {
  return std::all_of(begin(), end(), [](float pixel) { return std::isfinite(pixel); });
}

void vin_Image::getSubImage(const vin_Offset& offsetA, const vin_ImageSize& sizeA, vin_Image& imageA) const {
  copyBlock(
      "void vin_Image::getSubImage( const vin_Offset& offsetA, const vin_ImageSize& sizeA, vin_Image& imageA ) "
      "const",
      *this, offsetA, sizeA, imageA);
}

void vin_Image::getSubImage(const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA,
                            int32 xBundleA, vin_Image& imageA) const {
  copyBundles(
      "void vin_Image::getSubImage( const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& "
      "sizeA, int32 xBundleA, vin_Image& imageA ) const",
      *this, offsetA, stepA, sizeA, xBundleA, imageA);
}

float vin_Image::dotProduct(const vin_Offset& offsetA, const vin_Image& kernelA) const {
  double sum = 0;
  for (int32 y = 0; y < kernelA.height(); ++y) {
    sum += ebs_dotProduct(row(offsetA.y + y) + offsetA.x, kernelA.row(y), kernelA.width());
  }
  return static_cast<float>(sum);
}

float vin_Image::max(const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA) const {
  float max = std::numeric_limits<float>::lowest();
  for (int32 j = 0; j < sizeA.h; ++j) {
    const float* const values = row(offsetA.y + j * stepA.y) + offsetA.x;
    for (int32 i = 0; i < sizeA.w; ++i) max = std::max(max, values[i * stepA.x]);
  }
  return max;
}

vin_Image& vin_Image::operator+=(const vin_Image& imageA) {
  if (size() != imageA.size()) {
    throw ert_Error("%s:\nimages differ in size (%i vs. %i)",
                    "vin_Image& vin_Image::operator+=( const vin_Image& imageA )", size(), imageA.size());
  }
  std::transform(begin(), end(), imageA.begin(), begin(), std::plus<>());
  return *this;
}

vin_Image& vin_Image::operator-=(const vin_Image& imageA) {
  if (size() != imageA.size()) {
    throw ert_Error("%s:\nimages differ in size (%i vs. %i)",
                    "vin_Image& vin_Image::operator-=( const vin_Image& imageA )", size(), imageA.size());
  }
  std::transform(begin(), end(), imageA.begin(), begin(), std::minus<>());
  return *this;
}

void vin_Image::toVec(ets_FloatVec& vecA) const {
  vecA.size(size());
  std::copy(begin(), end(), vecA.begin());
}

vin_Image& vin_Image::refFromVec(int32 wA, int32 hA, const ets_FloatVec& vecA) {
  if (vin_ImageSize(wA, hA).area() != vecA.size()) {
    throw ert_Error("%s:\n vector size (%i) differs from required size (%ix%i)",
                    "vin_Image& vin_Image::refFromVec( int32 wA, int32 hA, const ets_FloatVec& vecA )", vecA.size(), wA,
                    hA);
  }
  refer(const_cast<float*>(vecA.data()), wA, hA);
  return *this;
}

bool vin_Image::convertFrom(const ebs_Object& objectA) {
  return objectA.isKindOf(eim_FloatImage::staticClassId()) && eim_FloatImage::convertFrom(objectA);
}

void vin_ImageArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  arrayFields(fieldsA, *this);
}

float vin_ImageArr::min() const {
  float min = std::numeric_limits<float>::max();
  for (const vin_Image& image : *this) min = std::min(min, image.min());
  return size() == 0 ? 0 : min;
}

float vin_ImageArr::max() const {
  float max = std::numeric_limits<float>::lowest();
  for (const vin_Image& image : *this) max = std::max(max, image.max());
  return size() == 0 ? 0 : max;
}

bool vin_ImageArr::hasNan() const {
  return std::any_of(begin(), end(), [](const vin_Image& image) { return image.hasNan(); });
}

void vin_ImageArr::toInt8(vin_Int8ImageArr& arrA) const {
  arrA.size(size());
  for (int32 i = 0; i < size(); ++i) arrA[i].import((*this)[i]);
}

bool vin_ImageArr::convertFrom(const ebs_Object& objectA) { return takeCollection(objectA, *this); }

void vin_Int8Image::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([&] {
    vin_ImageSize sizeOfImage = imageSize();
    fieldsA("width = ", sizeOfImage.w);
    fieldsA("height = ", sizeOfImage.h);
    if (fieldsA.reading()) {
      // Each code takes a byte at least.
      if (sizeOfImage.w < 0 || sizeOfImage.h < 0 || sizeOfImage.area() > fieldsA.in().remaining()) {
        fieldsA.error("the rest of the data holds no image of %i x %i pixels", sizeOfImage.w, sizeOfImage.h);
      }
      size(sizeOfImage.w, sizeOfImage.h);
    }
    fieldsA("exp = ", expE);
    vin_checkExponent(fieldsA, expE);
    if (fieldsA.isText()) {
      for (int32 i = 0; i < size(); ++i) {
        if (fieldsA.reading()) {
          fieldsA.value(data()[i]);
        } else {
          fieldsA.text(ebs_String::fromFormat("% 4i ", data()[i]).c_str());
          if ((i + 1) % width() == 0) fieldsA.text("\n");
        }
      }
    } else if (fieldsA.reading()) {
      fieldsA.in().read(data(), 1, size());
    } else {
      fieldsA.out().write(data(), 1, size());
    }
  });
}

void vin_Int8Image::init(int32 wA, int32 hA, int8 valueA, int32 expA) {
  size(wA, hA);
  fill(valueA, expA);
}

void vin_Int8Image::fill(int8 valueA, int32 expA) {
  eim_TmplImage::fill(valueA);
  expE = expA;
}

void vin_Int8Image::import(const vin_Image& imageA, int32 expA) {
  size(imageA.width(), imageA.height());
  expE = expA;
  const double factor = vin_power(-expA);
  std::transform(imageA.begin(), imageA.end(), begin(), [=](float pixel) { return vin_toInt8(pixel * factor); });
}

void vin_Int8Image::import(const vin_Image& imageA) {
  double magnitude = 0;
  for (const float pixel : imageA) magnitude = std::max<double>(magnitude, std::fabs(pixel));
  int32 exp = 0;
  if (magnitude > 0 && std::isfinite(magnitude)) {
    for (; magnitude < 127; magnitude *= 2) --exp;
    for (; magnitude > 127; magnitude /= 2) ++exp;
  }
  import(imageA, exp);
}

void vin_Int8Image::toFloat(ets_FloatVec& vecA) const {
  vecA.size(size());
  const float factor = static_cast<float>(vin_power(expE));
  std::transform(begin(), end(), vecA.begin(), [=](int8 code) { return code * factor; });
}

void vin_Int8Image::getSubImage(const vin_Offset& offsetA, const vin_ImageSize& sizeA, vin_Int8Image& imageA) const {
  copyBlock(
      "void vin_Int8Image::getSubImage( const vin_Offset& offsetA, const vin_ImageSize& sizeA, vin_Int8Image& "
      "imageA ) const",
      *this, offsetA, sizeA, imageA);
  imageA.expE = expE;
}

void vin_Int8Image::getSubImage(const vin_Offset& offsetA, const ets_Int2DVec& stepA, const vin_ImageSize& sizeA,
                                int32 xBundleA, vin_Int8Image& imageA) const {
  copyBundles(
      "void vin_Int8Image::getSubImage( const vin_Offset& offsetA, const ets_Int2DVec& stepA, const "
      "vin_ImageSize& sizeA, int32 xBundleA, vin_Int8Image& imageA ) const",
      *this, offsetA, stepA, sizeA, xBundleA, imageA);
  imageA.expE = expE;
}

void vin_Int8Image::maxBundle(const vin_Offset& offsetA, int32 bundleA, const vin_ImageSize& sizeA, int8* outA) const {
  vin_maxBundle(row(offsetA.y) + offsetA.x, width(), bundleA, sizeA, outA);
}

bool vin_Int8Image::equals(const ebs_Object& objectA) const {
  const auto* const image = dynamic_cast<const vin_Int8Image*>(&objectA);
  return image && expE == image->expE && imageSize().isSame(image->imageSize()) && isEqual(*image);
}

bool vin_Int8Image::convertFrom(const ebs_Object& objectA) {
  const auto* const image = dynamic_cast<const vin_Image*>(&objectA);
  if (image) import(*image);
  return image;
}

void vin_Int8ImageArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  arrayFields(fieldsA, *this);
}

bool vin_Int8ImageArr::convertFrom(const ebs_Object& objectA) { return takeCollection(objectA, *this); }

void vin_checkExponent(ebs_Fields& fieldsA, int32 expA) {
  if (fieldsA.reading() && std::abs(int64(expA)) > 255) fieldsA.error("the exponent %i is out of range", expA);
}
