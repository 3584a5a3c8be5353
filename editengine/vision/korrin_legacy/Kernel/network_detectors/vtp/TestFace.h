#pragma once

#include "images/eim/ByteImage.h"
#include "network_detectors/vtp/Mesh.h"

// For tests: a face that is the front of an ellipsoid, in the middle of an image of 200 x 200 pixels. Every fourth
// vertex in each direction is a landmark, whose id is its index. The two sides mirror each other.
struct vtp_TestFace {
  static constexpr int32 kImageSize = 200;
  static constexpr int32 kColumns = 25;  // of vertices, and as many rows
  static constexpr float kWidth = 70, kHeight = 90, kDepth = 60;

  vtp_TestFace() {
    constexpr double kStep = 0.11;  // in radians: 76 degrees to each side
    const auto index = [](int32 x, int32 y) { return y * kColumns + x; };
    for (int32 y = 0; y < kColumns; ++y) {
      for (int32 x = 0; x < kColumns; ++x) {
        const double pan = (x - kColumns / 2) * kStep, tilt = (y - kColumns / 2) * kStep;
        mesh.posArrE.append(center() + ets_Float3DVec(kWidth * std::sin(pan) * std::cos(tilt), kHeight * std::sin(tilt),
                                                      -kDepth * std::cos(pan) * std::cos(tilt)));
        mesh.idArrE.append(x % 4 == 0 && y % 4 == 0 ? index(x, y) : -1);
        mesh.symMapE.append(index(kColumns - 1 - x, y));
        if (x == 0 || y == 0) continue;
        mesh.triagArrE.append({index(x - 1, y - 1), index(x, y - 1), index(x - 1, y)});
        mesh.triagArrE.append({index(x, y - 1), index(x, y), index(x - 1, y)});
      }
    }
  }

  static ets_Float3DVec center() { return {kImageSize / 2, kImageSize / 2, 0}; }

  // Calls the function with each pixel of a new image and the normal of the surface there; beside the face that is 0.
  template <class Function>
  static eim_ByteImage paint(Function brightnessA) {
    eim_ByteImage image(kImageSize, kImageSize);
    for (int32 y = 0; y < kImageSize; ++y) {
      for (int32 x = 0; x < kImageSize; ++x) {
        const double u = (x + 0.5 - center().x) / kWidth, v = (y + 0.5 - center().y) / kHeight, w = 1 - u * u - v * v;
        ets_Float3DVec normal;
        if (w > 0) normal = ets_Float3DVec(-u / kWidth, -v / kHeight, std::sqrt(w) / kDepth).normalized();
        image.row(y)[x] = ebs_clampToByte(ebs_toInt32(brightnessA(x, y, normal)));
      }
    }
    return image;
  }

  vtp_Mesh mesh;
};
