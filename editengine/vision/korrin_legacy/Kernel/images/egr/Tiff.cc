/*
 * Reads and writes TIFF pictures. Reader first collects the directory in a map, then checks depth
 * and photometric type, sizes the bitmap and reads the strips, and last replaces palette indices
 * by colours. Offsets count from where the file begins in the stream, not from the start of the
 * stream, so files can follow each other. egr_Tiff::write computes all offsets beforehand and
 * writes in one pass: header, directory, rows, and for coloured pictures the three depths.
 */
#include <algorithm>
#include <map>
#include <vector>

#include "images/egr/PictureFiles.h"

// TIFF files of one uncompressed picture with 8 bits for each sample:
//   0  "II" or "MM" (all numbers are little-endian or big-endian), uint16 42, uint32 offset of the directory
//   directory: uint16 number of entries, the entries in the order of their tags, uint32 0
//   entry: uint16 tag, uint16 type of its values, uint32 number of values, and in 4 bytes the values or, when they need
//   more, the uint32 offset where they stand
// The rows lie from top to bottom in strips of equally many: a byte for each pixel, gray or an index into the palette,
// or red, green and blue for each pixel.

namespace {

// The entries that are written or looked up here. Reading keeps other tags in the map without
// using them, and takes the number of samples from the count of kBitsPerSample rather than from
// kSamplesPerPixel.
enum Tag : uint16 {
  kWidth = 256,
  kHeight = 257,
  kBitsPerSample = 258,
  kCompression = 259,
  kPhotometric = 262,
  kStripOffsets = 273,
  kSamplesPerPixel = 277,
  kRowsPerStrip = 278,
  kStripByteCounts = 279,
  kPlanes = 284,     // 2 when red, green and blue lie in strips of their own
  kPalette = 320,    // 256 uint16 of red, then of green, then of blue
  kFileSize = 37502  // the kernel's own: what follows in the stream belongs to others
};
enum Type : uint16 { kShort = 3, kLong = 4 };
enum Photometric : uint32 { kGray = 1, kRGB = 2, kIndices = 3 };

constexpr uint32 kHeaderSize = 8;

// The count, 12 bytes for each entry, and the offset of the next directory. For 9 entries this is
// 2 + 108 + 4 = 114, so rows behind the header and directory begin at 122.
constexpr uint32 directorySize(uint32 entriesA) { return 2 + 12 * entriesA + 4; }

// Serves for one file: the constructor notes where it begins, so the stream must stand at the "II"
// or "MM" by then, and the directory is collected only once.
class Reader {
 public:
  explicit Reader(esm_InStream& inA) : inE(inA), startE(inA.tellg()) {}

  void read(egr_Bitmap& bitmapA);

 private:
  struct Entry {
    uint16 type;
    uint32 count;
    uint32 value;  // or the offset of the values
  };

  template <class Number>
  Number number();
  void readDirectory();
  const Entry& entry(Tag tagA) const;
  uint32 value(Tag tagA, uint32 defaultA) const;
  void seek(uint32 offsetA, int64 sizeA);
  void checkDepth();
  void readStrips(int64 bytesPerRowA, egr_Bitmap& bitmapA);
  void applyPalette(egr_Bitmap& bitmapA);

  esm_InStream& inE;
  // Must be added to each offset from the file before the stream is moved.
  int64 startE;
  bool isBigEndianE = false;
  std::map<uint16, Entry> entriesE;
  // Where in the file the directory begins and ends, and the file ends.
  uint32 directoryE = 0;
  uint32 directoryEndE = 0;
  // Counts from startE, like the offsets. Data that an entry points to must end here at the
  // latest.
  int64 endE = 0;
};

// Reads an unsigned number in the byte order of the file, independent of that of the machine. The
// big-endian bytes 01 02 are reversed to 02 01 and then joined from the lowest byte up, which
// gives 0x0102 = 258.
template <class Number>
Number Reader::number() {
  uint8 bytes[sizeof(Number)];
  inE.read(bytes, 1, sizeof bytes);
  if (isBigEndianE) std::reverse(std::begin(bytes), std::end(bytes));
  Number number = 0;
  for (size_t i = 0; i < sizeof bytes; ++i) number |= Number(bytes[i]) << 8 * i;
  return number;
}

void Reader::readDirectory() {
  const uint8 order = inE.get();
  // Must be set before the first call of number, which already reads the 42 in this order.
  isBigEndianE = order == 'M';
  inE.get();
  if ((order != 'I' && order != 'M') || number<uint16>() != 42) {
    throw ert_Error("egr_Tiff::readHeader: wrong magic number, file is not in TIFF format");
  }
  directoryE = number<uint32>();
  inE.seekg(startE + directoryE, esm_SEEK_START);
  const uint16 count = number<uint16>();
  for (int32 i = 0; i < count; ++i) {
    const uint16 tag = number<uint16>();
    // Braces evaluate their parts from left to right, so the type is read before the count, as
    // they stand in the file. A call with parentheses would not promise that.
    Entry entry{number<uint16>(), number<uint32>(), 0};
    // A single short fills the first two of the four bytes. Big-endian 00 08 00 00 means 8 but
    // would be 0x00080000 as a uint32, so the value is read as a short and the other two bytes are
    // skipped.
    if (entry.type == kShort && entry.count == 1) {
      entry.value = number<uint16>();
      number<uint16>();
    } else {
      entry.value = number<uint32>();
    }
    // If a tag occurs twice, the first entry stays.
    entriesE.emplace(tag, entry);
  }
  if (const uint32 next = number<uint32>()) {
    throw ert_Error(
        "void egr_Tiff::read( esm_InStream& inA, egr_Bitmap& bitmapA ): stream contains more than one image file "
        "directory (%u) and is most probably messed up",
        next);
  }
  directoryEndE = directoryE + directorySize(count);
  // Back to the beginning, so that the remaining bytes are counted from startE like endE.
  inE.seekg(startE, esm_SEEK_START);
  const int64 length = inE.remaining();
  // Files written here tell their size, so a next file in the stream stays untouched. Others are
  // taken to fill the rest of the stream.
  endE = entriesE.contains(kFileSize) ? entry(kFileSize).value : length;
  if (endE > length) {
    inE.error("egr_Tiff: only %lli of %lli bytes are there", static_cast<long long>(length),
              static_cast<long long>(endE));
  }
}

// For entries that a file must have; a missing one throws. Optional ones go through value, which
// has a default.
const Reader::Entry& Reader::entry(Tag tagA) const {
  const auto found = entriesE.find(tagA);
  if (found == entriesE.end()) throw ert_Error("egr_Tiff::parseEntry: there is no entry with tag %d", tagA);
  return found->second;
}

uint32 Reader::value(Tag tagA, uint32 defaultA) const { return entriesE.contains(tagA) ? entry(tagA).value : defaultA; }

// Goes to data that an entry points to. It lies before or behind the directory.
void Reader::seek(uint32 offsetA, int64 sizeA) {
  constexpr char kRefusal[] = "void egr_Tiff::memSeek( int32 offsetA ): offset points to unresolvable position:";
  // The sum is formed in 64 bits, so a large offset cannot wrap around to a small end.
  const int64 end = offsetA + sizeA;
  // Data that begins before the end of the directory must lie completely between the header and
  // the directory. With the directory at 68, 60 bytes at offset 8 just fit, as they end at 68; one
  // more byte would be refused.
  if (offsetA < directoryEndE && (offsetA < kHeaderSize || end > directoryE)) {
    throw ert_Error(
        "%s\n    offset                 = %u\n    start of pre IFD data  = %u\n    size of pre IFD data   = %u\n    "
        "start "
        "of post IFD data = %u",
        kRefusal, offsetA, kHeaderSize, directoryE - kHeaderSize, directoryEndE);
  }
  if (end > endE) {
    throw ert_Error(
        "%s\n    offset                 = %u\n    start of post IFD data = %u\n    size of post IFD data  = %lli\n",
        kRefusal, offsetA, directoryEndE, static_cast<long long>(endE - directoryEndE));
  }
  inE.seekg(startE + offsetA, esm_SEEK_START);
}

void Reader::checkDepth() {
  constexpr uint32 kDepth = 8;
  const uint32 compression = value(kCompression, 1);
  if (compression != 1) {
    throw ert_Error("egr_Tiff::parseEntry: image is compressed using compression type %u", compression);
  }
  const uint32 samples = entriesE.contains(kBitsPerSample) ? entry(kBitsPerSample).count : 1;
  // A missing entry means a depth of 1 and is therefore refused below. With three samples this is
  // not a depth but the offset of three shorts, as 6 bytes do not fit into an entry.
  const uint32 depth = value(kBitsPerSample, 1);
  if (samples == 1 && depth != kDepth) {
    throw ert_Error("egr_Tiff::parseEntry: image has different color depth, %u != %u", depth, kDepth);
  }
  if (samples != 1 && samples != 3) {
    throw ert_Error("egr_Tiff::parseEntry: unhandled number of bits per sample entries (%u)", samples);
  }
  if (samples == 3) {
    const uint32 planes = value(kPlanes, 1);
    if (planes != 1) throw ert_Error("egr_Tiff::parseEntry: planar configuration %u is not implemented", planes);
    seek(depth, 3 * sizeof(uint16));
    for (int32 i = 0; i < 3; ++i) {
      const uint16 sampleDepth = number<uint16>();
      if (sampleDepth == kDepth) continue;
      throw ert_Error(
          "egr_Tiff::parseEntry: different color depth in components of 24-bit bitmap, component: %d has color depth: "
          "%u instead of %u",
          i, sampleDepth, kDepth);
    }
  }
}

void Reader::readStrips(int64 bytesPerRowA, egr_Bitmap& bitmapA) {
  const Entry& strips = entry(kStripOffsets);
  if (strips.type != kLong) {
    throw ert_Error("parseEntry: only LONG is supported for strip offset array, type was %d", strips.type);
  }
  // For a single strip the entry holds its offset directly; for more it holds the offset of a
  // table.
  std::vector<uint32> offsets{strips.value};
  if (strips.count > 1) {
    // Comes before the resize, so that a huge count is refused by the size of the file before
    // memory is allocated for it.
    seek(strips.value, int64(sizeof(uint32)) * strips.count);
    offsets.resize(strips.count);
    for (uint32& offset : offsets) offset = number<uint32>();
  }
  // Without this entry one strip holds all rows.
  const uint32 rowsPerStrip = value(kRowsPerStrip, UINT32_MAX);
  int32 y = 0;
  for (size_t i = 0; y < bitmapA.height(); ++i) {
    // Also ends the loop when rowsPerStrip is 0: y then stands still, but the offsets run out.
    if (i == offsets.size()) throw ert_Error("egr_Tiff::parseEntry: the strips hold only %d rows", y);
    // The last strip may be shorter. The sum needs 64 bits, since rowsPerStrip can be UINT32_MAX.
    const int32 end = static_cast<int32>(std::min<int64>(bitmapA.height(), int64(y) + rowsPerStrip));
    // Checks the whole strip against the end of the file before any of its rows is read.
    seek(offsets[i], (end - y) * bytesPerRowA);
    egr_readRows(inE, bitmapA, y, end);
    y = end;
  }
}

void Reader::applyPalette(egr_Bitmap& bitmapA) {
  const Entry& palette = entry(kPalette);
  if (palette.count != 768) {
    throw ert_Error("egr_Tiff::parseEntry: wrong number of palette entries (%u)", palette.count);
  }
  seek(palette.value, 768 * sizeof(uint16));
  uint32 colors[256] = {};
  // The palette holds all reds, then all greens, then all blues, so each pass adds one component
  // to all 256 colours. Only the high byte of the 16 bits counts: a red of 0x3333 becomes 0x33 in
  // bits 16 to 23.
  for (const int32 shift : {16, 8, 0}) {
    for (uint32& color : colors) color |= number<uint16>() >> 8 << shift;
  }
  // The indices are kept apart, because create gives bitmapA another pixel type before they are
  // looked up.
  const egr_Bitmap indices = bitmapA;
  bitmapA.create(egr_LONG_RGB, indices.width(), indices.height());
  for (int32 y = 0; y < indices.height(); ++y) {
    for (int32 x = 0; x < indices.width(); ++x) bitmapA.setPixel(x, y, colors[indices.pixel(x, y)]);
  }
}

void Reader::read(egr_Bitmap& bitmapA) {
  readDirectory();
  checkDepth();
  const uint32 photometric = entry(kPhotometric).value;
  // Type 0, gray with 0 as white, is refused as well, since pixels are not inverted here.
  if (photometric < kGray || photometric > kIndices) {
    throw ert_Error("egr_Tiff::parseEntry: TIFF photometric interpretation type (%u) not implemented", photometric);
  }
  if (photometric != kIndices && entriesE.contains(kPalette)) {
    throw ert_Error("egr_Tiff::parseEntry: colormap without correct photometric interpretation");
  }
  // 64 bits, because three times a uint32 width may not fit into 32.
  const int64 width = entry(kWidth).value;
  const int64 bytesPerRow = photometric == kRGB ? 3 * width : width;
  // Rows may stand before or behind the directory, so egr_createFor counts the bytes from the
  // beginning of the file. That is a rough limit before allocation; readStrips checks each strip
  // exactly.
  inE.seekg(startE, esm_SEEK_START);
  egr_createFor(inE, bytesPerRow, bitmapA, photometric == kRGB ? egr_LONG_RGB : egr_BYTE_GRAY, width,
                entry(kHeight).value);
  readStrips(bytesPerRow, bitmapA);
  if (photometric == kIndices) applyPalette(bitmapA);
  // Leaves the stream behind the file, wherever the last data was read, so that the next picture
  // can follow.
  inE.seekg(startE + endE, esm_SEEK_START);
}

}  // namespace

esm_OutStream& egr_Tiff::write(esm_OutStream& outA, const egr_Bitmap& bitmapA) {
  const bool isGray = bitmapA.pixelType() == egr_BYTE_GRAY;
  if (!isGray && bitmapA.pixelType() != egr_LONG_RGB) {
    throw ert_NotImplementedError("egr_Tiff::write: pixel type '%s' not implemented",
                                  egr_string(bitmapA.pixelType()).c_str());
  }
  // Must match the number of calls of entry below, as the offsets depend on it. The calls must
  // keep the tags in ascending order.
  const uint16 entries = isGray ? 9 : 10;
  const uint32 width = bitmapA.width(), height = bitmapA.height();
  // The offset of the first row. A coloured picture of 3 x 2 pixels has its rows at 8 + 126 = 134,
  // its depths at 134 + 18 = 152 and its end at 158.
  const uint32 rows = kHeaderSize + directorySize(entries);
  const uint32 rowsSize = (isGray ? 1 : 3) * width * height;
  // The value is written as a uint32 even for kShort: in little-endian order the low two bytes
  // come first, where a reader expects a single short.
  const auto entry = [&outA](Tag tag, Type type, uint32 value, uint32 count = 1) {
    outA << uint16(tag) << uint16(type) << count << value;
  };
  outA.write("II");
  outA << uint16(42) << kHeaderSize << entries;
  entry(kWidth, kLong, width);
  entry(kHeight, kLong, height);
  // Three shorts need 6 bytes, more than an entry holds, so the coloured case points behind the
  // rows, where they are written last.
  isGray ? entry(kBitsPerSample, kShort, 8) : entry(kBitsPerSample, kShort, rows + rowsSize, 3);
  entry(kCompression, kShort, 1);
  entry(kPhotometric, kShort, isGray ? kGray : kRGB);
  entry(kStripOffsets, kLong, rows);
  if (!isGray) entry(kSamplesPerPixel, kShort, 3);
  entry(kRowsPerStrip, kLong, height);
  entry(kStripByteCounts, kLong, rowsSize);
  // Lets Reader find the end of this file when more follows in the stream; the 6 bytes are the
  // three depths.
  entry(kFileSize, kLong, rows + rowsSize + (isGray ? 0 : 6));
  outA << uint32(0);
  egr_writeRows(outA, bitmapA);
  for (int32 i = 0; !isGray && i < 3; ++i) outA << uint16(8);
  return outA;
}

esm_InStream& egr_Tiff::read(esm_InStream& inA, egr_Bitmap& bitmapA) {
  Reader(inA).read(bitmapA);
  return inA;
}
