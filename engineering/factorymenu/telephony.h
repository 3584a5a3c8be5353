#pragma once

// Tests of the SIM cards and the telephone. Items show a screen of their own, record their result and return the
// verdict. They run on the menu's thread.
namespace factorymenu {

// Without a screen, for the automatic runs.
int test_sim_pretest();
int test_simcard_start();
int test_tel_start();

}  // namespace factorymenu
