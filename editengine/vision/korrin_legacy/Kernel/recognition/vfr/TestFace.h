#pragma once

#include <gtest/gtest.h>

#include "cues/evc/IdCue.h"
#include "images/eim/FilterWarp.h"
#include "mathematics/egp/TestGraph.h"
#include "patch_detectors/vlf/test_model/Photos.h"
#include "recognition/vcv/Creators.h"
#include "tracking/epi/Module.h"

// For tests: faces in photographs. Their landmarks are the eyes (nodes 0 and 1), the tip of the nose and the corners of
// the mouth.

// A flat face about 0, whose eyes are 42 apart.
inline egp_SpatialGraph vfr_testReference() {
  return egp_testGraph({{-21, -14, 0}, {21, -14, 0}, {0, 8, 0}, {-16, 26, 0}, {16, 26, 0}}, 0);
}

// The same in the middle of a square picture.
inline egp_SpatialGraph vfr_testReference(int32 widthA) {
  egp_SpatialGraph graph = vfr_testReference();
  graph.translate(ets_Float2DVec(widthA / 2, widthA / 2));
  return graph;
}

// The face of the astronaut; of other photographs what stands in its place.
struct vfr_TestFace {
  explicit vfr_TestFace(const char* nameA)
      : image(vlf_testPhoto(nameA)),
        graph(egp_testGraph({{203, 101, 0}, {246, 104, 0}, {224, 125, 0}, {207, 141, 0}, {239, 143, 0}}, 0)) {}

  // Turned by 20 degrees and larger.
  vfr_TestFace turned() const {
    vfr_TestFace face = *this;
    ets_Float2DAlt alt, scaling;
    alt.rotation(0.35f, {225, 120});
    scaling.setScaling(1.7f, {225, 120});
    alt = scaling * alt;
    eim_filterWarp(face.image, image, alt, 512, 512, 3, true);
    face.graph.mapXY(alt);
    return face;
  }

  eim_ByteImage image;
  egp_SpatialGraph graph;
};

inline ets_FloatVec vfr_testVector(const vcv_FeatureVectorCreator& creatorA, const vfr_TestFace& faceA) {
  ets_FloatVec vec;
  creatorA.process(faceA.image, faceA.graph, vec);
  return vec.normalized();
}

inline float vfr_testCosine(const ets_FloatVec& aA, const ets_FloatVec& bA) {
  EXPECT_EQ(aA.size(), bA.size());
  return ebs_dotProduct(aA.data(), bA.data(), std::min(aA.size(), bA.size()));
}

// The vectors of one face in two pictures are alike, those of other pictures are less so.
inline void vfr_expectToKnowTheFace(const vcv_FeatureVectorCreator& creatorA, float sameA = 0.97f, float lessA = 0.1f) {
  SCOPED_TRACE(creatorA.classId().name());
  const vfr_TestFace face("astronaut");
  const ets_FloatVec vec = vfr_testVector(creatorA, face);
  const float same = vfr_testCosine(vec, vfr_testVector(creatorA, face.turned()));
  EXPECT_GT(same, sameA);
  for (const char* const name : {"coffee", "chelsea"}) {
    EXPECT_LT(vfr_testCosine(vec, vfr_testVector(creatorA, vfr_TestFace(name))), same - lessA) << name;
  }
}

inline epi_CommonDCR vfr_testCarrier(const vfr_TestFace& faceA) {
  epi_CommonDCR carrier;
  faceA.image >> carrier;
  carrier.setImageID(4);
  carrier.set(epi_MAIN_SPATIAL_GRAPH, faceA.graph);
  return carrier;
}

// The same for the templates of a converter. Returns that of the face.
inline ebs_ObjectRef vfr_expectTemplatesToKnowTheFace(const epi_Module& converterA, float lessA = 0.03f,
                                                      const evc_Relator* relatorPtrA = nullptr) {
  SCOPED_TRACE(converterA.classId().name());
  const auto cueOf = [&](const vfr_TestFace& faceA) {
    const epi_CommonDCR result = converterA.in(vfr_testCarrier(faceA)).out();
    EXPECT_EQ(result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE).idE, 4);
    return ebs_ObjectRef(result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE).cue());
  };
  const vfr_TestFace face("astronaut");
  const ebs_ObjectRef cue = cueOf(face);
  const auto simTo = [&](const vfr_TestFace& faceA) {
    const ebs_ObjectRef other = cueOf(faceA);
    return relatorPtrA ? relatorPtrA->sim(cue.object<evc_Cue>(), other.object<evc_Cue>())
                       : cue.object<evc_Cue>().sim(other.object<evc_Cue>());
  };
  const float same = simTo(face.turned());
  for (const char* const name : {"coffee", "chelsea"}) EXPECT_GT(same, simTo(vfr_TestFace(name)) + lessA) << name;
  return cue;
}
