#include <random>

#include "foundation/ebs/ObjectTest.h"
#include "recognition/vpi/Coders.h"
#include "recognition/vpi/JpvPreImage.h"
#include "recognition/vpi/Library.h"

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

ebs_ByteArr bytesOf(const std::string& textA) {
  ebs_ByteArr bytes(textA.size());
  std::copy(textA.begin(), textA.end(), bytes.begin());
  return bytes;
}

TEST(Coders, GiveTheStoredBytes) {
  ebs_ByteArr out;
  vpi_huffmanEncode({5, 9}, out);
  EXPECT_THAT(out, ElementsAre(2, 0, 0, 0, 1, 5, 9, 3, 2, 14, 0, 0, 0));
  vpi_huffmanEncode(bytesOf("abc"), out);
  EXPECT_THAT(out, ElementsAre(3, 0, 0, 0, 2, 'c', 1, 'a', 'b', 13, 13, 0x26, 1, 0, 0));
  EXPECT_THAT(vpi_rlEncode(bytesOf("abc")), ElementsAre(3, 0, 0, 0, 0, 'a', 'b', 'c', 0x26, 1, 0, 0));
  EXPECT_THAT(vpi_rlEncode(bytesOf(std::string(300, 'A'))),
              ElementsAre(0x2C, 1, 0, 0, 0, 0, 255, 'A', 0, 43, 'A', 0x2C, 0x4C, 0, 0));
}

using Coder = void (*)(const ebs_ByteArr&, ebs_ByteArr&);

// Whatever happens to the code, the decoder gives the bytes, others with the same sum, or an error.
void checkCoder(Coder encodeA, Coder decodeA, int32 differentA) {
  std::mt19937 random(differentA);
  for (const int32 size : {1, 2, 300, 5000}) {
    ebs_ByteArr bytes(size), code, decoded;
    for (uint8& byte : bytes) byte = std::min(random() % differentA, random() % differentA) + 100;
    encodeA(bytes, code);
    decodeA(code, decoded);
    ASSERT_THAT(decoded, ElementsAreArray(bytes));
    for (int32 i = 0; i < 500; ++i) {
      ebs_ByteArr damaged = code;
      damaged[random() % code.size()] = random();
      if (i % 5 == 0) damaged.size(random() % code.size());
      ert_messageOf([&] { decodeA(damaged, decoded); });
    }
  }
}

TEST(Coders, BringBytesBackOrFail) {
  for (const int32 different : {1, 2, 156}) {
    checkCoder(vpi_huffmanEncode, vpi_huffmanDecode, different);
    checkCoder(vpi_rlEncode, vpi_rlDecode, different);
  }
  ebs_ByteArr code, out;
  vpi_huffmanEncode({5, 9}, code);
  ++code[9];
  EXPECT_THAT(ert_messageOf([&] { vpi_huffmanDecode(code, out); }), HasSubstr("checksum error"));
  EXPECT_THAT(ert_messageOf([&] { vpi_huffmanDecode({255, 255, 255, 255, 0, 7}, out); }), HasSubstr("invalid header"));
}

eim_ByteImage grayImage(int32 widthA, int32 heightA, uint8 valueA) {
  eim_ByteImage image(widthA, heightA);
  image.fill(valueA);
  return image;
}

TEST(Jpv, GivesTheStoredBytes) {
  vpi_initLib();
  const auto blocks = [](const eim_ByteImage& imageA) {
    ebs_ByteArr code, bytes;
    vpi_Jpv().encode(imageA, code);
    vpi_huffmanDecode(code, bytes);
    eim_ByteImage decoded;
    vpi_Jpv().decode(code, decoded);
    EXPECT_THAT(decoded, ElementsAreArray(imageA));
    return bytes;
  };
  EXPECT_THAT(blocks(grayImage(8, 8, 128)), ElementsAre(8, 0, 0, 0, 8, 0, 0, 0, 128, 128));
  EXPECT_THAT(blocks(grayImage(8, 8, 138)), ElementsAre(8, 0, 0, 0, 8, 0, 0, 0, 128, 127, 0x8D));
  EXPECT_THAT(blocks(grayImage(1, 1, 200)), ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 128, 127, 0xDC));
}

TEST(JpvPreImage, PassesItsOwnTest) {
  vpi_initLib();
  vpi_PreImageTest test;
  EXPECT_THAT(ert_messageOf([&] { test.run(); }), HasSubstr("missing or incorrect pre image creator"));
  vpi_JpvPreImageCreator creator;
  for (const float uvScale : {1.0f, 0.5f}) {
    for (const float contrast : {-1.0f, 60.0f}) {
      creator.coderE.uvScaleE = uvScale;
      creator.coderE.yRefContrastE = contrast;
      creator.coderE.yParamE.outDownExpE = contrast > 0;
      test.preImageCreatorE = creator;
      EXPECT_NO_THROW(test.run()) << uvScale << " " << contrast;
    }
  }
}

TEST(JpvPreImage, KnowsItsSizeAndWhetherItIsWhole) {
  vpi_initLib();
  vpi_JpvPreImage preImage;
  vpi_JpvPreImageCreator().createPreImage(grayImage(30, 20, 90), preImage);
  EXPECT_FALSE(preImage.hasUVByteImage());
  std::string binary = ebs_streamOf(preImage, esm_IO_BINARY);
  EXPECT_EQ(preImage.binarySizeE, binary.size());
  ++binary[binary.size() / 2];
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(binary); }), HasSubstr("checksum test failed"));
}

}  // namespace
