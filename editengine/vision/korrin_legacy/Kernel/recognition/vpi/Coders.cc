#include "recognition/vpi/Coders.h"

#include <array>
#include <vector>

namespace {

constexpr char kHuffmanDecode[] = "void vpi_huffmanDecode( const ebs_ByteArr& inA, ebs_ByteArr& outA )";
constexpr char kRlDecode[] = "void vpi_rlDecode( const ebs_ByteArr& inA, ebs_ByteArr& outA )";
constexpr int64 kMaxSingleByte = 64 << 20;  // that many copies of one byte are taken from six

[[noreturn]] void fail(const char* signatureA, const char* reasonA) { throw ert_Error("%s:\n%s", signatureA, reasonA); }

uint32 sumOf(const ebs_ByteArr& bytesA) {
  uint32 sum = 0;
  for (const uint8 byte : bytesA) sum += byte;
  return sum;
}

std::array<int32, 256> countsOf(const ebs_ByteArr& bytesA) {
  std::array<int32, 256> counts{};
  for (const uint8 byte : bytesA) ++counts[byte];
  return counts;
}

// Appends bits, the lowest of each byte first.
class BitWriter {
 public:
  explicit BitWriter(ebs_ByteArr& outA) : outE(outA) {}

  void put(bool bitA) {
    if (countE++ % 8 == 0) outE.append(uint8(0));
    if (bitA) outE[outE.size() - 1] |= 1 << (countE - 1) % 8;
  }

 private:
  ebs_ByteArr& outE;
  int32 countE = 0;
};

struct Node {
  int64 weight;  // of the bytes below it; kTaken once it has a parent
  int32 parent;
  bool side;  // the bit that leads here from the parent
};

constexpr int64 kTaken = INT64_MAX;

// Joins the two lightest nodes under a new one until one is left, the root. Of equal ones the first is taken.
void buildTree(std::vector<Node>& nodesA) {
  for (size_t leaves = nodesA.size(); nodesA.size() < 2 * leaves - 1;) {
    int32 first = -1, second = -1;
    for (int32 i = 0; i < int32(nodesA.size()); ++i) {
      if (nodesA[i].weight == kTaken) continue;
      if (first < 0 || nodesA[i].weight < nodesA[first].weight) {
        second = first;
        first = i;
      } else if (second < 0 || nodesA[i].weight < nodesA[second].weight) {
        second = i;
      }
    }
    const int32 parent = nodesA.size();
    nodesA.push_back({nodesA[first].weight + nodesA[second].weight, -1, false});
    nodesA[first] = {kTaken, parent, false};
    nodesA[second] = {kTaken, parent, true};
  }
}

}  // namespace

void vpi_appendNumber(ebs_ByteArr& outA, uint32 valueA) {
  for (int32 shift = 0; shift < 32; shift += 8) outA.append(uint8(valueA >> shift));
}

uint32 vpi_numberAt(const uint8* bytesA) {
  uint32 value = 0;
  for (int32 i = 3; i >= 0; --i) value = value << 8 | bytesA[i];
  return value;
}

void vpi_huffmanEncode(const ebs_ByteArr& inA, ebs_ByteArr& outA) {
  outA.size(0);
  vpi_appendNumber(outA, inA.size());
  if (inA.size() == 0) return;

  const std::array<int32, 256> counts = countsOf(inA);
  std::array<int32, 256> leafOf{};
  std::vector<uint8> bytes;
  std::vector<Node> nodes;
  for (int32 byte = 0; byte < 256; ++byte) {
    if (counts[byte] == 0) continue;
    leafOf[byte] = bytes.size();
    bytes.push_back(byte);
    nodes.push_back({counts[byte], -1, false});
  }
  const int32 leaves = bytes.size(), root = 2 * leaves - 2;
  outA.append(uint8(leaves - 1));
  if (leaves == 1) return outA.append(bytes[0]);

  buildTree(nodes);
  const int32 tree = outA.size();
  outA.size(tree + root, true);
  std::vector<bool> isByte(root);
  for (int32 i = 0; i < root; ++i) {
    const int32 entry = 2 * (root - nodes[i].parent) + nodes[i].side;
    outA[tree + entry] = i < leaves ? bytes[i] : uint8(root - i);
    isByte[entry] = i < leaves;
  }
  BitWriter flags(outA);
  for (const bool flag : isByte) flags.put(flag);

  BitWriter code(outA);
  std::array<bool, 256> path;
  for (const uint8 byte : inA) {
    int32 length = 0;
    for (int32 i = leafOf[byte]; i != root; i = nodes[i].parent) path[length++] = nodes[i].side;
    while (length > 0) code.put(path[--length]);
  }
  vpi_appendNumber(outA, sumOf(inA));
}

void vpi_huffmanDecode(const ebs_ByteArr& inA, ebs_ByteArr& outA) {
  const int32 size = inA.size();
  if (size < 6) fail(kHuffmanDecode, "invalid header");
  const int64 count = vpi_numberAt(inA.data());
  const bool isSingle = inA[4] == 0;
  // A byte takes a bit at least.
  if (count > (isSingle ? kMaxSingleByte : 8 * int64(size))) fail(kHuffmanDecode, "invalid header");
  outA.size(int32(count));
  if (count == 0) return;
  if (isSingle) return outA.fill(inA[5]);

  const int32 entries = 2 * inA[4], tree = 5, flags = tree + entries;
  if (size < flags) fail(kHuffmanDecode, "invalid header");
  const int64 code = int64(flags + (entries + 7) / 8) * 8, end = int64(size) * 8;
  if (code > end) fail(kHuffmanDecode, "parse error");
  const auto bitAt = [&inA](int64 positionA) { return inA[int32(positionA / 8)] >> positionA % 8 & 1; };
  int64 position = code;
  for (uint8& byte : outA) {
    for (int32 entry = 0;; entry = 2 * inA[tree + entry]) {
      if (position >= end) fail(kHuffmanDecode, "parse error");
      entry += bitAt(position++);
      if (entry >= entries) fail(kHuffmanDecode, "parse error");
      if (bitAt(flags * 8 + entry)) {
        byte = inA[tree + entry];
        break;
      }
    }
  }
  const int32 sum = int32((position + 7) / 8);
  if (size - sum < 4 || vpi_numberAt(inA.data() + sum) != sumOf(outA)) fail(kHuffmanDecode, "checksum error");
}

void vpi_rlEncode(const ebs_ByteArr& inA, ebs_ByteArr& outA) {
  const std::array<int32, 256> counts = countsOf(inA);
  const uint8 escape = std::min_element(counts.begin(), counts.end()) - counts.begin();
  outA.size(0);
  vpi_appendNumber(outA, inA.size());
  outA.append(escape);
  for (int32 i = 0, run; i < inA.size(); i += run) {
    const uint8 byte = inA[i];
    for (run = 1; run < 256 && i + run < inA.size() && inA[i + run] == byte;) ++run;
    if (run >= 3 || byte == escape) {
      outA.append(escape);
      outA.append(uint8(run - 1));
      outA.append(byte);
    } else {
      for (int32 copy = 0; copy < run; ++copy) outA.append(byte);
    }
  }
  vpi_appendNumber(outA, sumOf(inA));
}

void vpi_rlDecode(const ebs_ByteArr& inA, ebs_ByteArr& outA) {
  constexpr char kCorrupt[] = "decoding error (input maybe corrupt)";
  const int32 size = inA.size();
  if (size < 9) fail(kRlDecode, kCorrupt);
  const int64 count = vpi_numberAt(inA.data());
  // Three bytes make 256 at most.
  if (count > 86 * int64(size)) fail(kRlDecode, kCorrupt);
  outA.size(int32(count));
  int32 position = 5, done = 0;
  while (done < count) {
    if (position >= size) fail(kRlDecode, kCorrupt);
    const uint8 byte = inA[position++];
    if (byte != inA[4]) {
      outA[done++] = byte;
      continue;
    }
    if (size - position < 2 || done + inA[position] >= count) fail(kRlDecode, kCorrupt);
    const int32 run = inA[position] + 1;
    std::fill_n(outA.begin() + done, run, inA[position + 1]);
    position += 2;
    done += run;
  }
  if (size - position < 4) fail(kRlDecode, kCorrupt);
  if (vpi_numberAt(inA.data() + position) != sumOf(outA)) fail(kRlDecode, "checksum error");
}

void vpi_writeBiased32(int32 valueA, uint8* bytesA, int32 strideA) {
  const uint32 biased = uint32(valueA) + 0x80808080;
  for (int32 i = 0; i < 4; ++i) bytesA[i * int64(strideA)] = uint8(biased >> 8 * i);
}

int32 vpi_readBiased32(const uint8* bytesA, int32 strideA) {
  uint32 biased = 0;
  for (int32 i = 0; i < 4; ++i) biased |= uint32(bytesA[i * int64(strideA)]) << 8 * i;
  return int32(biased - 0x80808080);
}
