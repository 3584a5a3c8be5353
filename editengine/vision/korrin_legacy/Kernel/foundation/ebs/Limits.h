#pragma once

#include "foundation/ert/Types.h"

// The most that a model may ask for. A damaged one could otherwise take all memory, or work for ever.

constexpr int32 ebs_MAX_PIXELS = 1 << 26;  // of a picture that is made for it; of one of floats a quarter
constexpr int32 ebs_MAX_STEPS = 1000;      // of anything that is done again and again
