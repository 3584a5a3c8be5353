#pragma once

#include "mathematics/ets/PointMats.h"

// Tells where a landmark lies from many places that speak for it, each with a weight: their mean and covariance.
struct vtp_Moments {
  // A place that is itself uncertain, such as the expected one, has a variance in each direction.
  void add(double weightA, double xA, double yA, double varianceA = 0) {
    weight += weightA;
    sum += ets_Double2DVec(xA, yA) * weightA;
    squares.xx += weightA * (varianceA + xA * xA);
    squares.yy += weightA * (varianceA + yA * yA);
    squares.xy += weightA * xA * yA;
  }

  // Both are 0 without any weight.
  ets_Double2DVec mean() const { return sum * part(); }
  ets_Double2DMat covariance() const {
    const ets_Double2DVec m = mean();
    const double xy = squares.xy * part() - m.x * m.y;
    return {squares.xx * part() - m.x * m.x, xy, xy, squares.yy * part() - m.y * m.y};
  }

  double weight = 0;

 private:
  double part() const { return weight > 0 ? 1 / weight : 1; }

  ets_Double2DVec sum;
  ets_Double2DMat squares;  // yx is left out
};
