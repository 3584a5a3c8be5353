#include "mobiletv/shell/build_time.h"

#include <stdio.h>
#include <string.h>

String build_time_str() {
  static constexpr char kMonths[] = "JanFebMarAprMayJunJulAugSepOctNovDec";
  char month[4] = {};
  int day = 0, year = 0;
  sscanf(__DATE__, "%3s %d %d", month, &day, &year);
  const int number = (strstr(kMonths, month) - kMonths) / 3 + 1;
  char text[32];
  snprintf(text, sizeof text, "%04d-%02d-%02d %s", year, number, day, __TIME__);
  return String() + text;
}
