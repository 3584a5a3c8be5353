#pragma once

#include "cues/egc/GaborParam.h"

// A new transform that makes images of such cues. The precision chooses between speed and exactness:
//                0                            1                       2                        others
//   egc_AbsCue   egc_AbsPyrTrf                egc_AbsHomTrf           egc_AbsPyrTrf, between   egc_APhSpcTrf
//                                                                     pixels too
//   egc_APhCue   egc_APhPyrTrf                egc_APhHomTrf           egc_APhSpcTrf            egc_APhSpcTrf
// Throws for cues of other classes.
ebs_ObjectPtr egc_createTrafo(const ebs_ClassId& cueCidA, const egc_GaborParam& gaborParamA, int32 precisionA);
