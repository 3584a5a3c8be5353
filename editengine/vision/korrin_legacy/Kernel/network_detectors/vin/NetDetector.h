#pragma once

#include "network_detectors/vin/Net.h"
#include "network_detectors/vtp/Detection.h"
#include "tracking/vde/Pose.h"
#include "tracking/vde/RefDistance.h"

// What turns a picture into the input of an 8-bit network, and its output into landmarks.
struct vin_NetDetector {
  // The block of the sample as codes from -128 to 127, which stand for -1 to 1. Returns fImageA.
  static vin_Int8Image& createFImage(const eim_ByteImage& sampleA, int32 xOffsA, int32 yOffsA,
                                     const vin_ImageSize& sizeA, vin_Int8Image& fImageA);

  // Takes one of the channels of mapA for a heat map, whose cells weigh nothing up to zeroActA and 9/16 at oneActA.
  // Beside them counts a prior, with a position, a weight and a variance. Gives the mean position and its information
  // matrix as ( Ixx, Iyy, Ixy ), both in cells and each unless null, and returns the sum of all weights.
  static float estimatePosition(const vin_Int8Image& mapA, int32 channelsA, int32 channelA,
                                const ets_Float2DVec& priorA, float zeroActA, float oneActA, float priorWeightA,
                                float priorVarianceA, float precisionA, ets_Float2DVec* positionPtrA,
                                ets_Float3DVec* informationPtrA);
};

// Finds landmarks with an 8-bit network: it sees the face upright and in a certain size, and answers with a heat map
// for each landmark.
//
// Also takes an ebs_ObjectSSet with new values for "input std dev", "input activity", "precision" or "allow mirroring".
class vin_Int8NetDetector : public vtp_Detector {
  ebs_CLASS(vin_Int8NetDetector);

  void fields(ebs_Fields& fieldsA) override;

  bool allowMirroring() const override { return allowMirroringE; }
  // Returns the sum of all weights in all heat maps.
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA, vtp_Detection& detectionA) const override;

  int32 nodes() const { return idArrE.size(); }
  int32 nodeId(int32 indexA) const { return idArrE[indexA]; }

  // Makes the picture of the face that the network sees, with the landmarks where clusterA expects them. The matrix
  // changes the reference model in the image plane. Returns the way from the image to the sample.
  ets_Float2DAlt createSample(const eim_Image& imageA, const egp_SpatialGraph& graphA, const vin_ImageSize& sizeA,
                              const ets_Float2DMat& matA, eim_ByteImage& sampleA, ege_Cluster2D& clusterA) const;

  ebs_String nameE;
  ebs_RefTo<vde_PoseEstimator> poseEstimatorE;  // none: the graph tells its pose
  ebs_RefTo<egp_SpatialGraph> refGraphE;        // the landmarks of a face that looks straight ahead, in 3-D
  vde_RefDistance refDistanceE;                 // in the sample
  ebs_RefTo<vin_Int8Net> netE;
  float oneActE = 0.6f;
  float zeroActE = -0.6f;
  // For each heat map its landmark, and the way to it from the sample.
  ebs_IntArr idArrE;
  ebs_ObjectArrOf<ets_Float2DAlt> altArrE;
  // The prior at the expected position: its deviation in cells, and its weight.
  float inputStdDevE = 1;
  float inputActivityE = 1;
  float precisionE = 1;  // multiplies the information
  bool allowMirroringE = false;

 protected:
  bool convertFrom(const ebs_Object& objectA) override;
};
