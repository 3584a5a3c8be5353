#pragma once

#include <algorithm>
#include <fstream>
#include <string>
#include <vector>

#include "network_detectors/vin/Net.h"

// For tests and benchmarks: images of handwritten digits and a network that names them (digits/train.py).

struct vin_TestDigit {
  vin_Image image;
  ets_FloatVec expected;  // how much the trainer takes it for 0 to 9
};

inline vin_NetStack vin_testNetwork() {
  vin_NetStack network;
  network.readFile(DIGIT_TEST_DATA "/network.txt");
  return network;
}

inline std::vector<vin_TestDigit> vin_testDigits() {
  std::ifstream file(DIGIT_TEST_DATA "/images.txt");
  std::vector<vin_TestDigit> digits;
  std::string pixels;
  std::getline(file, pixels);  // a comment
  while (file >> pixels) {
    vin_TestDigit& digit = digits.emplace_back();
    digit.image.size(8, 8);
    std::transform(pixels.begin(), pixels.end(), digit.image.begin(), [](char pixel) { return (pixel - 'a') / 16.0f; });
    digit.expected.size(10);
    for (float& answer : digit.expected) file >> answer;
  }
  return digits;
}
