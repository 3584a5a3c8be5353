#include "network_detectors/vin/NetDetector.h"

#include "foundation/ebs/BoxedValues.h"
#include "foundation/ebs/ObjectTest.h"
#include "network_detectors/vin/Int8Layers.h"
#include "network_detectors/vin/Library.h"
#include "network_detectors/vtp/LocalTopologyDetector.h"
#include "network_detectors/vtp/Symmetry.h"

using testing::HasSubstr;

namespace {

enum : int32 { LEFT_EYE, RIGHT_EYE, LEFT_MOUTH, RIGHT_MOUTH, NOSE, NODES };

// A face whose landmarks are white dots, and a network that sees those of its left half.
class NetDetector : public testing::Test {
 protected:
  static constexpr int32 kSample = 56, kReach = 6, kCells = 2 * kReach + 1;  // pixels and cells on a side

  NetDetector() {
    vin_initLib();
    const ets_Float3DVec positions[NODES] = {{-20, -15, 0}, {20, -15, 0}, {-13, 22, -3}, {13, 22, -3}, {0, 5, -18}};
    for (int32 i = 0; i < NODES; ++i) {
      topologyE.idArrE.append(i);
      for (const float element : {positions[i].x, positions[i].y, positions[i].z}) topologyE.posVecE.append(element);
      for (int32 j = 0; j < i; ++j) {
        for (const float element : {0.02f, 0.f, 0.f, 0.02f, 0.f, 0.02f}) topologyE.precVecE.append(element);
      }
    }
    topologyE.checkIntegrity();
    namesE.add("LeftEye", LEFT_EYE);
    namesE.add("RightEye", RIGHT_EYE);
    namesE.add("LeftMouth", LEFT_MOUTH);
    namesE.add("RightMouth", RIGHT_MOUTH);
    namesE.add("Nose", NOSE);

    detectorE.refGraphE = topologyE.meanGraph();
    detectorE.refDistanceE.set(LEFT_EYE, RIGHT_EYE, 32);
    detectorE.idArrE = {LEFT_EYE, LEFT_MOUTH, NOSE};
    detectorE.zeroActE = 0.3f;
    detectorE.inputActivityE = 0.1f;
    detectorE.inputStdDevE = 4;
    detectorE.precisionE = 10;
    detectorE.allowMirroringE = true;
    detectorE.netE = dotNetwork();
  }

  // For each landmark a heat map of the surroundings of its place in a face that looks straight ahead. A cell answers
  // with 1 to a dot around its pixel.
  vin_FullInt8Layer dotNetwork() {
    egp_SpatialGraph model = topologyE.meanGraph();
    model.scale(32.0f / 40, {});
    ege_Cluster2D places;
    for (const int32 id : detectorE.idArrE) places.add(model.node(id).posE.xy());
    places.translate(ets_Float2DVec(kSample / 2, kSample / 2) - places.center());

    vin_FullInt8Layer layer;
    layer.shapeE = {.fAreaE = {kSample, kSample}, .rAreaE = {kCells * places.size(), kCells}};
    for (const ets_Float2DVec& place : places) {
      const ets_Float2DVec first(std::floor(place.x) - kReach, std::floor(place.y) - kReach);
      detectorE.altArrE.append(
          ets_Float2DAlt(ets_Float2DMat(1, 0, 0, 1), -first - ets_Float2DVec(0.5f, 0.5f)));  // a pixel's middle
    }
    for (int32 y = 0; y < kCells; ++y) {
      for (int32 x = 0; x < kCells; ++x) {
        for (const ets_Float2DVec& place : places) {
          vin_Int8Image& weights = layer.weightImageArrE.append();
          weights.init(kSample, kSample, 0, -11);
          for (int32 i = 0; i < 49; ++i) {
            const int32 dx = i % 7 - 3, dy = i / 7 - 3;
            weights.row(int32(place.y) - kReach + y + dy)[int32(place.x) - kReach + x + dx] =
                dx * dx + dy * dy <= 4 ? 108 : -39;  // 13 of them and 36
          }
        }
      }
    }
    layer.checkIntegrity();
    return layer;
  }

  // The landmarks in the image.
  egp_SpatialGraph face(float scaleA, const ets_Float3DVec& angles) const {
    egp_SpatialGraph graph = topologyE.meanGraph();
    graph.transform(ets_Float3DAlt(vde_poseMat(angles, vde_ROLL_TILT_PAN) * scaleA, {150, 140, 0}));
    return graph;
  }

  static eim_ByteImage picture(const egp_SpatialGraph& graphA, float radiusA) {
    eim_ByteImage image(300, 280);
    for (int32 y = 0; y < image.height(); ++y) {
      for (int32 x = 0; x < image.width(); ++x) {
        double coverage = 0;
        for (int32 i = 0; i < graphA.nodeCount(); ++i) {
          const ets_Float2DVec distance = graphA.node(i).posE.xy() - ets_Float2DVec(x + 0.5f, y + 0.5f);
          coverage = std::max(coverage, std::clamp(radiusA + 0.5 - distance.norm(), 0.0, 1.0));
        }
        image.row(y)[x] = static_cast<uint8>(40 + 215 * coverage);
      }
    }
    return image;
  }

  vtp_LocalTopologyDetector localDetector() const {
    vtp_LocalTopologyDetector detector;
    detector.topologyE = topologyE;
    detector.symmetryMapE = vtp_symmetryMap(namesE);
    ebs_ObjectArr sequence;
    for (int32 pass = 0; pass < 2; ++pass) {
      sequence.append(ebs_StringObj("reset detection"));
      sequence.append(detectorE);
      sequence.append(vtp_TopologyFit());
    }
    detector.sequenceE = sequence;
    return detector;
  }

  vtp_Topology topologyE;
  ebs_IntAssoc namesE;
  vin_Int8NetDetector detectorE;
};

TEST_F(NetDetector, FindsAWholeFaceOfWhichItKnowsTheLeftHalf) {
  const vtp_LocalTopologyDetector detector = localDetector();
  for (const float scale : {1.5f, 0.7f}) {  // larger and smaller than the crop wants it
    const egp_SpatialGraph usual = face(scale, {5, 12, 15});
    egp_SpatialGraph truth = usual, graph = usual;
    // The shape alone does not tell where the right half is.
    truth.node(RIGHT_EYE).posE.y -= 3 * scale;
    truth.node(RIGHT_MOUTH).posE.x += 3 * scale;
    graph.rotateXY(0.07, graph.center());
    graph.scaleAboutCenter(1.05f);
    graph.translate(ets_Float2DVec(3 * scale, -2 * scale));
    graph.principalMatE = ets_Float3DMat::identity();
    EXPECT_GT(detector.process(picture(truth, 2.5f * scale), graph, graph), 10);
    ASSERT_EQ(graph.nodeCount(), NODES);
    for (int32 i = 0; i < NODES; ++i) {
      EXPECT_LT((graph.node(i).posE.xy() - truth.node(i).posE.xy()).norm(), 1) << scale << ", landmark " << i;
    }
    EXPECT_NEAR(vde_poseVec(graph.principalMatE, vde_ROLL_TILT_PAN).z, 15, 5);
    EXPECT_NEAR(graph.principalMatE.row(0).norm(), 1, 1e-5);
  }
}

TEST_F(NetDetector, FacesBesideTheImageDoNoHarm) {
  const vtp_LocalTopologyDetector detector = localDetector();
  for (const float scale : {1.5f, 0.7f}) {
    for (const float x : {-1000.f, std::nanf("")}) {
      egp_SpatialGraph graph = face(scale, {});
      const eim_ByteImage image = picture(graph, 2);
      graph.translate(ets_Float2DVec(x, 0));
      EXPECT_LT(detector.process(image, graph, graph), 10) << x;
    }
  }
}

TEST_F(NetDetector, HeatMapsAndThePriorGiveAPosition) {
  // Two channels of 5 x 4 cells; code 64 stands for 0.5.
  vin_Int8Image map;
  map.init(10, 4, -64, -7);
  ets_Float2DVec position;
  ets_Float3DVec information;
  const auto estimate = [&](int32 channelA, float priorWeightA) {
    return vin_NetDetector::estimatePosition(map, 2, channelA, {1, 2}, -0.5f, 0.5f, priorWeightA, 4, 8, &position,
                                             &information);
  };
  EXPECT_EQ(estimate(0, 0), 0);
  EXPECT_EQ(position, ets_Float2DVec(0, 0));
  EXPECT_EQ(information, ets_Float3DVec(0, 0, 0));
  EXPECT_EQ(estimate(0, 3), 3);
  EXPECT_EQ(position, ets_Float2DVec(1, 2));
  EXPECT_EQ(information, ets_Float3DVec(2, 2, 0));

  map.row(1)[2 * 3 + 1] = 64;
  EXPECT_EQ(estimate(0, 0), 0);
  EXPECT_EQ(estimate(1, 0), 9 / 16.0f);
  EXPECT_EQ(position, ets_Float2DVec(3, 1));
  EXPECT_EQ(information, ets_Float3DVec(0, 0, 0));  // one cell tells no deviation
  map.row(3)[2 * 1 + 1] = 64;
  map.row(3)[2 * 3 + 1] = 64;
  estimate(1, 0);
  EXPECT_EQ(position, ets_Float2DVec(7 / 3.0f, 7 / 3.0f));
  EXPECT_EQ(information, ets_Float3DVec(12, 12, 6));  // 8 / ( ( 8 / 9, -4 / 9 ), ( -4 / 9, 8 / 9 ) )

  map.fill(-64, -7);
  for (int32 x = 0; x < 5; ++x) map.row(2)[2 * x + 1] = 4;
  estimate(1, 0);
  EXPECT_EQ(position, ets_Float2DVec(2, 2));
  EXPECT_EQ(information, ets_Float3DVec(0, 0, 0));  // nor do several in a line
}

TEST_F(NetDetector, SequencesAreConfiguredAsTheyAreRead) {
  detectorE.netE.release();  // keeps the text short
  const std::string text = ebs_streamOf(detectorE, esm_IO_TEXT);
  const ebs_ObjectPtr object = ebs_objectFrom(
      "vtp_LocalTopologyDetector 1.00 {\n"
      "symmetry map = ebs_IntAssoc 4 = \"LeftEar\" 7 = \"RightEar\" end_of_list\n"
      "sequence = ebs_ObjectArr { " +
      text + " ebs_ObjectArr { " + text +
      " ebs_ObjectSSet 1.00 interpret { \"precision\" = 5 \"input std dev\" = 6 } } }\n"
      "detector overrides = ebs_ObjectSSet 1.00 interpret { \"input std dev\" = 7 \"allow mirroring\" = false } }");
  const auto& detector = dynamic_cast<const vtp_LocalTopologyDetector&>(*object);
  EXPECT_EQ(detector.symmetryMapE.object<ebs_ObjectISet>().toInt32(7), 4);
  ASSERT_EQ(detector.sequenceE->size(), 2);
  for (const int32 i : {0, 1}) {
    const auto& step = dynamic_cast<const vin_Int8NetDetector&>(detector.sequenceE->object(i));
    EXPECT_EQ(step.precisionE, i == 0 ? detectorE.precisionE : 5);
    EXPECT_EQ(step.inputStdDevE, 7);
    EXPECT_EQ(step.inputActivityE, detectorE.inputActivityE);
    EXPECT_FALSE(step.allowMirroring());
  }
  ebs_testStreams(detector);
  EXPECT_THROW(detectorE.copy(ebs_IntObj(1)), ert_Error);
}

TEST_F(NetDetector, SaysWhatIsWrong) {
  const egp_SpatialGraph graph = face(1, {});
  const eim_ByteImage image = picture(graph, 2);
  const auto messageOf = [&](const vtp_LocalTopologyDetector& detectorA, const eim_Image& imageA) {
    egp_SpatialGraph found;
    return ert_messageOf([&] { detectorA.process(imageA, graph, found); });
  };
  vtp_LocalTopologyDetector detector = localDetector();
  EXPECT_THAT(messageOf(detector, eim_FloatImage()), HasSubstr("imageA (eim_FloatImage) must be eim_ByteImage"));
  detector.cropDistanceE->set(LEFT_EYE, 9, 40);
  EXPECT_THAT(messageOf(detector, image), HasSubstr("no distance between its nodes 0 and 9"));
  detector = localDetector();
  detector.sequenceE->append(ebs_StringObj("start again"));
  EXPECT_THAT(messageOf(detector, image), HasSubstr("invalid command 'start again'"));
  detector = localDetector();
  detector.sequenceE->append(graph);
  EXPECT_THAT(messageOf(detector, image), HasSubstr("invalid object in sequence 'egp_SpatialGraph'"));

  vtp_Detection detection;
  detection.setIds({LEFT_EYE, LEFT_MOUTH});
  EXPECT_THAT(ert_messageOf([&] { detectorE.process(image, graph, detection); }),
              HasSubstr("node id '4' not part of topology"));
  detectorE.refDistanceE.valueE = 0;
  EXPECT_THAT(ert_messageOf([&] { detectorE.process(image, graph, detection); }),
              HasSubstr("no distance between its nodes 0 and 1"));

  vin_RlinActInt8Layer narrow;
  narrow.rAreaE = {2, 5};
  detectorE.netE = narrow;
  EXPECT_THAT(ert_messageOf([&] { ebs_objectFrom(ebs_streamOf(detectorE, esm_IO_BINARY)); }),
              HasSubstr("3 ids have 2 channels"));
}

}  // namespace
