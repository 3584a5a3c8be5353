#include "recognition/vpi/JpvPreImage.h"

#include "images/eim/FilterWarp.h"
#include "images/eim/RGBByteImage.h"
#include "images/eim/SegmLCByteImage.h"

void vpi_JpvPreImage::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  vpi_checkedBlock(fieldsA, "esm_InStream& vpi_JpvPreImage::read( esm_InStream& inA )", [this](ebs_Fields& blockA) {
    blockA("width =       ", pictureE.widthE);
    blockA("height =      ", pictureE.heightE);
    blockA("binary size = ", binarySizeE);
    blockA("y data =      ", pictureE.yDataE);
    blockA("uv data =     ", pictureE.uvDataE);
    blockA("uv scale =    ", pictureE.uvScaleE);
    blockA("y param =     ", pictureE.yParamE);
    blockA("uv param =    ", pictureE.uvParamE);
  });
}

void vpi_JpvPreImageCreator::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("allow color =  ", coderE.allowColorE);
  fieldsA("uv scale = ", coderE.uvScaleE);
  fieldsA("y param =  ", coderE.yParamE);
  fieldsA("uv param = ", coderE.uvParamE);
  fieldsA("y ref contrast = ", coderE.yRefContrastE);
}

void vpi_JpvPreImageCreator::createPreImage(const eim_Image& imageA, eim_PreImage& preImageA) const {
  constexpr char kSignature[] =
      "void vpi_JpvPreImageCreator::createPreImage( const eim_Image& imageA, eim_PreImage& preImageA ) const";
  auto* const preImage = dynamic_cast<vpi_JpvPreImage*>(&preImageA);
  if (!preImage) throw ert_Error("%s:\nincorrect preImageA (%s)", kSignature, preImageA.classId().name());
  if (dynamic_cast<const eim_RGBByteImage*>(&imageA)) {
    eim_SegmLCByteImage colors;
    colors = imageA;
    return createPreImage(colors, preImageA);
  }
  vpi_Planes planes = vpi_planes(imageA, coderE.allowColorE, kSignature);
  if (!planes.yPtrE) throw ert_Error("%s:\nunsupported imageA (%s)", kSignature, imageA.classId().name());

  vpi_PictureCoder coder = coderE;
  coder.uvScaleE = std::min(coder.uvScaleE, 1.0f);
  eim_UVByteImage smaller;
  if (planes.uvPtrE && coder.uvScaleE < 1) {
    const auto scaled = [&coder](int32 sideA) { return ebs_round(sideA * coder.uvScaleE); };
    ets_Float2DAlt alt;
    alt.setScaling(coder.uvScaleE, {});
    eim_filterWarp(smaller, *planes.uvPtrE, alt, scaled(imageA.width()), scaled(imageA.height()), 3, true);
    planes.uvPtrE = &smaller;
  }
  preImage->pictureE = coder.encode(*planes.yPtrE, planes.uvPtrE);
  preImage->binarySizeE = 0;
  preImage->binarySizeE = vpi_binarySize(*preImage);
}

void vpi_JpvPreImageCreator::createPreImage(const char* fileNameA, eim_PreImage& preImageA) const {
  eim_SegmLCByteImage image;
  image.readFile(fileNameA);
  createPreImage(image, preImageA);
}

void vpi_PreImageTest::fields(ebs_Fields& fieldsA) {
  ebs_Test::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("pre image creator = ", preImageCreatorE);
}

void vpi_PreImageTest::run() const {
  constexpr char kSignature[] = "void vpi_PreImageTest::run() const";
  const auto* const creator = dynamic_cast<const eim_PreImageCreator*>(preImageCreatorE.ptr());
  if (!creator) throw ert_Error("%s:\nmissing or incorrect pre image creator", kSignature);
  const auto recode = [creator](const eim_RGBByteImage& imageA) {
    eim_RGBByteImage result;
    creator->createPreImage(imageA).object<eim_PreImage>().getRGBByteImage(result);
    return result;
  };

  eim_RGBByteImage image(300, 256);
  const auto wave = [](float phaseA) { return uint8(float(std::sin(0.001 * phaseA) + 1) * 120.0f); };
  for (int32 y = 0; y < image.height(); ++y) {
    for (int32 x = 0; x < image.width(); ++x) image.row(y)[x] = {wave(x * y), wave(y * y), wave(x * x)};
  }
  const eim_RGBByteImage result = recode(image);
  if (!(result.rect() == image.rect())) throw ert_Error("%s:\nsize mismatch", kSignature);
  double squares = 0;
  const auto square = [](int32 differenceA) { return differenceA * differenceA; };
  for (int32 i = 0; i < image.size(); ++i) {
    const ebs_RGBByte &was = image.begin()[i], &is = result.begin()[i];
    squares += square(was.rE - is.rE) + square(was.gE - is.gE) + square(was.bE - is.bE);
  }
  if (std::sqrt(squares / (3.0 * image.size())) > 20) {
    throw ert_Error("%s:\nimages deviate significantly", kSignature);
  }
  for (int32 i = 0; i < 16; ++i) {
    image.size(i % 4, i / 4);
    if (!(recode(image).rect() == image.rect())) throw ert_Error("%s:\nsize mismatch", kSignature);
  }
}
