#include "recognition/vfr/JetAmplitudes.h"

#include "cues/egc/JetArrays.h"

ets_FloatVec vfr_jetAmplitudes(const eim_Image& imageA, const egc_GaborParam& gaborParamA, const ege_Cluster2D& placesA,
                               egc_APhSpcCueImg& cueImageA) {
  cueImageA.setImage(imageA, gaborParamA);
  egc_AbsHomCueArr jets;
  cueImageA.extractCues(placesA, jets);
  ets_FloatVec amplitudes(jets.size() * jets.jetSize());
  std::copy_n(jets.jet(0), amplitudes.size(), amplitudes.begin());
  return amplitudes;
}
