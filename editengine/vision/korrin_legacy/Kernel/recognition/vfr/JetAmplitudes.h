#pragma once

#include "cues/egc/SpcCueImage.h"

// The amplitudes of the Gabor jets at some places of a picture, one jet behind the other. The picture's sides must be
// divisible by 8. The caller keeps the cue image: it holds the wavelets for the next picture.
ets_FloatVec vfr_jetAmplitudes(const eim_Image& imageA, const egc_GaborParam& gaborParamA, const ege_Cluster2D& placesA,
                               egc_APhSpcCueImg& cueImageA);
