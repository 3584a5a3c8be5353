#include "cues/evc/Template.h"

#include <random>

#include "cues/evc/CompactCue.h"
#include "cues/evc/CueCollection.h"
#include "cues/evc/Library.h"
#include "foundation/ebs/ObjectTest.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::Ge;
using testing::HasSubstr;
using testing::Le;
using Words = std::vector<uint32>;

evc_FloatCue floatCue(std::initializer_list<float> valuesA, int32 formatIdA = 7) {
  evc_FloatCue cue;
  cue.vecE = ets_FloatVec(valuesA);
  cue.formatIdE = formatIdA;
  cue.simMapE = {0.5, 10};
  return cue;
}

evc_CompactCue compactCue(const evc_FloatCue& cueA, int32 bitsA) {
  evc_CompactCue cue;
  cue.create(cueA, bitsA);
  return cue;
}

Words exported(const evc_Cue& cueA) {
  Words words(cueA.exportArrSize());
  EXPECT_EQ(cueA.exportArr(words.data(), int32(words.size())), int32(words.size()));
  EXPECT_TRUE(evc_testChecksum(words.data()));
  return words;
}

float sim(const Words& aA, const Words& bA) {
  return evc_sim(aA.data(), int32(aA.size()), bA.data(), int32(bA.size()));
}

TEST(CompactCue, PacksItsElementsIntoWords) {
  evc_initLib();
  // 7, -4 and 2 in four bits each, where 7 stands for 1.
  EXPECT_THAT(exported(compactCue(floatCue({1, -0.5, 0.25}), 4)),
              ElementsAre(44, 0x15010, 0, 7, 32768, 655360, 149796, 3, 4, testing::_, 0x2C7));
  // Elements of 10 bits reach across words: 511, -511, 256, 0.
  EXPECT_THAT(exported(compactCue(floatCue({1, -1, 0.5, 0}), 10)),
              ElementsAre(48, 0x15010, 0, 7, 32768, 655360, 131328, 4, 10, testing::_, 0x100805FF, 0));
}

TEST(CompactCue, ComparesLikeItsVector) {
  evc_initLib();
  const evc_FloatCue a = floatCue({0.8, -0.5, 0.25, 0.2}), b = floatCue({0.7, -0.6, 0.1, 0.4});
  const float expected = ebs_fastFermi((0.7 * 0.8 + 0.5 * 0.6 + 0.25 * 0.1 + 0.2 * 0.4 - 0.5) * 10);
  EXPECT_NEAR(a.sim(b), expected, 1e-6);
  for (const int32 bits : {6, 8, 9, 16}) {
    const evc_CompactCue compact = compactCue(b, bits);
    EXPECT_NEAR(compactCue(a, 16).sim(compact), expected, 0.05) << bits;
    evc_CompactCue imported;
    const Words words = exported(compact);
    imported.importArr(words.data(), int32(words.size()));
    EXPECT_EQ(exported(imported), words);
    EXPECT_NEAR(sim(exported(compactCue(a, bits)), words), compactCue(a, bits).sim(compact), 1e-4) << bits;
  }
  evc_CompactCueRelator relator;
  relator.simMapE = evc_SM_RAW_SIM;
  ebs_testStreams(relator);
  const Words unit = exported(compactCue(floatCue({1}), 16)), opposite = exported(compactCue(floatCue({-1}), 16));
  EXPECT_NEAR(relator.sim(unit.data(), int32(unit.size()), opposite.data(), int32(opposite.size())), 0, 1e-4);
  // Nothing is like a cue of zeros.
  EXPECT_EQ(relator.sim(compactCue(floatCue({0}), 8), compactCue(floatCue({1}), 8)), 0.5);

  const evc_CompactCue cue = compactCue(a, 8);
  EXPECT_THAT(ert_messageOf([&] { cue.sim(compactCue(floatCue({1, 2, 3, 4}, 8), 8)); }), HasSubstr("incompatible"));
  EXPECT_THAT(ert_messageOf([&] { cue.sim(compactCue(floatCue({1}), 8)); }), HasSubstr("different sizes"));
  EXPECT_THAT(ert_messageOf([&] { cue.sim(a); }), HasSubstr("cannot compare with evc_FloatCue"));
  EXPECT_THAT(ert_messageOf([&] { compactCue(a, 17); }), HasSubstr("bitsA > 16 or bitsA < 2 not supported"));
}

TEST(CompactCue, CorrelatesElementsOfAllWidths) {
  using Units = std::vector<uint16>;
  std::mt19937 random(1);
  const auto randomUnits = [&random](int32 bitsA) {
    Units units((bitsA + 15) / 16);
    for (uint16& unit : units) unit = static_cast<uint16>(random());
    return units;
  };
  // Bit by bit, as the upper bits of 16.
  const auto element = [](const Units& unitsA, int32 indexA, int32 bitsA) {
    uint32 element = 0;
    for (int32 i = indexA * bitsA; i < (indexA + 1) * bitsA; ++i) {
      element = element >> 1 | (unitsA[i / 16] >> i % 16 & 1) << 15;
    }
    return static_cast<int16>(element);
  };
  for (int32 bits1 = 2; bits1 <= 16; ++bits1) {
    for (int32 bits2 = 2; bits2 <= 16; ++bits2) {
      for (const int32 size : {1, 16, 77}) {
        const Units a = randomUnits(size * bits1), b = randomUnits(size * bits2);
        int32 sum = 0;
        for (int32 i = 0; i < size; ++i) sum += (element(a, i, bits1) * element(b, i, bits2) + 2048) >> 12;
        ASSERT_EQ(evc_CompactCue::rawCorrl(a.data(), size, bits1, b.data(), size, bits2), sum)
            << size << " elements of " << bits1 << " and " << bits2 << " bits";
      }
    }
  }
}

TEST(CueArr, IsATemplateOfTemplates) {
  evc_initLib();
  const evc_FloatCue probe = floatCue({0.9, 0.1});
  evc_CueArr arr;
  EXPECT_EQ(sim(exported(compactCue(probe, 8)), exported(arr)), 0);
  for (const evc_FloatCue& cue : {floatCue({-0.9, 0.1}), floatCue({0.8, 0.2}), floatCue({0.1, 0.9})}) {
    arr.append(compactCue(cue, 8));
  }
  const Words words = exported(arr);
  EXPECT_EQ(words.size(), 4u + 3 * 11);
  const float best = compactCue(probe, 8).sim(arr.cue(1));
  EXPECT_NEAR(sim(exported(compactCue(probe, 8)), words), best, 1e-4);
  EXPECT_NEAR(sim(words, exported(compactCue(probe, 8))), best, 1e-4);

  evc_CueArr imported;
  imported.importArr(words.data(), int32(words.size()));
  EXPECT_EQ(exported(imported), words);
  EXPECT_THAT(ert_messageOf([&] { evc_CompactCue().importArr(words.data(), int32(words.size())); }),
              HasSubstr("Different object associated"));
  const Words single = exported(compactCue(probe, 8));
  EXPECT_THAT(ert_messageOf([&] { imported.importArr(single.data(), int32(single.size())); }),
              HasSubstr("Object id mismatch (detected id is of object evc_CompactCue)"));

  for (int32 i = 0; i < 8; ++i) {
    evc_CueArr outer;
    outer.append(arr);
    arr = outer;
  }
  const Words deep = exported(arr);
  EXPECT_THAT(ert_messageOf([&] { imported.importArr(deep.data(), int32(deep.size())); }), HasSubstr("templates"));
  EXPECT_THAT(ert_messageOf([&] { sim(deep, single); }), HasSubstr("templates"));
}

// Whatever stands in a template: it is refused, or compares. The sanitizers watch the reads.
TEST(Templates, AreReadSafelyWhenDamaged) {
  evc_initLib();
  const evc_CompactCue cue = compactCue(floatCue({0.1, 0.4, -0.8, 0.7, -0.2, 0.9, 0.3}), 12);
  evc_CueArr inner, outer;
  inner.append(cue);
  inner.append(compactCue(floatCue({0.2, 0.3, -0.9, 0.6, 0.2, 0.8, 0.1}), 5));
  outer.append(inner);
  outer.append(cue);
  const Words intact[] = {exported(cue), exported(inner), exported(outer)};
  uint32 seed = 1;
  const auto random = [&seed](uint32 limitA) { return (seed = ebs_randomInt(seed)) / 8 % limitA; };
  int32 compared = 0, imported = 0;
  for (int32 i = 0; i < 100000; ++i) {
    Words words = intact[random(3)];
    if (random(8) == 0) words.resize(random(uint32(words.size())));
    for (uint32 changes = 1 + random(3); changes > 0 && !words.empty(); --changes) {
      const uint32 values[] = {random(200), 1u << random(32), ~random(200), words[0] + 4, 0x15007, 0x15010};
      words[random(uint32(words.size()))] = values[random(6)];
    }
    words.shrink_to_fit();
    const int32 size = int32(words.size());
    evc_Relator().repair(words.data(), 4 * size);
    try {
      EXPECT_THAT(sim(words, intact[0]), AllOf(Ge(0), Le(1)));
      ++compared;
    } catch (const ert_Error&) {
    }
    if (size > 4 && words[0] / 4 == uint32(size)) evc_setChecksum(words, words[1] == 0x15007 ? 3 : 9 % size);
    try {
      const bool isArr = size > 1 && words[1] == 0x15007;
      isArr ? evc_CueArr().importArr(words.data(), size) : evc_CompactCue().importArr(words.data(), size);
      ++imported;
    } catch (const ert_Error&) {
    }
  }
  EXPECT_GT(compared, 10000);
  EXPECT_GT(imported, 10000);
}

}  // namespace
