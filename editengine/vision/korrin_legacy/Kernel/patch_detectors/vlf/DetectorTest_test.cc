#include "tracking/epi/DetectorTest.h"

#include "foundation/ebs/ObjectTest.h"
#include "images/eim/RGBByteImage.h"
#include "patch_detectors/vlf/Library.h"
#include "tracking/epi/ModuleList.h"

namespace {

using testing::HasSubstr;

ebs_ObjectSet photo(const char* nameA, const ebs_ObjectList& facesA) {
  ebs_ObjectSet set;
  set.create<ebs_StringObj>(0).stringE = ebs_String::fromFormat(FACE_TEST_DATA "/photos/%s.ppm", nameA);
  set.put(9, facesA);
  return set;
}

ebs_ObjectSet face(const egp_SpatialGraph& graphA) {
  ebs_ObjectSet set;
  set.put(2, graphA);
  return set;
}

TEST(DetectorTest, CountsWhatAModelFindsAndMisses) {
  vlf_initLib();
  epi_DetectorTest test;
  test.setOutput({});
  EXPECT_THAT(ert_messageOf([&] { test.run(); }), HasSubstr("void epi_DetectorTest::run() const:\nno module defined"));
  const auto model = ert_make<epi_ModuleList>();
  model->readFile(FACE_TEST_DATA "/assets/face_detection/PFFprec_505_frontalonly.emd");
  test.moduleE.share(model);
  test.minDistanceE = 30;
  test.maxDistanceE = 1000;
  test.graphSimThresholdE = 0.7;

  // The landmarks of the one face there is, as the model itself finds them.
  eim_RGBByteImage portrait;
  portrait.readFile(FACE_TEST_DATA "/photos/astronaut.ppm");
  epi_CommonDCR carrier;
  portrait >> carrier;
  const float range[] = {30, 1000};
  model->execute("set range", range);
  carrier = model->in(carrier).out();
  const egp_SpatialGraph graph = carrier.spatialGraph(epi_MAIN_SPATIAL_GRAPH);
  egp_SpatialGraph elsewhere = graph;
  elsewhere.translate(ets_Float3DVec(100, 0, 0));

  const auto result = [&](std::initializer_list<egp_SpatialGraph> facesA) {
    ebs_ObjectList faces, photos;
    for (const egp_SpatialGraph& found : facesA) faces.append(face(found));
    photos.append(photo("astronaut", faces));
    photos.append(photo("coins", {}));
    test.groundTruthE = photos;
    const auto report = ert_make<esm_OutMemStream>(esm_IO_TEXT);
    test.setOutput(report);
    const std::string message = ert_messageOf([&] { test.run(); });
    return std::string(reinterpret_cast<const char*>(report->data()), report->size()) + message;
  };
  EXPECT_THAT(result({graph}),
              testing::AllOf(HasSubstr("images  = 2\n"), HasSubstr("FPR     = 0 (FP/MPixel)\nFNR     = 0"),
                             testing::EndsWith("no error")));
  EXPECT_THAT(result({graph, elsewhere}), HasSubstr("FNR (0.5) exceeds expected maximum (0)"));
  EXPECT_THAT(result({elsewhere}), HasSubstr("exceeds expected maximum (0)"));
  test.maxFprE = 100;
  EXPECT_THAT(result({elsewhere}), HasSubstr("FNR (1) exceeds expected maximum (0)"));
}

}  // namespace
