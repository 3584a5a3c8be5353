#pragma once

#include "images/eim/FloatImage.h"

// What a patch of an image needs before the Fourier transform tells its frequencies. Patch detectors and the templates
// of faces use it.

// Fades the patch to its mean outside a disc, so that its sides add no frequencies of their own.
void vfr_windowPatch(eim_FloatImage& patchA);
// Mean 0 and standard deviation 1. A flat patch becomes 0.
void vfr_normalizePatch(eim_FloatImage& patchA);
