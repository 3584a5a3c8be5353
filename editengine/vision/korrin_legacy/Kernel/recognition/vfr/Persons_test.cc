#include "cues/evc/CompactCue.h"
#include "foundation/ebs/Math.h"
#include "recognition/vfr/Converters.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfr/Relators.h"
#include "recognition/vfr/SowGrowClusterers.h"
#include "recognition/vfr/TestFace.h"
#include "recognition/vfr/VectorCreators.h"

namespace {

// A small model of recognition: from faces in pictures to templates, what compares them, and what groups them.
class Persons : public testing::Test {
 protected:
  Persons() {
    vfr_initLib();
    vfr_HighResFeatureVectorCreator creator;
    creator.refGraphE = vfr_testReference();
    creator.eyeDistanceE = 36;
    creator.patchWidthE = 32;
    creator.patchBitE = -1;
    converterE.featureVectorCreatorE = creator;
    converterE.fermiCenterE = 0.9f;
    converterE.fermiFactorE = 30;
    relatorE.relatorRefE = evc_CompactCueRelator();
    relatorE.clustererRefE = vfr_SowGrowClusterer();
  }

  ebs_ObjectRef cueOf(const vfr_TestFace& faceA) const {
    return ebs_ObjectRef(converterE.in(vfr_testCarrier(faceA)).out().object<evc_IdCue>(epi_MAIN_VISUAL_CUE).cue());
  }

  // The small pictures show faces at the same place. They are enlarged by 4.
  static std::vector<vfr_TestFace> faces() {
    const egp_SpatialGraph landmarks =
        egp_testGraph({{6.3f, 8.3f, 0}, {15.3f, 8, 0}, {10.5f, 14, 0}, {6.8f, 17.5f, 0}, {15, 17, 0}}, 0);
    std::vector<vfr_TestFace> faces;
    for (const eim_ByteImage& crop : vlf_testCrops()) {
      if (faces.size() == 100) break;
      ets_Float2DAlt alt;
      alt.setScaling(4, {0, 0});
      vfr_TestFace face("astronaut");
      eim_filterWarp(face.image, crop, alt, 100, 100, 3, true);
      face.graph = landmarks;
      face.graph.mapXY(alt);
      faces.push_back(face);
    }
    return faces;
  }

  // The same face in another picture: turned, larger or smaller, with other light and noise.
  vfr_TestFace varied(const vfr_TestFace& faceA) {
    const ets_Float2DVec center = faceA.graph.center().xy();
    ets_Float2DAlt alt, scaling, shift;
    alt.rotation(random() - 0.5f, center);
    scaling.setScaling(0.8f + random(), center);
    shift.vecE = ets_Float2DVec(100, 100) - center;
    alt = shift * scaling * alt;
    vfr_TestFace face = faceA;
    eim_filterWarp(face.image, faceA.image, alt, 200, 200, 3, true);
    face.graph.mapXY(alt);
    const float contrast = 0.6f + 0.3f * random();
    for (uint8& pixel : face.image) pixel = uint8(contrast * pixel + 20 * random());
    return face;
  }

  float random() { return ((seedE = ebs_randomInt(seedE)) >> 8) / 16777216.0f; }

  vfr_AdvancedConverter converterE;
  vfr_SdkRelator relatorE;
  uint32 seedE = 1;
};

TEST_F(Persons, AreKnownAgain) {
  ebs_ObjectArrOf<evc_Cue> cues;
  for (const vfr_TestFace& face : faces()) cues.append(cueOf(face).object<evc_Cue>());
  float most = 0;  // of two persons
  for (int32 i = 0; i < cues.size(); ++i) {
    for (int32 j = 0; j < i; ++j) most = std::max(most, relatorE.sim(cues[i], cues[j]));
  }
  const vfr_TestFace face("astronaut");
  const ebs_ObjectRef cue = cueOf(face);
  for (const vfr_TestFace& same : {face.turned(), varied(face), varied(face.turned())}) {
    EXPECT_GT(relatorE.sim(cue.object<evc_Cue>(), cueOf(same).object<evc_Cue>()), most + 0.2f);
  }
}

TEST_F(Persons, AreGrouped) {
  const std::vector<vfr_TestFace> persons = faces();
  ebs_ObjectArrOf<evc_Cue> cues;
  for (int32 i = 0; i < 300; ++i) cues.append(cueOf(varied(persons[i % 20])).object<evc_Cue>());
  ebs_IntArr ids(cues.size());
  ids.fill(-1);
  EXPECT_EQ(relatorE.clusterer()->createClusters(cues.objects(), relatorE, ids), 20);
  for (int32 i = 0; i < ids.size(); ++i) EXPECT_EQ(ids[i], ids[i % 20]) << i;
}

}  // namespace
