#pragma once

#include "foundation/ert/Types.h"

// The limits of what a model may ask for. A damaged one could otherwise take all memory, or work for ever.

constexpr int32 ebs_MAX_PIXELS = 1 << 26;     // of a picture that is made for it; of one of floats a quarter
constexpr int32 ebs_MAX_STEPS = 1000;         // of anything that is done again and again
constexpr int32 ebs_MAX_OBJECTS = 3000;       // in a picture, more than any crowd has; others look at each more closely
constexpr float ebs_MIN_SCALE_STEP = 1.002f;  // from one scale at which a picture is searched to the next
