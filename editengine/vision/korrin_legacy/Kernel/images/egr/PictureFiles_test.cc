/*
 * Tests the picture formats through egr_Bitmap::read and write, with streams in memory. The
 * fixtures are small files in hexadecimal that hold one known picture; patched changes single
 * bytes of them to make variants and damaged files. Bitmaps of reproducible noise go through
 * written and back through read. The tests cover foreign files, files in sequence, lost precision,
 * the messages of refusals, and files with arbitrary bytes changed.
 */
#include "images/egr/PictureFiles.h"

#include <sstream>

#include "foundation/ebs/Math.h"
#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/MemStreams.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// The bytes that a text gives in hexadecimal digits; the word "7*00" stands for seven bytes 0.
std::string bytes(const char* textA) {
  // Words are parsed one by one, so spaces may stand between any two bytes but not within one. For
  // "7*00", std::stoi stops at the asterisk and gives 7.
  std::string result;
  std::istringstream words(textA);
  for (std::string word; words >> word;) {
    if (word.ends_with("*00")) {
      result.append(std::stoi(word), 0);
    } else {
      for (size_t i = 0; i < word.size(); i += 2) result += char(std::stoi(word.substr(i, 2), nullptr, 16));
    }
  }
  return result;
}

// One picture, of the colours 3366CC and FFEE00, as other programs store it.
const std::string kPicture = "ABBABAAABBBAAAABABAB";  // 10 x 2
// The palette stores blue, green, red and a zero byte, so index 0 is FFEE00 (B) and index 1 is
// 3366CC (A). The bottom row comes first: 7A 80 is 0111101010 in bits, hence BAAAABABAB, the
// second half of kPicture. Each row is padded to 4 bytes.
const std::string kBmp1Bit =
    bytes("424D46 7*00 3E000000280000000A00000002000000010001 26*00 EEFF00CC6633007A80000097000000");
// The same picture with two pixels in a byte and a full palette of 16 colours, which moves the
// pixels to offset 0x76 = 14 + 40 + 16 * 4. A row takes 5 bytes and is padded to 8.
const std::string kBmp4Bits =
    bytes("424D86 7*00 76000000280000000A00000002000000010004 26*00 EEFF00CC6633 57*00 011110101000000010010111 4*00");
// The 60 bytes of rows stand between the header and the directory at 0x44 = 8 + 60. This covers
// data before the directory, while egr_Tiff::write puts its rows behind it.
const std::string kBigEndianTiff = bytes(
    "4D4D002A000000443366CCFFEE00FFEE003366CCFFEE003366CC3366CC3366CCFFEE00FFEE00FFEE003366CC3366CC3366CC3366CCFFEE00"
    "3366CCFFEE003366CCFFEE00000F0100000300000001000A00000101000300000001000200000102000300000003000000FE010300030000"
    "000100010000010600030000000100020000010A000300000001000100000111000400000001000000080112000300000001000100000115"
    "0003000000010003000001160003000000010002000001170004000000010000003C011C0003000000010001000001290003000000020000"
    "0001013E00050000000200000134013F00050000000600000104 5*00 08000800080051EB850080000000A8F5C302 4*00 4CCCCD01 "
    "4*00 4CCCCD00800000004CCCCD02 4*00 F5C28F10 4*00 A01A3702 4*00 0A872B00200000");
// Each strip holds one row of 10 indices, at offsets 8 and 18. As there are two strips, their
// entry gives the offset of a table with both offsets.
const std::string kPaletteTiff = bytes(  // in two strips
    "49492A001C 4*00 01010001000000010101 4*00 01000100010F0000010300010000000A00000001010300010000000200000002010300"
    "01000000080000000301030001000000010000000601030001000000030000000A01030001000000010000000D01020006000000DE060000"
    "0E01020013000000E40600001101040002000000D60000001501030001000000010000001601030001000000010000001701030002000000"
    "0A000A001C01030001000000010000002801030001000000020000004001030000030000DE 7*00 08000000120000003333FFFF 508*00 "
    "6666EEEE 508*00 CCCC 510*00 742E70706D00636F6E76657274656420504E4D2066696C6500");

// With the default type the stream must itself report a concrete one, since egr_Bitmap::read has
// no case for esm_IO_DETECT.
egr_Bitmap read(const std::string& fileA, esm_IOType ioTypeA = esm_IO_DETECT) {
  esm_InMemStream in(fileA.data(), fileA.size(), ioTypeA);
  egr_Bitmap bitmap;
  bitmap.read(in);
  return bitmap;
}

// Gives the pixels row by row in the notation of kPicture; '?' marks a colour that should not
// occur, so a mismatch shows where it lies.
std::string lettersOf(const egr_Bitmap& bitmapA) {
  std::string letters;
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    for (int32 x = 0; x < bitmapA.width(); ++x) {
      const int32 pixel = bitmapA.pixel(x, y);
      letters += pixel == 0x3366CC ? 'A' : pixel == 0xFFEE00 ? 'B' : '?';
    }
  }
  return letters;
}

// Overwrites as many bytes as bytesA gives, so the file keeps its length and later offsets stay
// valid.
std::string patched(std::string fileA, size_t positionA, const char* bytesA) {
  const std::string patch = bytes(bytesA);
  return fileA.replace(positionA, patch.size(), patch);
}

// The seed is the width, so the same arguments give the same picture in each run.
egr_Bitmap noise(egr_PixelType typeA, int32 widthA, int32 heightA) {
  egr_Bitmap bitmap(typeA, widthA, heightA);
  uint32 seed = widthA;
  for (int32 y = 0; y < heightA; ++y) {
    // Gives bytes behind the last pixel of a row a defined value too.
    std::fill_n(bitmap.row(y), bitmap.bytesPerRow(), 0);
    // Only 24 bits are kept, because egr_readRows leaves the top byte of a coloured pixel 0 and
    // the bitmaps are compared after a round trip.
    for (int32 x = 0; x < widthA; ++x) bitmap.setPixel(x, y, (seed = ebs_randomInt(seed)) >> 7 & 0xFFFFFF);
  }
  return bitmap;
}

std::string written(const egr_Bitmap& bitmapA, esm_IOType ioTypeA) {
  esm_OutMemStream out(ioTypeA);
  bitmapA.write(out);
  return std::string(reinterpret_cast<const char*>(out.data()), out.size());
}

TEST(PictureFiles, OfOtherProgramsAreRead) {
  for (const std::string* file : {&kBmp1Bit, &kBmp4Bits, &kBigEndianTiff, &kPaletteTiff}) {
    EXPECT_EQ(lettersOf(read(*file)), kPicture);
  }
  // From top to bottom.
  EXPECT_EQ(lettersOf(read(patched(kBmp1Bit, 22, "FEFFFFFF"))), kPicture.substr(10) + kPicture.substr(0, 10));
  // With a palette of the two colours that are there.
  std::string shortPalette = patched(patched(kBmp4Bits, 10, "3E"), 46, "02");
  // The pixels now begin at 0x3E = 62 = 14 + 40 + 2 * 4, and the header counts 2 colours. The 56
  // bytes that are cut out are the other 14 palette entries of 4 bytes.
  EXPECT_EQ(lettersOf(read(shortPalette.erase(62, 56))), kPicture);
  // A palette of grays makes a gray picture.
  const std::string gray = written(noise(egr_BYTE_GRAY, 1, 1), esm_IO_BMP);
  // In files with 8 bits for each pixel the palette begins at 54. Changing one byte of its first
  // entry from 0 to 1 gives that entry unequal components, which is enough to make the picture
  // coloured.
  EXPECT_EQ(read(gray).pixelType(), egr_BYTE_GRAY);
  EXPECT_EQ(read(patched(gray, 54, "01")).pixelType(), egr_LONG_RGB);
  // No rows, of any width.
  EXPECT_EQ(read(patched(kBmp1Bit, 18, "FFFFFF7F 4*00")).width(), 0);
  // A comment within a number, and a greatest value before two characters.
  const egr_Bitmap bitmap = read("p5 # gray\n1#one\n0 1\n255\r\n0123456789", esm_IO_PGM);
  EXPECT_EQ(bitmap.width(), 10);
  // If the line feed after the carriage return were taken for the first pixel, this would be '8'.
  EXPECT_EQ(bitmap.pixel(9, 0), '9');
  // The greatest value is white, and so is what lies above it.
  EXPECT_EQ(read(std::string("P6\n1 1\n15\n\x0F\x05\x00", 13), esm_IO_PPM).pixel(0, 0), 0xFF5500);
  // The value 2 is limited to the greatest value 1 before it is scaled to 255.
  EXPECT_EQ(read("P5\n1 1\n1\n\x02", esm_IO_PGM).pixel(0, 0), 255);
}

// What other programs read equally, too.
TEST(PictureFiles, FollowEachOtherInAStream) {
  constexpr struct {
    esm_IOType ioType;
    egr_PixelType pixelType;
    int32 size;  // of a picture of 3 x 2 pixels
  } kFiles[] = {{esm_IO_BMP, egr_BYTE_GRAY, 1086},     {esm_IO_BMP, egr_LONG_RGB, 78},
                {esm_IO_TIFF, egr_BYTE_GRAY, 122 + 6}, {esm_IO_TIFF, egr_LONG_RGB, 134 + 18 + 6},
                {esm_IO_PGM, egr_BYTE_GRAY, 13 + 6},   {esm_IO_PPM, egr_LONG_RGB, 13 + 18}};
  // Sizes in the table are header plus rows. A gray BMP takes 54 + 1024 bytes of palette + 2 rows
  // padded to 4 bytes = 1086; a coloured TIFF 134 + 18 + 6 for the depths of its three components.
  for (const auto& [ioType, pixelType, size] : kFiles) {
    SCOPED_TRACE(testing::Message() << "type " << ioType << ", " << egr_string(pixelType).c_str());
    const egr_Bitmap small = noise(pixelType, 3, 2), large = noise(pixelType, 37, 23);
    // The second picture is larger, so the bitmap must be resized, and it is only found if the
    // first read stops exactly at the end of its file.
    const std::string file = written(small, ioType), files = file + written(large, ioType);
    EXPECT_EQ(file.size(), size);
    esm_InMemStream in(files.data(), files.size(), ioType);
    egr_Bitmap bitmap;
    bitmap.read(in);
    EXPECT_EQ(bitmap, small);
    bitmap.read(in);
    EXPECT_EQ(bitmap, large);
    EXPECT_TRUE(in.eof());
    // Each shorter beginning of the file must be refused, even when only the last byte is gone.
    for (size_t length = 0; length < file.size(); ++length) {
      EXPECT_THROW(read(file.substr(0, length), ioType), ert_Error) << length << " bytes";
    }
  }
}

TEST(PictureFiles, LoseAlphaAndLowBitsInBmp) {
  egr_Bitmap bitmap(egr_SHORT_565_RGB, 1, 1);
  bitmap.setPixel(0, 0, 0xFC00);
  // 0xFC00 has red 31 of 5 bits and green 32 of 6 bits. They are shifted up and the low bits stay
  // 0: 31 * 8 = 0xF8 and 32 * 4 = 0x80.
  EXPECT_EQ(read(written(bitmap, esm_IO_BMP)).pixel(0, 0), 0xF88000);
  bitmap.create(egr_LONG_ARGB, 1, 1);
  bitmap.setPixel(0, 0, 0x12345678);
  EXPECT_EQ(read(written(bitmap, esm_IO_BMP)).pixel(0, 0), 0x345678);
  esm_OutMemStream out(esm_IO_BMP);
  egr_Bmp::write8Bit(out, bitmap);
  // The first pixel stands behind 54 bytes of headers and 256 palette entries of 4 bytes. Its
  // components 52, 86 and 120 give the gray 80, not their mean 86.
  EXPECT_EQ(out.data()[1078], 80);
}

TEST(PictureFiles, AreRefusedWithAReason) {
  // This file has 9 entries and its rows begin at 122. The 28 bytes of 4 x 7 pixels end at 150, so
  // a strip offset of 0x7B = 123 runs one byte over the end, and 4 lies within the header.
  const std::string gray = written(noise(egr_BYTE_GRAY, 4, 7), esm_IO_TIFF);
  // Entries begin behind the 8 bytes of the header and the uint16 count, take 12 bytes each, and
  // hold their value in the last 4. The factors in the table are positions in the order in which
  // egr_Tiff::write puts the entries; position 9 is the number behind the last entry, the offset
  // of a next directory.
  constexpr size_t kFirstEntry = 10, kEntry = 12, kValue = 8;
  const struct {
    std::string file;
    esm_IOType ioType;
    const char* reason;
  } kFiles[] = {
      {patched(kBmp1Bit, 0, "00"), esm_IO_BMP, "wrong magic number, file is not bmp type"},
      {patched(kBmp1Bit, 14, "7C"), esm_IO_BMP, "wrong size of info header (124 != 40)"},
      {patched(kBmp1Bit, 26, "02"), esm_IO_BMP, "more than one color plane (2)"},
      {patched(kBmp1Bit, 28, "10"), esm_IO_BMP, "wrong color depth (16)"},
      {patched(kBmp1Bit, 30, "01"), esm_IO_BMP, "compressed bitmaps are not supported"},
      {patched(kBmp1Bit, 18, "0000007F"), esm_IO_BMP, "the rest of the data holds no picture of 2130706432 x 2 pixels"},
      {patched(kBmp1Bit, 22, "00000080"), esm_IO_BMP, "holds no picture of 10 x 2147483648 pixels"},
      {"P2\n1 1\n255\n0", esm_IO_PGM, "not implemented for io type esm_IO_PGM"},
      {"P5\n1 1\n255\n0", esm_IO_PPM, "not implemented for io type esm_IO_PPM"},
      {"P5\n1 1\n65535\n00", esm_IO_PGM, "greatest value 65535 is not between 1 and 255"},
      {"P5\n1 -1\n255\n0", esm_IO_PGM, "egr_Pgm::read( esm_InStream& inA, egr_Bitmap& bitmapA ) const ): Corrupt PGM"},
      {"P6\n" + std::string(1024, '0') + "1 1\n255\n000", esm_IO_PPM, "Corrupt PPM header"},
      {"P6\n99999999999 1\n255\n000", esm_IO_PPM, "holds no picture of 2147483647 x 1 pixels"},
      {patched(gray, 0, "00"), esm_IO_TIFF, "wrong magic number, file is not in TIFF format"},
      {patched(gray, kFirstEntry + 2 * kEntry + kValue, "10"), esm_IO_TIFF, "different color depth, 16 != 8"},
      {patched(gray, kFirstEntry + 3 * kEntry + kValue, "05"), esm_IO_TIFF, "using compression type 5"},
      {patched(gray, kFirstEntry + 4 * kEntry + kValue, "00"), esm_IO_TIFF, "interpretation type (0) not implemented"},
      {patched(gray, kFirstEntry + 5 * kEntry + kValue, "04"), esm_IO_TIFF, "offset points to unresolvable position"},
      {patched(gray, kFirstEntry + 5 * kEntry + kValue, "7B"), esm_IO_TIFF, "offset points to unresolvable position"},
      {patched(gray, kFirstEntry + 6 * kEntry + kValue, "03"), esm_IO_TIFF, "the strips hold only 3 rows"},
      {patched(kBigEndianTiff, kBigEndianTiff.find(bytes("011C000300000001")) + 9, "02"), esm_IO_TIFF,
       "planar configuration 2 is not implemented"},
      {patched(gray, kFirstEntry + 9 * kEntry, "08"), esm_IO_TIFF, "more than one image file directory (8)"},
  };
  for (const auto& [file, ioType, reason] : kFiles) {
    EXPECT_THAT(ert_messageOf([&, &file = file, &ioType = ioType] { read(file, ioType); }), HasSubstr(reason));
  }

  // A mask, as none of the formats here can write one; reading gets an empty stream instead.
  const egr_Bitmap mask(egr_BIT_MASK, 1, 1);
  const struct {
    esm_IOType ioType;
    const char* writing;
    const char* reading;
  } kTypes[] = {
      {esm_IO_BINARY_4, "unsupported io type", "not implemented for given io type"},
      {esm_IO_JPEG, "not implemented for given io type", "not implemented for given io type"},
      {esm_IO_LZW_TIFF, "Creation of LZW image types is diabled", "not implemented for given io type"},
      {esm_IO_GIF, "GIF format is not supported yet ", "not implemented for GIF format"},
      {esm_IO_PNG, "PNG format is not supported yet", "not implemented for PNG format"},
      {esm_IO_TIFF, "pixel type 'egr_BIT_MASK' not implemented", "file is not in TIFF format"},
      {esm_IO_BMP, "pixel type 'egr_BIT_MASK' is not yet implemented", "could not read binary value\n"},
      {esm_IO_PGM, "pgm format does not support writing bitmap of pixeltype 'egr_BIT_MASK'", "io type esm_IO_PGM"},
      {esm_IO_PPM, "ppm format does not support writing bitmap of pixeltype 'egr_BIT_MASK'", "io type esm_IO_PPM"},
  };
  for (const auto& [ioType, writing, reading] : kTypes) {
    EXPECT_THAT(ert_messageOf([&, &ioType = ioType] { written(mask, ioType); }), EndsWith(writing));
    EXPECT_THAT(ert_messageOf([&, &ioType = ioType] { read("", ioType); }), EndsWith(reading));
  }
}

// Whatever a byte says, a file is refused or gives a picture.
TEST(PictureFiles, SurviveAnyByte) {
  const std::string strips = patched(written(noise(egr_LONG_RGB, 5, 4), esm_IO_TIFF), 10 + 7 * 12 + 8, "01");
  const std::pair<std::string, esm_IOType> kFiles[] = {
      {kBmp1Bit, esm_IO_BMP},      {kBmp4Bits, esm_IO_BMP},
      {kPaletteTiff, esm_IO_TIFF}, {kBigEndianTiff, esm_IO_TIFF},
      {strips, esm_IO_TIFF},       {written(noise(egr_LONG_RGB, 5, 4), esm_IO_PPM), esm_IO_PPM}};
  int32 pictures = 0, refusals = 0;
  for (const auto& [file, ioType] : kFiles) {
    // The first 330 bytes reach beyond the directories of the two foreign TIFF files, which end at
    // 214 and 254, so their headers, entries and offsets are all changed.
    for (size_t i = 0; i < std::min<size_t>(file.size(), 330); ++i) {
      for (const char* byte : {"00", "01", "0A", "7F", "80", "FF"}) {
        try {
          read(patched(file, i, byte), ioType);
          ++pictures;
        } catch (const ert_Error&) {
          // Only ert_Error counts as a refusal; any other exception fails the test.
          ++refusals;
        }
      }
    }
  }
  // Both outcomes must be frequent, or the test would pass even if nearly everything were refused
  // or accepted.
  EXPECT_GT(pictures, 1000);
  EXPECT_GT(refusals, 1000);
}

}  // namespace
