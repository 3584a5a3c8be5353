#include <functional>
#include <random>

#include "foundation/ebs/ObjectTest.h"
#include "network_detectors/vbf/Feature.h"
#include "network_detectors/vbf/Library.h"

// Each feature against its definition, pixel by pixel, on random patches with random data.

namespace {

using Words = std::vector<uint32>;
using testing::HasSubstr;

std::mt19937 random32;

Words randomWords(int32 sizeA) {
  Words words(sizeA);
  for (uint32& word : words) word = random32();
  return words;
}

bool bit(uint32 wordA, int32 indexA) { return indexA < 32 && wordA >> indexA & 1; }

// A patch or a table of words for its columns: the bit at a column and a row.
struct Bits {
  bool operator()(int32 xA, int32 yA) const { return bit(words[xA], yA); }
  Words words;
};

template <class Number = int32>
std::string arr(const char* classA, const Words& wordsA) {
  std::string text = std::string(classA) + " size = " + std::to_string(wordsA.size()) + " ( ";
  for (size_t i = 0; i < wordsA.size(); ++i) text += (i > 0 ? ", " : "") + std::to_string(Number(wordsA[i]));
  return text + " )\n";
}
std::string ints(const Words& wordsA) { return arr("ebs_IntArr", wordsA); }
std::string shorts(const Words& wordsA) { return arr<int16>("ebs_ShortArr", wordsA); }
std::string sizeText(int32 widthA, int32 heightA) {
  return "patch width = " + std::to_string(widthA) + " patch height = " + std::to_string(heightA) + " ";
}

// What the feature of this text answers for a patch.
float activity(const std::string& textA, const Bits& patchA) {
  const ebs_ObjectPtr object = ebs_objectFrom(textA);
  return dynamic_cast<const vbf_Feature&>(*object).activity(patchA.words.data());
}

// The weight of a bit: one digit in each plane, the heaviest first.
int32 weight(const uint32* planesA, int32 countA, int32 rowA) {
  int32 weight = 0;
  for (int32 i = 0; i < countA; ++i) weight += bit(planesA[i], rowA) << (countA - 1 - i);
  return weight;
}

// A dense block: the pixels that differ from its pattern, and its offset. Where no whole block fits, none differ.
int32 differing(const Bits& patchA, int32 heightA, int32 xA, int32 rowA, int32 blockWidthA, int32 blockHeightA,
                const uint32* patternsA) {
  int32 count = 0;
  for (int32 i = 0; i < blockWidthA * blockHeightA && rowA + blockHeightA <= heightA; ++i) {
    count += patchA(xA + i / blockHeightA, rowA + i % blockHeightA) != bit(patternsA[i], rowA);
  }
  return count;
}
int32 offset(const uint32* offsetsA, int32 rowA) { return offsetsA[rowA % 4] >> rowA / 4 * 4 & 15; }

class vbf_Features : public testing::Test {
 protected:
  void SetUp() override {
    vbf_initLib();
    random32.seed(1);
  }
};

TEST_F(vbf_Features, OfDenseBlocksFollowTheirDefinition) {
  const struct {
    const char* name;
    int32 blockWidth, blockHeight, planes, layers;
  } cases[] = {{"vbf_L01Dns2x4Ftr", 2, 4, 1, 0}, {"vbf_L04Dns2x4Ftr", 2, 4, 4, 0}, {"vbf_L04Dns3x3Ftr", 3, 3, 4, 0},
               {"vbf_L06Dns3x3Ftr", 3, 3, 6, 0}, {"vbf_L06Dns4x4Ftr", 4, 4, 6, 0}, {"vbf_L06DnsNx4x4Ftr", 4, 4, 6, 3}};
  for (const auto& [name, blockWidth, blockHeight, planes, layers] : cases) {
    for (const int32 height : {blockHeight, 19, 32}) {
      SCOPED_TRACE(name);
      const int32 width = 21, cells = blockWidth * blockHeight, limit = cells > 8 ? 16 : 8;
      const int32 columns = width - blockWidth + 1, unitSize = cells + 4 + planes;
      const Bits patch{randomWords(width)};
      const Words data = randomWords(std::max(layers, 1) * columns * unitSize);
      int32 sum = 0;
      for (int32 i = 0; i < std::max(layers, 1) * columns; ++i) {
        const uint32* const unit = &data[i * unitSize];
        const uint32* const offsets = unit + cells + (planes == 1);
        const uint32* const weights = unit + cells + (planes == 1 ? 0 : 4);
        for (int32 row = 0; row < (cells > 8 ? 32 : 29); ++row) {
          const int32 count = differing(patch, height, i % columns, row, blockWidth, blockHeight, unit);
          if (count + offset(offsets, row) < limit) sum += weight(weights, planes, row);
        }
      }
      const std::string layersText = layers > 0 ? "layers = " + std::to_string(layers) + " " : "";
      EXPECT_EQ(activity(name + (" 1.00 " + sizeText(width, height)) + layersText + "data arr = " + ints(data) +
                             "activity factor = 0.25",
                         patch),
                sum * 0.25f);
    }
  }
}

TEST_F(vbf_Features, OfBlocksWithTablesOrLongWeightsFollowTheirDefinition) {
  const int32 width = 21, height = 23;
  const Bits patch{randomWords(width)};
  const std::string size = sizeText(width, height);

  for (const int32 side : {3, 4}) {
    const int32 cells = side * side, columns = width - side + 1, rows = 33 - side;
    const Words patterns = randomWords(columns * cells), offsets = randomWords(columns * 4),
                weights = randomWords(columns * rows);
    int32 sum = -1000;
    for (int32 x = 0; x < columns; ++x) {
      for (int32 row = 0; row < rows; ++row) {
        const int32 count = differing(patch, height, x, row, side, side, &patterns[x * cells]);
        if (count + offset(&offsets[x * 4], row) >= 16) sum += int16(weights[x * rows + row]);
      }
    }
    EXPECT_EQ(activity((side == 3 ? "vbf_W16Dns3x3Ftr 1.00 " : "vbf_W16Dns4x4Ftr 1.00 ") + size +
                           "ptn arr = " + ints(patterns) + "thr arr = " + ints(offsets) +
                           "ffc arr = " + shorts(weights) + "activity factor = 0.5 sum offs = 1000",
                       patch),
              sum * 0.5f);
  }

  const int32 columns = width - 1, nibbles = height / 4;
  const Words data = randomWords(columns * 12), table = randomWords(columns * nibbles * 16);
  const auto inverse = [&](int32 xA, int32 rowA, const uint32* patternsA) {
    return rowA + 2 <= height && differing(patch, height, xA, rowA, 2, 2, patternsA) == 4;
  };
  int32 sum2x2 = 0, sum2x4 = 0, weights2x2 = 0, matches2x2 = 0;
  for (int32 x = 0; x < columns; ++x) {
    for (int32 nibble = 0; nibble < nibbles; ++nibble) {
      int32 entry2x2 = 0, entry2x4 = 0;
      for (int32 i = 0; i < 4; ++i) {
        const int32 row = 4 * nibble + i;
        const uint32* const unit = &data[x * 12];
        entry2x2 |= inverse(x, row, &data[x * 4]) << i;
        entry2x4 |= (differing(patch, height, x, row, 2, 4, unit) + offset(unit + 8, row) < 8) << i;
      }
      const size_t at = (x * nibbles + nibble) * 16;
      sum2x2 += int16(table[at + entry2x2]);
      sum2x4 += int16(table[at + entry2x4]);
    }
    for (int32 row = 0; row < 32; ++row) {
      if (!inverse(x, row, &data[x * 8])) continue;
      ++matches2x2;
      weights2x2 += weight(&data[x * 8 + 4], 4, row);
    }
  }
  const std::string tables = "table = " + shorts(table) + "activity factor = 0.5";
  EXPECT_EQ(activity("vbf_I04Dns2x2Ftr 1.00 " + size + "ptn arr = " + ints(data) + tables, patch), sum2x2 * 0.5f);
  EXPECT_EQ(activity("vbf_I04Dns2x4Ftr 1.00 " + size + "data arr = " + ints(data) + tables, patch), sum2x4 * 0.5f);
  EXPECT_EQ(activity("vbf_L04Dns2x2Ftr 1.00 " + size + "data arr = " + ints(data) + "w shift = 2 activity factor = 0.5",
                     patch),
            2 * matches2x2 + weights2x2 * 0.5f);
}

TEST_F(vbf_Features, OfTilesFollowTheirDefinition) {
  const int32 width = 30, groups = 3;
  const Bits patch{randomWords(width)};
  const auto matches = [&](int32 groupA, int32 pairA, int32 bandA, const uint32* wordsA) {
    int32 count = wordsA[3 * pairA + 2] >> 4 * bandA & 15;
    for (int32 i = 0; i < 8; ++i) {
      const int32 row = 4 * bandA + i % 4;
      count += patch(8 * groupA + 2 * pairA + i / 4, row) != bit(wordsA[3 * pairA + i / 4], row);
    }
    return count < 8;
  };
  const Words data = randomWords(groups * 16), table = randomWords(groups * 8 * 16);
  int32 enabled = 0, weighed = 0, tabled = 0;
  for (int32 group = 0; group < groups; ++group) {
    for (int32 band = 0; band < 8; ++band) {
      int32 entry = 0;
      for (int32 pair = 0; pair < 4; ++pair) {
        const int32 at = 4 * band + pair;
        enabled += matches(group, pair, band, &data[group * 13 + 1]) && bit(data[group * 13], at);
        if (matches(group, pair, band, &data[group * 16])) weighed += weight(&data[group * 16 + 12], 4, at);
        entry |= matches(group, pair, band, &data[group * 12]) << pair;
      }
      tabled += int16(table[(group * 8 + band) * 16 + entry]);
    }
  }
  const std::string begin = " 1.00 " + sizeText(width, 20), words = "data arr = " + ints(data);
  EXPECT_EQ(activity("vbf_L01Tld2x4Ftr" + begin + words + "activity factor = 1", patch), enabled);
  EXPECT_EQ(activity("vbf_L04Tld2x4Ftr" + begin + words + "activity factor = 1", patch), weighed);
  const std::string tableText = "table = " + shorts(table) + "activity factor = 1";
  EXPECT_EQ(activity("vbf_I04Tld2x4Ftr 1.01 " + sizeText(width, 20) + words + tableText, patch), tabled);
  // Older streams hold patterns and offsets apart.
  Words patterns, offsets;
  for (int32 i = 0; i < groups * 12; ++i) (i % 3 == 2 ? offsets : patterns).push_back(data[i]);
  EXPECT_EQ(
      activity("vbf_I04Tld2x4Ftr" + begin + "ptn arr = " + ints(patterns) + "thr arr = " + ints(offsets) + tableText,
               patch),
      tabled);
}

TEST_F(vbf_Features, OfPixelsFollowTheirDefinition) {
  const int32 width = 34, xOff = 5, yOff = 3;
  const Words data = randomWords(80);
  const Bits patch{randomWords(width)}, words{data};
  const auto block = [&](int32 sideA, int32 groupA, int32 bandA) {
    int32 count = 0;
    for (int32 i = 0; i < sideA * sideA; ++i) {
      count += patch((xOff + sideA * groupA + i / sideA) % width, yOff + sideA * bandA + i % sideA);
    }
    return count;
  };
  // Blocks of 2 x 2 pixels, from the upper left to the lower right.
  const auto reduced = [&](const std::function<bool(bool, bool, bool, bool)>& reduceA) {
    int32 sum = 0;
    for (int32 x = 0; x < 32; x += 2) {
      for (int32 y = 0; y < 32; y += 2) {
        const int32 unit = x / 4 * 2, at = y + x / 2 % 2;
        const bool bit = reduceA(patch(x, y), patch(x + 1, y), patch(x, y + 1), patch(x + 1, y + 1));
        sum += bit != words(unit, at) && words(unit + 1, at);
      }
    }
    return sum;
  };
  int32 plain = 0, masked = 0, masked4x4 = 0, weighed4x4 = 0, weighed6x6 = 0;
  for (int32 x = 0; x < 32; ++x) {
    for (int32 y = 0; y < 32; ++y) {
      plain += patch(x, y) != words(x, y);
      masked += patch(x, y) != words(2 * x, y) && words(2 * x + 1, y);
    }
  }
  for (int32 group = 0; group < 8; ++group) {
    for (int32 band = 0; band < 8; ++band) {
      const int32 unit = group / 4, at = 4 * band + 3 - group % 4;
      const bool isSet = block(4, group, band) >= 8;
      masked4x4 += isSet != words(2 * unit, at) && words(2 * unit + 1, at);
      if (isSet != words(5 * unit, at)) weighed4x4 += weight(&data[5 * unit + 1], 4, at);
    }
  }
  for (int32 at = 0; at < 32; ++at) {
    const int32 band = at / 6, group = 5 - at % 6;
    const bool isSet = band < 5 && group < 5 && block(6, group, band) >= (band % 2 ? 18 : 19);
    if (isSet != words(0, at)) weighed6x6 += weight(&data[1], 4, at);
  }
  const struct {
    const char* name;
    int32 sum;
    bool isCompact = false;
  } cases[] = {
      {"vbf_L00Tld1x1Ftr", plain},
      {"vbf_L01Tld1x1Ftr", masked},
      {"vbf_L01Sum2x2Ftr", reduced([](int32 p, int32 q, int32 u, int32 v) { return p + q + u + v >= 2; })},
      {"vbf_L01Raa2x2Ftr", reduced([](int32 p, int32 q, int32 u, int32 v) { return p + q + u + v == 4; })},
      {"vbf_L01Rao2x2Ftr", reduced([](int32 p, int32 q, int32 u, int32 v) { return p + q == 2 || u + v == 2; })},
      {"vbf_L01Roo2x2Ftr", reduced([](int32 p, int32 q, int32 u, int32 v) { return p + q + u + v > 0; })},
      {"vbf_L01Cpt4x4Ftr", masked4x4, true},
      {"vbf_L04Cpt4x4Ftr", weighed4x4, true},
      {"vbf_L04Cpt6x6Ftr", weighed6x6, true},
  };
  for (const auto& [name, sum, isCompact] : cases) {
    const std::string offsets = isCompact ? "x off = 5 y off = 3 " : "";
    EXPECT_EQ(activity(name + (" 1.00 " + sizeText(width, 24)) + offsets + "data arr = " + ints(data) +
                           "activity factor = -2",
                       patch),
              -2 * sum)
        << name;
  }
}

TEST_F(vbf_Features, ThatVoteFollowTheirDefinition) {
  const int32 width = 24, votes = 40;
  const Bits patch{randomWords(width)};
  Words loose(3 * votes), cover = randomWords(votes * width), full = randomWords(votes * 2 * width);
  Words thresholds(votes), thresholdsAndWeights(2 * votes);
  std::string weights;
  int32 sum1x8 = 0, sum2x4 = 0, sumCover = 0;
  float sumFull = 0;
  for (int32 i = 0; i < votes; ++i) {
    const int32 x = random32() % (width - 1), row = random32() % 40, pattern = random32() & 0xFF, threshold = i % 6;
    const int32 factor = random32() % 2000 - 1000;
    loose[3 * i] = x | row << 8;
    loose[3 * i + 1] = pattern | threshold << 8;
    loose[3 * i + 2] = factor;
    thresholds[i] = 180 + 2 * i / 3;
    thresholdsAndWeights[2 * i] = 360 + i;
    thresholdsAndWeights[2 * i + 1] = factor;
    weights += (i > 0 ? ", " : "") + std::to_string(factor);
    int32 count1x8 = 0, count2x4 = 0, countCover = 0, countFull = 0;
    for (int32 k = 0; k < 8; ++k) {
      count1x8 += (row < 32 && patch(x, row + k)) != bit(pattern, k);
      count2x4 += (row < 32 && patch(x + k / 4, row + k % 4)) != bit(pattern, k);
    }
    for (int32 k = 0; k < width * 32; ++k) {
      const int32 column = k / 32, y = k % 32;
      countCover += patch(column, y) != bit(cover[i * width + column], y);
      const size_t mask = 2 * (i * width + column);
      countFull += patch(column, y) != bit(full[mask + 1], y) && bit(full[mask], y);
    }
    sum1x8 += count1x8 > threshold ? -factor : factor;
    sum2x4 += count2x4 > threshold ? -factor : factor;
    sumCover += countCover > 360 + i ? -factor : factor;
    sumFull += countFull > 180 + 2 * i / 3 ? -factor : factor;
  }
  const std::string begin = " 1.00 " + sizeText(width, 32), data = "data = " + shorts(loose) + "activity factor = 0.5";
  EXPECT_EQ(activity("vbf_Loose1x8Feature" + begin + data, patch), sum1x8 * 0.5f);
  EXPECT_EQ(activity("vbf_Loose2x4Feature" + begin + data, patch), sum2x4 * 0.5f);
  EXPECT_EQ(activity("vbf_CoverFeature" + begin + "ptn arr = " + ints(cover) +
                         "tfc arr = " + shorts(thresholdsAndWeights) + "activity factor = 0.5",
                     patch),
            sumCover * 0.5f);
  EXPECT_EQ(activity("vbf_FullFeature" + begin + "mp arr = " + ints(full) + "thr arr = " + shorts(thresholds) +
                         "ffc arr = ebs_FloatArr size = " + std::to_string(votes) + " ( " + weights + " )",
                     patch),
            sumFull);
}

// A feature that answers with the number of set pixels in 4 columns.
std::string counter(int32 widthA = 4) {
  return "ebs_ObjectRef to vbf_L00Tld1x1Ftr 1.00 " + sizeText(widthA, 32) + "data arr = " + ints(Words(widthA)) +
         "activity factor = 1\n";
}
std::string stages(const std::string& stagesA, const std::string& thresholdsA) {
  return "feature arr = ebs_ObjectArr { " + stagesA + " } thr arr = ebs_FloatArr ( " + thresholdsA + " ) ";
}

TEST_F(vbf_Features, InStagesStopAtTheFirstRefusal) {
  const Bits patch{{0xFF, 0, 0, 0}};  // 8 pixels
  const struct {
    const char* thresholds;
    const char* weights;
    float activity;
  } cases[] = {
      {"6, 5", "", 1.25},   // half the mean margin
      {"3, 9", "", 0.5},    // refused, after a margin of 5
      {"9, 0", "", -0.75},  // refused at once
      {"7, 7", "2, 1", 0.75},
  };
  for (const auto& [thresholds, weights, expected] : cases) {
    const std::string text = stages(counter() + counter(), thresholds);
    if (!*weights) {
      EXPECT_EQ(activity("vbf_Cascade 1.00 " + text + "info = \"\"", patch), expected);
    }
    EXPECT_EQ(
        activity("vbf_Sequence 1.01 " + text + "wgt arr = ebs_FloatArr ( " + weights + " ) info list = { }", patch),
        expected);
  }
  const ebs_ObjectPtr object =
      ebs_objectFrom("vbf_Sequence 1.00 " + stages(counter() + counter(), "6, 9") + "info list = { \"old\" }");
  const auto& sequence = dynamic_cast<const vbf_Feature&>(*object);
  EXPECT_EQ(sequence.activity(patch.words.data(), 0), 1);
  EXPECT_EQ(sequence.activity(patch.words.data(), 1), 1);
  EXPECT_LT(sequence.activity(patch.words.data(), 7), 0);
}

TEST_F(vbf_Features, RefuseDataThatLeadsOutsideOfIt) {
  const std::string size = " 1.00 " + sizeText(16, 24), factor = "activity factor = 1";
  const Words few = randomWords(3);
  const struct {
    std::string text;
    const char* reason;
  } cases[] = {
      {"vbf_L04Dns2x4Ftr" + size + "data arr = " + ints(few) + factor, "3 elements in place of 240"},
      {"vbf_L00Tld1x1Ftr 1.00 " + sizeText(-4, 24) + "data arr = " + ints(few) + factor, "invalid patch size"},
      {"vbf_L00Tld1x1Ftr 1.00 " + sizeText(0, 33) + "data arr = " + ints(few) + factor, "invalid patch size"},
      {"vbf_L06Dns4x4Ftr 1.00 " + sizeText(4, 3) + "data arr = " + ints(few) + factor, "invalid patch size"},
      {"vbf_L06DnsNx4x4Ftr 1.00 " + sizeText(3, 4) + "layers = 101 data arr = " + ints(few) + factor, "layers (101)"},
      {"vbf_Loose2x4Feature" + size + "data = " + shorts({15, 0, 0}) + factor, "invalid pattern 0"},
      {"vbf_Loose1x8Feature" + size + "data = " + shorts({1, 0, 0, 1}) + factor, "invalid pattern 1"},
      {"vbf_L01Cpt4x4Ftr" + size + "x off = 16 y off = 0 data arr = " + ints(few) + factor, "invalid offset"},
      {"vbf_L04Cpt6x6Ftr 1.00 " + sizeText(36, 32) + "x off = 0 y off = 0 data arr = " + ints(few) + factor, "groups"},
      {"vbf_Cascade 1.00 " + stages(counter() + counter(), "1") + "info = \"\"", "thresholds or weights are missing"},
      {"vbf_Cascade 1.00 " + stages(counter() + counter(8), "1, 1") + "info = \"\"", "stage 1 is wider"},
      {"vbf_Cascade 1.00 " + stages("ebs_ObjectRef to ebs_IntObj 3", "1") + "info = \"\"", "in place of 'vbf_Feature'"},
  };
  for (const auto& [text, reason] : cases) {
    EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(text); }), HasSubstr(reason));
  }
}

TEST_F(vbf_Features, AndTheRestOfTheLibrarySurviveTheirStreams) {
  ebs_testLibrary("vbf");
  EXPECT_EQ(*ebs_objectFrom("vbf_BitParam 1.00 radius = 2"),
            *ebs_objectFrom("vbf_BitParam 1.01 outer radius = 2 inner radius = 0"));
}

}  // namespace
