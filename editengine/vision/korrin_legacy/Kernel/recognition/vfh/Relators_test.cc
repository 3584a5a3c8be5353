#include <random>

#include "foundation/ebs/ObjectTest.h"
#include "recognition/vfh/BitRelators.h"
#include "recognition/vfh/Converters.h"
#include "recognition/vfh/Library.h"
#include "recognition/vfh/Twins.h"
#include "recognition/vfr/Fused.h"
#include "recognition/vfr/SivCue.h"
#include "recognition/vfr/TestFace.h"

namespace {

std::mt19937 random32;

eim_ByteImage noise(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (auto& pixel : image) pixel = random32() >> 24;
  return image;
}

vfh_BitImgCue bits(const eim_ByteImage& imageA) {
  vfh_BitImgCue cue;
  cue.binarize(imageA, 8);
  return cue;
}

// `bitsA` of each of three strings differ from those of another cue of the same seed.
vfh_BitVecArrCue bitStrings(int32 seedA, int32 bitsA) {
  std::mt19937 numbers(seedA);
  vfr_SivCue strings;
  for (int32 i = 0; i < 3; ++i) {
    ebs_FloatArr values(70);
    for (int32 j = 0; j < values.size(); ++j) values[j] = (numbers() % 2 ? 1.0f : -1.0f) * (j < bitsA ? -1.0f : 1.0f);
    strings.vecArrE.append(vfh_BitCue(values));
  }
  strings.wgtArrE = {0.5f, 0.25f, 0.25f};
  return vfh_BitVecArrCue(strings);
}

ebs_IntArr exported(const evc_Cue& cueA) {
  ebs_IntArr words(cueA.exportArrSize());
  EXPECT_EQ(cueA.exportArr(reinterpret_cast<uint32*>(words.data()), words.size()), words.size());
  return words;
}

float arraySim(const evc_Relator& relatorA, const ebs_IntArr& aA, const ebs_IntArr& bA) {
  return relatorA.sim(reinterpret_cast<const uint32*>(aA.data()), aA.size(), reinterpret_cast<const uint32*>(bA.data()),
                      bA.size());
}

// All of the picture's patches are found where the picture has moved to.
TEST(BitImages, AreAlikeWherePatchesMoveTogether) {
  vfh_initLib();
  const eim_ByteImage photo = vfr_TestFace("astronaut").image;
  eim_ByteImage moved(photo.width(), photo.height());
  moved.fill(0);
  for (int32 y = 4; y < photo.height(); ++y) {
    for (int32 x = 7; x < photo.width(); ++x) moved.row(y - 4)[x] = photo.row(y)[x - 7];
  }
  vfh_BitImgRigid32Relator rigid;
  rigid.xbE = rigid.ybE = 2;
  rigid.colsE = 8;
  rigid.rowsE = 10;
  rigid.maxDevE = 4;
  EXPECT_FLOAT_EQ(rigid.sim(bits(photo), bits(moved)), 78 / 80.0f);
  EXPECT_LT(rigid.sim(bits(photo), bits(noise(photo.width(), photo.height()))), 0.1);
  rigid.symmetricE = true;
  EXPECT_FLOAT_EQ(rigid.sim(bits(photo), bits(moved)), 78 / 80.0f);

  // Patches at landmarks, which are at other places of the other picture.
  vfh_BitImgRelator relator;
  egp_SpatialGraph places;
  for (int32 i = 0; i < 20; ++i) {
    egp_SpatialNode& node = places.addNode();
    node.idE = i;
    node.posE = {100.0f + i % 5 * 40, 100.0f + i / 5 * 50, 0};
  }
  relator.refGraphE = places;
  relator.patchBitE = -1;
  relator.colsE = 5;
  relator.maxDevE = 4;
  vfh_BitImgCue cue = bits(photo);
  cue.refGraphE = places;
  for (const int32 width : {16, 32}) {
    relator.patchWidthE = width;
    EXPECT_FLOAT_EQ(relator.sim(cue, bits(moved)), 18 / 20.0f) << width;
  }
}

TEST(BitStrings, CountWhatIsEqual) {
  vfh_BitCue few(ebs_FloatArr{0.5f, 0, -1, 2});
  EXPECT_EQ(few.size(), 4);
  EXPECT_EQ(few.bitArr()[0], 9);
  EXPECT_EQ(few.sim(vfh_BitCue(ebs_FloatArr{-1, 0, -1, 2, 5, 5})), 0.75f);  // the rest of the longer one does not count
  EXPECT_EQ(few.sim(vfh_BitCue()), 0);
  for (int32 i = 0; i < 1000; ++i) {
    const int32 size = 1 + random32() % 200;
    ebs_FloatArr a(size), b(size);
    int32 equal = 0;
    for (int32 j = 0; j < size; ++j) {
      a[j] = int32(random32()) % 2;
      b[j] = int32(random32()) % 2;
      equal += (a[j] > 0) == (b[j] > 0);
    }
    ASSERT_FLOAT_EQ(vfh_BitCue(a).sim(vfh_BitCue(b)), float(equal) / size) << size;
  }
}

TEST(Twins, LeaveTheSecondSimilarityForWhatTheFirstLeavesOpen) {
  const vfh_TwinMap map{0, 1, 0, 1, 0.3f, 0.7f, 0, 0.2f, 0.8f, 1, 0.5f, 0.5f};
  const float kNone = -1;
  const struct {
    float sim1, sim2, expected;
  } kCases[] = {
      {-1, kNone, 0},      {0.15f, 1, 0.1f},       {0.85f, 0, 0.9f}, {2, kNone, 1},
      {0.5f, kNone, 0.5f}, {0.5f, 1, 0.71428573f}, {0.3f, -9, 0.2f}, {0.7f, 9, 0.8f},
  };
  for (const auto& c : kCases) {
    EXPECT_NEAR(map.map(c.sim1, c.sim2 == kNone ? nullptr : &c.sim2), c.expected, 1e-6) << c.sim1 << " " << c.sim2;
  }
  EXPECT_THAT(ebs_streamOf(vfh_TwinRelator(), esm_IO_TEXT),
              testing::HasSubstr("max sim =    0\nwgt 1 = 0\nwgt 2 = 0\n"));
  const vfh_TwinMap step{0, 1, 0, 1, 0, 0, 0, 0, 1, 1, 1, 0};  // no band between the thresholds
  for (const float sim : {-1.0f, 0.0f, 1.0f}) EXPECT_EQ(step.map(sim, nullptr), sim > 0) << sim;
}

// Templates in templates compare as the objects do, and each is sealed for itself.
TEST(Templates, CompareAsTheirCues) {
  vfh_initLib();
  const auto fusedOf = [](int32 bitsA, bool isTwinA) {
    vfh_TwinCue twin;
    twin.cue1RefE = bitStrings(1, bitsA);
    if (isTwinA) twin.cue2RefE = bitStrings(2, bitsA / 2);
    vfr_FusedCue fused;
    fused.cueArrE.append(twin);
    fused.cueArrE.append(bitStrings(3, 5));
    return fused;
  };
  vfh_TwinRelator twins;
  twins.rel1RefE = vfh_BitVecArrCueRelator();
  twins.rel2RefE = vfh_BitVecArrCueRelator();
  twins.mapE = {0, 1, 0, 1, 0.3f, 0.7f, 0, 0.2f, 0.8f, 1, 0.5f, 0.5f};
  vfr_FusedRelator relator;
  relator.relatorArrE.append(twins);
  relator.relatorArrE.append(vfh_BitVecArrCueRelator());
  relator.weightArrE = {2, 1};

  const vfr_FusedCue reference = fusedOf(0, true);
  const ebs_IntArr words = exported(reference);
  std::set<float> sims;
  for (const int32 different : {0, 10, 30, 50, 70}) {
    for (const bool isTwin : {true, false}) {
      const vfr_FusedCue other = fusedOf(different, isTwin);
      const float sim = relator.sim(reference, other);
      EXPECT_NEAR(arraySim(relator, words, exported(other)), sim, 1e-4) << different << " " << isTwin;
      sims.insert(sim);
    }
  }
  EXPECT_GT(sims.size(), 5u);

  // The whole, the twin in it, and the strings in that.
  for (const int32 start : {0, vfr_FusedCue::kHeaderSize, vfr_FusedCue::kHeaderSize + 2}) {
    EXPECT_TRUE(evc_testChecksum(reinterpret_cast<const uint32*>(&words[start]))) << start;
  }
  // Whatever a template claims, nothing beyond it is read.
  for (int32 i = 0; i < words.size(); ++i) {
    for (const uint32 value : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
      ebs_IntArr damaged = words;
      damaged[i] = int32(value);
      try {
        arraySim(relator, damaged, words);
        arraySim(relator, damaged, damaged);
      } catch (const ert_Error&) {
      }
    }
    ebs_IntArr cut = words;
    cut.size(i);
    EXPECT_THROW(arraySim(relator, cut, words), ert_Error) << i;
  }
}

}  // namespace
