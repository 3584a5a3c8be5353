#include <cstring>
#include <random>

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ObjectTest.h"
#include "images/eim/ByteImage.h"
#include "images/eim/UVByteImage.h"
#include "recognition/vqc/Converter.h"
#include "recognition/vqc/HammingCode.h"
#include "recognition/vqc/Library.h"
#include "recognition/vqc/MasterGraph.h"
#include "tracking/epi/ModuleList.h"

namespace {

using testing::ElementsAreArray;
using testing::HasSubstr;

vqc_AdvancedCue advancedCue() {
  vqc_Cue cue;
  cue.size(160, 4);
  std::mt19937 random(7);
  for (int32 i = 0; i < 160; ++i) cue.set(i, random() % 16);
  cue.formatIdE = 12;
  vqc_AdvancedCue advanced;
  advanced.copy(cue);
  return advanced;
}

std::vector<uint32> wordsOf(const evc_Cue& cueA) {
  std::vector<uint32> words(cueA.exportArrSize());
  cueA.exportArr(words.data(), int32(words.size()));
  return words;
}

TEST(AdvancedCue, IsMendedAfterAnyWrongBit) {
  vqc_initLib();
  const std::vector<uint32> words = wordsOf(advancedCue());
  vqc_AdvancedRelator relator;
  for (uint32 bit = 0; bit < 32 * words.size(); ++bit) {
    std::vector<uint32> damaged = words;
    damaged[bit / 32] ^= uint32(1) << bit % 32;
    ASSERT_THROW(vqc_AdvancedCue().importArr(damaged.data(), int32(damaged.size())), ert_Error) << bit;
    ASSERT_EQ(relator.repair(damaged.data(), int32(4 * damaged.size())), 1) << bit;
    ASSERT_THAT(damaged, ElementsAreArray(words)) << bit;
    // A second one, outside the parity.
    const uint32 other = (bit * 37 + 11 * 32) % (32 * words.size());
    if (bit / 32 == 4 || bit / 32 == 5 || other / 32 == 4 || other / 32 == 5 || other == bit) continue;
    damaged[bit / 32] ^= uint32(1) << bit % 32;
    damaged[other / 32] ^= uint32(1) << other % 32;
    ASSERT_EQ(relator.repair(damaged.data(), int32(4 * damaged.size())), bit / 32 == 1 && other / 32 == 1 ? 7 : 2)
        << bit;
  }
  EXPECT_EQ(relator.repair(std::vector<uint32>(words).data(), int32(4 * words.size())), 0);
}

TEST(AdvancedCue, StaysClosedWithAnotherScore) {
  vqc_initLib();
  vqc_AdvancedCue cue = advancedCue(), copy;
  EXPECT_EQ(cue.score(), -1);
  cue.score(0.5);
  const std::vector<uint32> words = wordsOf(cue);
  EXPECT_EQ(words[6], 0x08000000);
  EXPECT_EQ(copy.importArr(words.data(), int32(words.size())), int32(words.size()));
  EXPECT_EQ(copy.score(), 0.5);
  EXPECT_EQ(copy.formatId(), 12);
}

TEST(Cue, ComesBackFromItsWords) {
  vqc_initLib();
  vqc_Cue cue, copy;
  cue.size(100, 4);
  cue.set(99, 7);
  cue.imageStampE = 5;
  std::vector<uint32> words = wordsOf(cue);
  ASSERT_EQ(words.size(), 24);
  EXPECT_EQ(words[0], 96);
  const auto message = [&](int32 sizeA) { return ert_messageOf([&] { copy.importArr(words.data(), sizeA); }); };
  EXPECT_EQ(copy.importArr(words.data(), 24), 24);
  EXPECT_TRUE(copy.hasSameFields(cue));
  EXPECT_THAT(message(23), HasSubstr("Corrupt data"));
  ++words[2];
  EXPECT_THAT(message(24), HasSubstr("Checksum error"));
  --words[10];
  EXPECT_THAT(message(24), HasSubstr("Unsupported export format number"));
  words[2] = 0;
  words[9] = 1000000;  // more words than there are
  evc_setChecksum(words, 10);
  EXPECT_THAT(message(24), HasSubstr("Corrupt data"));
}

// A vector for each picture: its means in a grid, without the mean of all.
class GridCreator : public vcv_FeatureVectorCreator {
 public:
  float process(const eim_Image& imageA, const egp_SpatialGraph&, ets_FloatVec& vecA) const override {
    const auto& image = dynamic_cast<const eim_ByteImage&>(imageA);
    ets_FloatVec vec(256);
    for (int32 y = 0; y < image.height(); ++y) {
      for (int32 x = 0; x < image.width(); ++x) {
        vec[y * 16 / image.height() * 16 + x * 16 / image.width()] += image.row(y)[x];
      }
    }
    const float mean = vec.mean();
    for (float& element : vec) element -= mean;
    vecA = vec.normalized();
    return 0.8f;
  }
};

template <class Relator>
Relator trainedRelator(float groupFractionA, int32 sizeA = 256, int32 bitsA = 4) {
  Relator relator;
  ebs_ObjectSet data;
  ebs_FloatArr weights(sizeA);
  for (int32 i = 0; i < sizeA; ++i) weights[i] = 1 + i % 3;
  data.put(0, weights);
  data.put(1, ebs_IntObj(bitsA));
  relator.dataE = data;
  relator.unbiasExpE = 1;
  relator.groupFractionE = groupFractionA;
  relator.simFactorE = 1;
  relator.init();
  return relator;
}

vqc_Quantizer quantizer() {
  vqc_Quantizer quantizer;
  quantizer.qtmExpE = 4;
  for (int32 i = 0; i < 256; ++i) {
    quantizer.idxArrE.append(i);
    for (int32 step = -7; step <= 7; ++step) quantizer.thrArrE.append(step * 0.02f);
  }
  return quantizer;
}

// A picture of soft spots, and of the same with noise.
eim_ByteImage picture(int32 seedA, int32 noiseA) {
  std::mt19937 random(seedA), noise(seedA + noiseA);
  eim_ByteImage image(200, 240);
  float x[6], y[6];
  for (int32 i = 0; i < 6; ++i) {
    x[i] = random() % 200;
    y[i] = random() % 240;
  }
  for (int32 row = 0; row < 240; ++row) {
    for (int32 column = 0; column < 200; ++column) {
      float light = 40;
      for (int32 i = 0; i < 6; ++i)
        light += 180 * std::exp(-(std::pow(column - x[i], 2) + std::pow(row - y[i], 2)) / 900);
      image.row(row)[column] = ebs_clampToByte(int32(light) + (noiseA ? int32(noise() % 40) - 20 : 0));
    }
  }
  return image;
}

TEST(Converter, MakesTemplatesThatCompare) {
  vqc_initLib();
  const auto relator = trainedRelator<vqc_Relator>(0.5);
  vqc_Converter converter;
  converter.featureVectorCreatorRefE.share(ert_make<GridCreator>());
  converter.qtzRefE = quantizer();
  converter.cueFormatIdE = 3;
  converter.normRelatorRefE = relator;
  converter.setConfidenceE = true;
  egp_SpatialGraph landmarks = vqc_createMasterGraph();
  landmarks.scale(30, {});
  landmarks.translate(ets_Float3DVec(100, 120, 0));

  const auto templateOf = [&](const eim_ByteImage& imageA, bool inTwoStepsA) {
    epi_CommonDCR carrier;
    imageA >> carrier;
    carrier.set(epi_MAIN_SPATIAL_GRAPH, landmarks);
    if (inTwoStepsA) {
      converter.execute("set pretemplate mode", "out");
      carrier = converter.in(carrier).out();
      EXPECT_FALSE(carrier.contains(epi_MAIN_VISUAL_CUE));
      converter.execute("set pretemplate mode", "in");
    }
    carrier = converter.in(carrier).out();
    converter.execute("set pretemplate mode", "off");
    EXPECT_FLOAT_EQ(carrier.confidence(), 0.8);
    return carrier.object<vqc_Cue>(epi_MAIN_VISUAL_CUE);
  };
  const vqc_Cue face = templateOf(picture(1, 0), false);
  EXPECT_NEAR(relator.sim(face, face), 1, 1e-5);
  const float same = std::min(relator.sim(face, templateOf(picture(1, 5), false)),
                              relator.sim(templateOf(picture(1, 5), true), templateOf(picture(1, 6), true)));
  for (int32 seed = 2; seed < 12; ++seed) {
    EXPECT_GT(same - 0.2, relator.sim(face, templateOf(picture(seed, 0), false))) << seed;
  }
  // A face that was stored without its colours comes back without those of its picture.
  epi_CommonDCR carrier;
  picture(1, 0) >> carrier;
  carrier.set(epi_MAIN_UV_IMAGE, eim_UVByteImage(200, 240));
  carrier.set(epi_MAIN_SPATIAL_GRAPH, landmarks);
  converter.landmarkerE = epi_ModuleList();  // tells no confidence
  for (const char* const mode : {"out", "restore", "off"}) {
    converter.execute("set pretemplate mode", mode);
    carrier = converter.in(carrier).out();
  }
  EXPECT_GT(relator.sim(face, carrier.object<vqc_Cue>(epi_MAIN_VISUAL_CUE)), same - 0.1);
  // As words they are as alike as as objects.
  const vqc_Cue other = templateOf(picture(2, 0), false);
  const std::vector<uint32> words1 = wordsOf(face), words2 = wordsOf(other);
  EXPECT_FLOAT_EQ(relator.sim(words1.data(), int32(words1.size()), words2.data(), int32(words2.size())),
                  relator.sim(face, other));
  ebs_String report;
  EXPECT_TRUE(relator.isConsistent(words1.data(), &report)) << report.c_str();
  EXPECT_FALSE(vqc_Relator().isConsistent(words1.data(), &report));
  EXPECT_THAT(report.c_str(), HasSubstr("relator was not initialized"));
}

// The similarity value by value, for templates of so many words. When the sum must reach more than it can after its
// first stage, only half of the words count, or all that have a weight for each value.
void compareWithPlainSum(int32 bitsA, int32 wordsA, float groupFractionA, bool stopsA) {
  const int32 perWord = 32 / bitsA, size = wordsA * perWord;
  auto relator = trainedRelator<vqc_Relator>(groupFractionA, size, bitsA);
  if (stopsA) relator.trmThrArrE.append(1e9);
  vqc_Cue cues[2];
  for (vqc_Cue& cue : cues) cue.size(size, bitsA);
  std::mt19937 random(size);
  const int32 singleWords = bitsA == 4 ? int32(wordsA * (1 - groupFractionA)) : wordsA;
  const int32 end = stopsA ? std::max(singleWords, wordsA / 2) : wordsA;
  const double middle = (std::exp2(bitsA) - 1) / 2;
  double sum = 0;
  for (int32 word = 0; word < wordsA; ++word) {
    double products = 0, weightedProducts = 0, weights = 0;
    for (int32 i = word * perWord; i < (word + 1) * perWord; ++i) {
      const uint32 a = random() >> (32 - bitsA), b = random() >> (32 - bitsA);
      cues[0].set(i, a);
      cues[1].set(i, b);
      products += (a - middle) * (b - middle);
      weightedProducts += (a - middle) * (b - middle) * (1 + i % 3);
      weights += 1 + i % 3;
    }
    if (word < end) sum += word < singleWords ? weightedProducts : products * weights / perWord;
  }
  EXPECT_EQ(relator.rawSim(cues[0], cues[1]), float(sum))
      << bitsA << " bits, " << wordsA << " words, " << groupFractionA << (stopsA ? ", stops" : "");
}

TEST(Relators, SumTheProductsOfAllValues) {
  vqc_initLib();
  for (const int32 words : {1, 3, 4, 7, 64, 131, 256}) {
    for (const int32 bits : {1, 2, 3, 5, 6, 7, 8}) compareWithPlainSum(bits, words, 0, false);
    for (const float groupFraction : {0.0f, 0.25f, 1.0f}) {
      for (const bool stops : {false, true}) compareWithPlainSum(4, words, groupFraction, stops);
    }
  }
}

TEST(Relators, SayWhatIsWrong) {
  vqc_initLib();
  auto relator = trainedRelator<vqc_AdvancedRelator>(0);
  vqc_CueCreator creator;
  creator.fvcE.share(ert_make<GridCreator>());
  creator.qtzE = quantizer();
  creator.relE = relator;
  creator.cuePidE = vqc_AdvancedCue::staticClassId();
  const ebs_ObjectRef cue = creator.createCue(picture(1, 0), {}, 0.25);
  std::vector<uint32> words = wordsOf(cue.object<evc_Cue>());
  const auto compare = [&] {
    const std::vector<uint32> exact = words;
    return relator.sim(exact.data(), int32(exact.size()), exact.data(), int32(exact.size()));
  };
  EXPECT_NEAR(compare(), 1, 1e-5);
  relator.cueFormatIdE = 9;
  EXPECT_THAT(ert_messageOf(compare), HasSubstr("Cue 1 has errors:\nCue format id 0 is not supported"));
  relator.cueFormatIdE = -1;
  // Some bytes before the template.
  std::vector<uint8> bytes(2 + 4 * words.size(), 0xAA);
  std::memcpy(&bytes[2], words.data(), 4 * words.size());
  ebs_String report;
  EXPECT_FALSE(relator.isConsistent(&bytes[0], &report));
  EXPECT_THAT(report.c_str(), HasSubstr("discovered an offset of 2 bytes"));
  EXPECT_TRUE(relator.isConsistent(&bytes[2], &report)) << report.c_str();
  std::mt19937 random(1);
  const std::vector<uint32> sound = words;
  for (int32 i = 0; i < 3000; ++i) {
    words = sound;
    words[random() % 11] = random() % 2 ? random() % 300 : random();
    words.resize(random() % 4 ? words.size() : random() % words.size() + 1);
    ert_messageOf(compare);
  }
}

TEST(Quantizer, CountsTheThresholdsThatAreReached) {
  float thresholds[15];
  for (int32 i = 0; i < 15; ++i) thresholds[i] = i - 7;
  EXPECT_EQ(vqc_quantizeValue(-7.5, thresholds, 4), 0);
  EXPECT_EQ(vqc_quantizeValue(-7, thresholds, 4), 1);
  EXPECT_EQ(vqc_quantizeValue(0, thresholds, 4), 8);
  EXPECT_EQ(vqc_quantizeValue(100, thresholds, 4), 15);
}

}  // namespace
