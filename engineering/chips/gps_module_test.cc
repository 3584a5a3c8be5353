#include "engineering/chips/gps_module.h"

#include <gtest/gtest.h>
#include <math.h>

TEST(GpsModule, ReportsMayHoldAnything) {
  GpsSvStatus status = {};
  status.num_svs = GPS_MAX_SVS + 8;
  const float ratios[] = {35.7f, -5, NAN, INFINITY};
  for (int index = 0; index < 4; ++index) status.sv_list[index].snr = ratios[index];
  std::vector<int> expected(GPS_MAX_SVS);
  expected[0] = 35;
  expected[3] = 255;
  chips::keepReport(status);
  EXPECT_EQ(chips::signalRatios(), expected);
  status.num_svs = -1;
  chips::keepReport(status);
  EXPECT_TRUE(chips::signalRatios().empty());
}
