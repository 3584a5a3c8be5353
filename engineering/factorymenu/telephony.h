#pragma once

#include "engineering/factorymenu/verdict.h"

// Tests of the SIM cards and the telephone.
namespace factorymenu {

// Without a screen, for the automatic runs.
Verdict test_sim_pretest();
Verdict test_simcard_start();
Verdict test_tel_start();

}  // namespace factorymenu
