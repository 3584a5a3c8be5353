#include "images/eim/ImageTypes.h"

#include <utility>

namespace {

constexpr std::pair<eim_ImageType, const char*> kImageTypes[] = {
    {eim_ImageType::ByteImage, "ByteImage"},
    {eim_ImageType::FloatImage, "FloatImage"},
    {eim_ImageType::ComplexImage, "ComplexImage"},
    {eim_ImageType::AbsPhaseImage, "AbsPhaseImage"},
    {eim_ImageType::JetImage, "JetImage"},
    {eim_ImageType::RGBByteImage, "RGBByteImage"},
    {eim_ImageType::RGBFloatImage, "RGBFloatImage"},
    {eim_ImageType::UVByteImage, "UVByteImage"},
    {eim_ImageType::SegmLCByteImage, "SegmLCByteImage"},
    {eim_ImageType::IntImage, "IntImage"},
    {eim_ImageType::ShortImage, "ShortImage"},
    {eim_ImageType::PyramidalImage, "PyramidalImage"},
    {eim_ImageType::PyramidalByteImage, "PyramidalByteImage"},
    {eim_ImageType::StereoImage, "StereoImage"},
    {eim_ImageType::StereoByteImage, "StereoByteImage"},
    {eim_ImageType::StereoRGBByteImage, "StereoRGBByteImage"},
    {eim_ImageType::StereoUVByteImage, "StereoUVByteImage"},
    {eim_ImageType::StereoSeqmLCByteImage, "StereoSeqmLCByteImage"},
    {eim_ImageType::StereoPyramidalByteImage, "StereoPyramidalByteImage"},
    {eim_ImageType::ImageSequence, "ImageSequence"},
    {eim_ImageType::ByteImageSequence, "ByteImageSequence"},
    {eim_ImageType::FloatImageSequence, "FloatImageSequence"},
    {eim_ImageType::RGBByteImageSequence, "RGBByteImageSequence"},
    {eim_ImageType::SegmLCByteImageSequence, "SegmLCByteImageSequence"},
    {eim_ImageType::ShortImageSequence, "ShortImageSequence"},
    {eim_ImageType::StereoByteImageSequence, "StereoByteImageSequence"},
    {eim_ImageType::StereoRGBByteImageSequence, "StereoRGBByteImageSequence"},
    {eim_ImageType::StereoSegmLCByteImageSequence, "StereoSegmLCByteImageSequence"},
};
constexpr std::pair<eim_CompressionType, const char*> kCompressionTypes[] = {
    {eim_UNCOMPRESSED, "eim_UNCOMPRESSED"},
    {eim_4x4_PATCH, "eim_4x4_PATCH"},
};
constexpr std::pair<eim_PixelAvgType, const char*> kPixelAvgTypes[] = {
    {eim_PixelAvgType::PixelAvgBackground, "PixelAvgBackground"},
    {eim_PixelAvgType::PixelAvgNodes, "PixelAvgNodes"},
};

ebs_String name(const auto& namesA, auto typeA, const char* refusalA) {
  for (const auto& [type, name] : namesA) {
    if (type == typeA) return name;
  }
  throw ert_Error("ebs_String& operator<<( ebs_String& stringA, %s", refusalA);
}

auto type(const auto& namesA, const ebs_String& nameA, const char* parameterA) {
  for (const auto& [type, name] : namesA) {
    if (nameA == name) return type;
  }
  throw ert_Error("const ebs_String& operator>>( const ebs_String& stringA, %s ): could not parse '%s'", parameterA,
                  nameA.c_str());
}

template <class Enum>
esm_OutStream& write(esm_OutStream& outA, Enum typeA) {
  const ebs_String name = eim_string(typeA);
  return outA.isText() ? name.writePlain(outA) : outA << int32(typeA);
}

template <class Enum>
esm_InStream& read(esm_InStream& inA, Enum& typeA, Enum (*typeOfA)(const ebs_String&)) {
  if (inA.isText()) {
    ebs_String name;
    name.readWord(inA);
    typeA = typeOfA(name);
  } else {
    int32 number = 0;
    inA >> number;
    typeA = Enum(number);
    eim_string(typeA);  // refuses what is no type
  }
  return inA;
}

}  // namespace

ebs_String eim_string(eim_ImageType imageTypeA) {
  return name(kImageTypes, imageTypeA, "eim_ImageType imageTypeA ): undefined image type");
}

ebs_String eim_string(eim_CompressionType compressionTypeA) {
  return name(kCompressionTypes, compressionTypeA,
              "eim_CompressionType compressionTypeA ): undefined compression type");
}

ebs_String eim_string(eim_PixelAvgType pixelAvgTypeA) {
  return name(kPixelAvgTypes, pixelAvgTypeA, "eim_PixelAvgType pixelAvgTypeA ): undefined pixel average type");
}

eim_CompressionType eim_compressionType(const ebs_String& stringA) {
  return type(kCompressionTypes, stringA, "eim_CompressionType& compressionTypeA");
}

eim_PixelAvgType eim_pixelAvgType(const ebs_String& stringA) {
  return type(kPixelAvgTypes, stringA, "eim_PixelAvgType& pixelAvgTypeA");
}

esm_OutStream& operator<<(esm_OutStream& outA, eim_CompressionType typeA) { return write(outA, typeA); }
esm_OutStream& operator<<(esm_OutStream& outA, eim_PixelAvgType typeA) { return write(outA, typeA); }
esm_InStream& operator>>(esm_InStream& inA, eim_CompressionType& typeA) {
  return read(inA, typeA, eim_compressionType);
}
esm_InStream& operator>>(esm_InStream& inA, eim_PixelAvgType& typeA) { return read(inA, typeA, eim_pixelAvgType); }
