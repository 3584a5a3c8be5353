#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "foundation/ebs/ObjectTest.h"
#include "mathematics/egp/SpatialGraph.h"
#include "patch_detectors/vlf/test_model/Portrait.h"

// For tests: texts of models that find a face or its eyes, on published cascades.
namespace vpf_models {

using namespace vlf_portrait;

inline const std::string kCascades = FACE_TEST_DATA "/cascades/";
inline const std::string kFace = "\"" + kCascades + "frontalface_alt_patch.txt\"";
inline const std::string kEye = "\"" + kCascades + "eye_patch.txt\"";
// The landmarks of kFace.
inline const std::string kEyes = "\"" + kCascades + "eyes.txt\"";

inline std::string detector(const std::string& featureA, const char* classA = "vpf_SatDetector") {
  return std::string(classA) +
         " 1.06 patch width = -1 patch height = -1 min def scale = 3.4 max def scale = -1 scale step = 1.1 "
         "overlap thr = 0.5 border width = 0 border height = 0 ref graph = " +
         kEyes + " ref id 1 = 0 ref id 2 = 1 hit limit = 10 feature = " + featureA +
         " compact features = false min contrast = 5 ";
}

inline std::string pyramidFeature(const std::string& mainA) {
  return "vpf_PyramidSatFeature 1.02 pre scan stride = 1 pre scan activity = 0 pre feature ref = NULL "
         "main feature ref = " +
         mainA + " main pose list = ets_Float3DVecArr ( ( 0, 0, 0 ) ) main graph list = ebs_ObjectList " + kEyes +
         " end_of_list main weight arr = ebs_FloatArr ( 1 ) ";
}

inline std::string poseFeature(const std::string& pyramidFeaturesA) {
  egp_SpatialGraph eyes;
  eyes.readFile((kCascades + "eyes.txt").c_str());
  return "vpf_PoseFeature 1.02 pyramid feature list = ebs_ObjectList " + pyramidFeaturesA +
         "end_of_list roll estimator ref = NULL ref id 1 = 0 ref id 2 = 1 ref graph = " +
         ebs_streamOf(eyes, esm_IO_TEXT) + " hit limit = 10 mirror X flag = false ref distance scale factor = 1 ";
}

// A vpf_LocalDetector with the cascade for eyes at each node.
inline const std::string kRefGraph =
    "egp_SpatialGraph 1.01 raw tag = \"\" spatial tag = \"\" "
    "principal mat = ets_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) ) "
    "nodes: id = 0 bf = 0X80000000 pos = ( 0, 0, 0 ) id = 1 bf = 0X80000000 pos = ( 40, 0, 0 ) end_of_nodes "
    "edges: end_of_edges ";
inline const std::string kLeft = "\"left\" \"l\" \"\" ( 0, 0 ) ", kRight = "\"right\" \"r\" \"\" ( 40, 0 ) ";
inline const std::string kSettings =
    "weighted position = true reset undetected positions = false keep input nodes = true compact features = false "
    "min contrast = 5 ";

inline std::string localDetector(const std::vector<std::string>& nodesA) {
  std::string features, nodes;
  for (const std::string& node : nodesA) {
    features += kEye + " ";
    nodes += node;
  }
  return "vpf_LocalDetector 1.03 patch width = 20 patch height = 20 scan width = 24 scan height = 24 "
         "interpolated warping = true warp scale threshold = 2 ref graph = " +
         kRefGraph + "feature arr = ebs_ObjectArr { " + features +
         "} outlier distance = 5 shape map = NULL nodes = " + std::to_string(nodesA.size()) + " " + nodes + kSettings +
         "ref pose = ( 0, 0, 0 ) ";
}

}  // namespace vpf_models
