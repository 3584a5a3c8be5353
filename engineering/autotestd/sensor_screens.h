#pragma once

// The sensor tests that the operator performs. They take 20 s, unless a key ends them, and give a verdict of
// test_results.h: the operator's, or else what the sensors have shown.
namespace autotestd {

int test_gsensor_start();  // every axis has to feel gravity
int test_lsensor_start();  // a hand over the light and the proximity sensor

}  // namespace autotestd
