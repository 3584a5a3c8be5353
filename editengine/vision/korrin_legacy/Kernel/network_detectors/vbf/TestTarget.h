#pragma once

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/SpatialGraph.h"
#include "network_detectors/vbf/BitImage.h"
#include "tracking/vde/TestDetector.h"

// For tests: a random patch, and the models that find it.
class vbf_TestTarget {
 public:
  static constexpr int32 kSize = 24;  // of what detectors look at, in the middle of the patch
  static constexpr int32 kMargin = 12;

  explicit vbf_TestTarget(int32 numberA = 1) {
    patchE.rescale(vde_testPatch(numberA, 24), 2 * kMargin + kSize, 2 * kMargin + kSize);
  }

  // Puts the patch into the image. The transform is that of what detectors look at.
  void paste(eim_ByteImage& imageA, const ets_Float2DAlt& toImageA) const {
    const ets_Float2DAlt shift({1, 0, 0, 1}, {-kMargin, -kMargin});
    const ets_Float2DAlt toImage = toImageA * shift, toPatch = toImage.inverse();
    eim_ByteImage warped;
    warped.warp(patchE, toImage, imageA.width(), imageA.height());
    for (int32 i = 0; i < imageA.size(); ++i) {
      const ets_Float2DVec place = toPatch.map(ets_Float2DVec(i % imageA.width(), i / imageA.width()));
      const float last = patchE.width() - 1;
      if (place.x >= 0 && place.y >= 0 && place.x <= last && place.y <= last) imageA[i] = warped[i];
    }
  }

  // A cascade of two stages, both of which count the pixels that differ: a rough one and a strict one.
  std::string feature() const {
    uint32 columns[kSize];
    vbf_BitImage bits;
    bits.create(patchE, bitParamE);
    bits.window(kMargin, kMargin, kMargin + kSize, columns);
    std::string words;
    for (const uint32 column : columns) words += std::to_string(int32(column)) + ", 16777215, ";
    const std::string stage =
        "ebs_ObjectRef to vbf_L01Tld1x1Ftr 1.00 patch width = 24 patch height = 24 data arr = ebs_IntArr ( " + words +
        " ) activity factor = -0.01\n";
    return "vbf_Cascade 1.00 feature arr = ebs_ObjectArr { " + stage + stage +
           "} thr arr = ebs_FloatArr ( -1.4, -1.1 ) info = \"\"\n";
  }

  // A vbf_ScanDetector whose landmarks are two points of the patch.
  std::string detector(const std::string& lastFieldsA = "pre scan stride = 1 pre scan level = 0") const {
    egp_SpatialGraph graph;
    for (const ets_Float2DVec& place : kLandmarks) {
      egp_SpatialNode& node = graph.addNode();
      node.idE = graph.nodeCount() - 1;
      node.posE = ets_Float3DVec(place);
    }
    return "vbf_ScanDetector 1.04 patch width = -1 patch height = -1 min def scale = 1 max def scale = 3 "
           "scale step = 1.07177 overlap thr = 0.25 border width = 6 border height = 8 bit param = ebs_ObjectRef to " +
           ebs_streamOf(bitParamE, esm_IO_TEXT) + " feature = ebs_ObjectRef to " + feature() +
           " ref graph = ebs_ObjectRef to " + ebs_streamOf(graph, esm_IO_TEXT) + "ref id 1 = 0 ref id 2 = 1 " +
           lastFieldsA + " pre filter = false";
  }

  inline static const ets_Float2DVec kLandmarks[] = {{6, 12}, {18, 15}};

  eim_ByteImage patchE;
  vbf_BitParam bitParamE{4, 1};
};
