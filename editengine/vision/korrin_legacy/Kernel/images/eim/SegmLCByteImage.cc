#include "images/eim/SegmLCByteImage.h"

#include "images/eim/Pictures.h"
#include "images/eim/RGBByteImage.h"

namespace {

constexpr char kPaste[] =
    "eim_SegmLCByteImage::copy( int32, int32, const eim_Image&, const ets_IntRect&, const eim_YuvSampleType& ): ";
constexpr int32 kMaxLog2SizeRatio = 10;  // coarser than any camera's

void needFullChrominance(const eim_SegmLCByteImage& imageA) {
  const eim_UVByteImage& uv = imageA.uvImage();
  if (uv.width() != imageA.width() || uv.height() != imageA.height()) {
    throw ert_Error("%s uvImage has different size than yImage: %dx%d versus %dx%d", kPaste, uv.width(), uv.height(),
                    imageA.width(), imageA.height());
  }
}

}  // namespace

eim_SegmLCByteImage::eim_SegmLCByteImage(const eim_SegmLCByteImage& imageA) : eim_Image() { *this = imageA; }

eim_SegmLCByteImage& eim_SegmLCByteImage::operator=(const eim_SegmLCByteImage& imageA) {
  yImage() = imageA.yImage();
  uvImage() = imageA.uvImage();
  log2SizeRatioE = imageA.log2SizeRatioE;
  uvOffsetE = imageA.uvOffsetE;
  return *this;
}

eim_Image& eim_SegmLCByteImage::operator=(const eim_Image& imageA) {
  if (&imageA == this) return *this;
  if (const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA)) return *this = *colors;
  log2SizeRatioE = 0;
  uvOffsetE = {};
  if (const auto* const bytes = dynamic_cast<const eim_ByteImage*>(&imageA)) {
    yImage() = *bytes;
    uvImage().size(width(), height());
    uvImage().fill({128, 128});
  } else if (const auto* const rgb = dynamic_cast<const eim_RGBByteImage*>(&imageA)) {
    size(rgb->width(), rgb->height());
    std::transform(rgb->begin(), rgb->end(), yImage().begin(), eim_luminance);
    std::transform(rgb->begin(), rgb->end(), uvImage().begin(), eim_chrominance);
  } else {
    throw ert_Error(
        "eim_Image& eim_SegmLCByteImage::operator=( const eim_Image& imageA ): attempt to copy an unhandled type '%s'",
        imageA.classId().name());
  }
  return *this;
}

bool eim_SegmLCByteImage::convertFrom(const ebs_Object& objectA) { return convertStored(objectA); }

bool eim_SegmLCByteImage::equals(const ebs_Object& objectA) const {
  const auto* const image = dynamic_cast<const eim_SegmLCByteImage*>(&objectA);
  return image && log2SizeRatioE == image->log2SizeRatioE && uvOffsetE == image->uvOffsetE &&
         yImage() == image->yImage() && uvImage() == image->uvImage();
}

ets_Int2DVec eim_SegmLCByteImage::uvSize(int32 widthA, int32 heightA) const {
  const int64 mask = (int64(1) << log2SizeRatioE) - 1;
  return {int32((uvOffsetE.x + int64(widthA) + mask) >> log2SizeRatioE),
          int32((uvOffsetE.y + int64(heightA) + mask) >> log2SizeRatioE)};
}

const ebs_UVByte* eim_SegmLCByteImage::uvRow(int32 yA) const {
  if (!(uvSize(width(), height()) == ets_Int2DVec(uvImage().width(), uvImage().height()))) {
    throw ert_Error(
        "eim_SegmLCByteImage::copy( const eim_Image&, const ets_IntRect& ): size of uvImage is not consistent with "
        "size of yImage: %dx%d versus %dx%d",
        uvImage().width(), uvImage().height(), width(), height());
  }
  return uvImage().row((yA + uvOffsetE.y) >> log2SizeRatioE);
}

void eim_SegmLCByteImage::size(int32 widthA, int32 heightA) {
  const ets_Int2DVec uv = uvSize(widthA, heightA);
  yImage().size(widthA, heightA);
  uvImage().size(uv.x, uv.y);
}

void eim_SegmLCByteImage::exactSize(bool exactSizeA) {
  yImage().exactSize(exactSizeA);
  uvImage().exactSize(exactSizeA);
}

int32 eim_SegmLCByteImage::allocatedSize() const {
  throw ert_NotImplementedError(
      "int32 eim_SegmLCByteImage::allocatedSize() const: not implemented, doesn't make much sense here");
}

bool eim_SegmLCByteImage::ownsData() const {
  throw ert_NotImplementedError(
      "bool eim_SegmLCByteImage::ownData() const: not implemented, use yOwnData() or uvOwnData() instead");
}

void eim_SegmLCByteImage::free() {
  yImagePtrE = ert_make<eim_ByteImage>();
  uvImagePtrE = ert_make<eim_UVByteImage>();
  uvOffsetE = {};
}

// The first pixel lay at the offset in its square; now it is the last one that did.
void eim_SegmLCByteImage::mirrorX() {
  yImage().mirrorX();
  uvImage().mirrorX();
  uvOffsetE.x = (uvImage().width() << log2SizeRatioE) - uvOffsetE.x - width();
}

void eim_SegmLCByteImage::mirrorY() {
  yImage().mirrorY();
  uvImage().mirrorY();
  uvOffsetE.y = (uvImage().height() << log2SizeRatioE) - uvOffsetE.y - height();
}

void eim_SegmLCByteImage::imagePtr(const ebs_ObjectPtr& yImagePtrA, const ebs_ObjectPtr& uvImagePtrA) {
  constexpr char kSignature[] = "eim_SegmLCByteImage::imagePtr( const ebs_ObjectPtr&, const ebs_ObjectPtr& )";
  auto* const y = dynamic_cast<eim_ByteImage*>(yImagePtrA.ptr());
  auto* const uv = dynamic_cast<eim_UVByteImage*>(uvImagePtrA.ptr());
  if (!y) throw ert_Error("%s: yImagePtrA is 0 or invalid", kSignature);
  if (!uv) throw ert_Error("%s: uvImagePtrA is 0 or invalid", kSignature);
  int32 ratio = 0;
  while (ratio < kMaxLog2SizeRatio && int64(uv->width()) << ratio < y->width()) ++ratio;
  if (int64(uv->width()) << ratio != y->width() || int64(uv->height()) << ratio != y->height()) {
    throw ert_Error("%s: failed to determine a consistent log2SizeRatio", kSignature);
  }
  yImagePtrE = y;
  uvImagePtrE = uv;
  log2SizeRatioE = ratio;
  uvOffsetE = {};
}

void eim_SegmLCByteImage::cut(const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "eim_SegmLCByteImage::copy( const eim_Image&, const ets_IntRect& ): destination and source is the same image");
  }
  const ets_IntRect section = sectionA & imageA.rect();
  log2SizeRatioE = 0;
  uvOffsetE = {};
  const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA);
  if (!colors || colors->log2SizeRatioE == 0) {
    size(section.width(), section.height());
    copy(0, 0, imageA, section, UVSampleFast);
    return;
  }
  // Chrominance stays as it is. Its first sample may cover pixels left of and above the section.
  colors->uvRow(0);
  const int32 ratio = colors->log2SizeRatioE;
  const ets_Int2DVec corner = colors->uvOffsetE + section.vecMin;
  const ets_Int2DVec uv(corner.x >> ratio, corner.y >> ratio);
  log2SizeRatioE = ratio;
  uvOffsetE = {corner.x & ((1 << ratio) - 1), corner.y & ((1 << ratio) - 1)};
  size(section.width(), section.height());
  yImage().copy(0, 0, colors->yImage(), section);
  uvImage().copy(0, 0, colors->uvImage(), {uv.x, uv.y, uv.x + uvImage().width(), uv.y + uvImage().height()});
}

void eim_SegmLCByteImage::copy(int32 xA, int32 yA, const eim_Image& imageA, const ets_IntRect& sectionA,
                               eim_YuvSampleType typeA) {
  if (imageA.size() == 0) return;
  if (&imageA == this) throw ert_Error("%s destination and source is the same image", kPaste);
  if (log2SizeRatioE != 0) throw ert_Error("%s log2SizeRatioE != 0, do 'log2SizeRatio( 0 )' first!", kPaste);
  needFullChrominance(*this);
  // The common part as it lies here, and as it lies in the source.
  const ets_Int2DVec shift = sectionA.vecMin - ets_Int2DVec(xA, yA);
  ets_IntRect target = rect();
  target.translate(shift);
  const ets_IntRect source = sectionA & imageA.rect() & target;
  if (source.isEmpty()) throw ert_Error("%s no section shared by destination and source rectangle", kPaste);
  const ets_Int2DVec corner = source.vecMin - shift;

  const auto* const colors = dynamic_cast<const eim_SegmLCByteImage*>(&imageA);
  if (colors && colors->log2SizeRatioE == 0) {
    needFullChrominance(*colors);
    yImage().copy(corner, colors->yImage(), source);
    uvImage().copy(corner, colors->uvImage(), source);
    return;
  }
  eim_SegmLCByteImage part;
  if (colors) {
    part.copy(imageA, source);
    part.log2SizeRatio(0, typeA);
  } else if (dynamic_cast<const eim_ByteImage*>(&imageA)) {
    eim_ByteImage bytes;
    bytes.copy(imageA, source);
    part = bytes;
  } else if (dynamic_cast<const eim_RGBByteImage*>(&imageA)) {
    eim_RGBByteImage rgb;
    rgb.copy(imageA, source);
    part = rgb;
  } else {
    throw ert_Error("%s instance of imageA '%s' is not handled", kPaste, imageA.classId().name());
  }
  copy(corner.x, corner.y, part, part.rect(), UVSampleFast);
}

ets_IntRect eim_SegmLCByteImage::resample(const eim_Image& imageA, const ets_IntRect& sectionA, int32 widthA,
                                          int32 heightA) {
  if (!dynamic_cast<const eim_SegmLCByteImage*>(&imageA)) {
    throw ert_Error(
        "eim_SegmLCByteImage::rescale( const eim_Image&, const ets_IntRect&, int32, int32 ): only color image types "
        "are supported");
  }
  eim_SegmLCByteImage section;
  if (!sectionA.isEmpty()) section.copy(imageA, sectionA);
  section.log2SizeRatio(0);
  log2SizeRatioE = 0;
  uvOffsetE = {};
  if (section.size() == 0 || widthA <= 0 || heightA <= 0) {
    size(0, 0);
    return sectionA;
  }
  const ets_IntRect used = eim_rescale(section.yImage(), section.rect(), widthA, heightA, yImage());
  eim_rescale(section.uvImage(), section.rect(), widthA, heightA, uvImage());
  return {sectionA.vecMin, sectionA.vecMax - section.rect().vecMax + used.vecMax};
}

void eim_SegmLCByteImage::findLog2SizeRatio() {
  const int64 neededX = uvOffsetE.x + int64(width()), neededY = uvOffsetE.y + int64(height());
  const int64 uvWidth = uvImage().width(), uvHeight = uvImage().height();
  if ((uvWidth == 0 && width() > 0) || (uvHeight == 0 && height() > 0)) {
    throw ert_Error(
        "void eim_SegmLCByteImage::determineLog2SizeRatio(): Y image size %dx%d / UV image size %dx%d is inconsistent",
        width(), height(), uvImage().width(), uvImage().height());
  }
  log2SizeRatioE = 0;
  while (uvWidth << log2SizeRatioE < neededX || uvHeight << log2SizeRatioE < neededY) ++log2SizeRatioE;
}

void eim_SegmLCByteImage::log2SizeRatio(int32 ratioA, eim_YuvSampleType typeA) {
  if (ratioA < 0 || ratioA > kMaxLog2SizeRatio) {
    throw ert_Error("eim_SegmLCByteImage::log2SizeRatio( int32 ): log2( size ratio ) must be %s",
                    ratioA < 0 ? ">= 0" : "<= 10");
  }
  if (yImage().size() == 0 || uvImage().size() == 0) {
    log2SizeRatioE = ratioA;
    return;
  }
  findLog2SizeRatio();
  const int32 oldRatio = log2SizeRatioE;
  const int32 steps = std::abs(ratioA - oldRatio);
  for (int32 i = 0; i < steps; ++i) {
    const eim_YuvSampleType type = i == 0 || i == steps - 1 ? typeA : UVSampleFast;
    if (ratioA > oldRatio) {
      eim_downsampleBy2(uvImage(), uvImage(), type);
    } else {
      eim_upsampleBy2(uvImage(), uvImage(), type);
    }
  }
  log2SizeRatioE = ratioA;
  if (ratioA < oldRatio) {
    // What the old samples covered beside the luminance image is now whole samples.
    const ets_Int2DVec first(uvOffsetE.x >> ratioA, uvOffsetE.y >> ratioA);
    uvOffsetE = {uvOffsetE.x & ((1 << ratioA) - 1), uvOffsetE.y & ((1 << ratioA) - 1)};
    const ets_Int2DVec needed = uvSize(width(), height());
    const eim_UVByteImage finer = uvImage();
    uvImage().copy(finer, {first, first + needed});
  }
}

void eim_SegmLCByteImage::downsampleBy2(const eim_SegmLCByteImage& imageA, eim_YuvSampleType typeA) {
  const int32 ratio = imageA.log2SizeRatioE;
  *this = imageA;
  // Samples that the luminance image begins inside of would not stay in step.
  const bool isShifted = uvOffsetE.x != 0 || uvOffsetE.y != 0;
  if (isShifted) log2SizeRatio(0);
  eim_downsampleBy2(yImage(), yImage(), typeA);
  eim_downsampleBy2(uvImage(), uvImage(), typeA);
  if (isShifted) log2SizeRatio(ratio);
}

void eim_SegmLCByteImage::draw(const egr_Graphics& graphicsA, int32 xA, int32 yA) const {
  eim_RGBByteImage(*this).paint(graphicsA, xA, yA);
}

void eim_SegmLCByteImage::drawScaled(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
                                     int32 heightA) const {
  eim_RGBByteImage(*this).paint(graphicsA, xA, yA, widthA, heightA);
}

void eim_SegmLCByteImage::fields(ebs_Fields& fieldsA) {
  const esm_IOType ioType = eim_ioType(fieldsA);
  if (ioType >= esm_IO_TIFF && ioType <= esm_IO_PNG) {
    eim_RGBByteImage rgb;
    if (fieldsA.writing()) rgb = *this;
    rgb.fields(fieldsA);
    if (fieldsA.reading()) *this = rgb;
    return;
  }
  ebs_Object::fields(fieldsA);
  fieldsA.inlineVersion(101, staticClassId());
  fieldsA.text("luminance image (y):\n").value(yImage());
  fieldsA("log2SizeRatio = ", log2SizeRatioE, 101);
  fieldsA("uvOffsetX = ", uvOffsetE.x, 101);
  fieldsA("uvOffsetY = ", uvOffsetE.y, 101);
  fieldsA.text("chrominance image (uv):\n").value(uvImage());
  if (fieldsA.reading()) {
    if (fieldsA.version() < 101) {
      uvOffsetE = {};
      findLog2SizeRatio();
    }
    const bool isRatio = log2SizeRatioE >= 0 && log2SizeRatioE <= kMaxLog2SizeRatio;
    const auto isOffset = [&](int32 offset) { return offset >= 0 && offset < 1 << log2SizeRatioE; };
    if (!isRatio || !isOffset(uvOffsetE.x) || !isOffset(uvOffsetE.y) ||
        !(uvSize(width(), height()) == ets_Int2DVec(uvImage().width(), uvImage().height()))) {
      fieldsA.in().error(
          "eim_SegmLCByteImage: chrominance of %i x %i pixels does not fit log2SizeRatio %i and offset ( %i, %i )",
          uvImage().width(), uvImage().height(), log2SizeRatioE, uvOffsetE.x, uvOffsetE.y);
    }
  }
}
