#include "foundation/ebs/Time.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ctime>

#include "foundation/ebs/Number.h"

ebs_Time::ebs_Time() {
  int64 seconds = 0;
  int32 microseconds = 0;
  ert_getTimeOfDay(&seconds, &microseconds);
  secondsE = static_cast<double>(seconds) + microseconds / 1e6;
}

// The characters have fixed places:
//   Sat Dec 26 04:07:21.250 +0h 2026
//   0   4   8  11       20  24  28
ebs_Time& ebs_Time::time(const char* timeA) {
  constexpr char kSignature[] = "ebs_Time& ebs_Time::time( const char* timeA )";
  constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                     "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const ebs_String text = timeA;
  if (text.length() < 32) throw ert_Error("%s: '%s' is too short", kSignature, timeA);
  const auto number = [&text](int32 positionA, int32 lengthA) { return text.subString(positionA, lengthA).toInt32(); };

  const auto* const month = std::find(std::begin(kMonths), std::end(kMonths), text.subString(4, 3));
  if (month == std::end(kMonths)) throw ert_Error("%s: could not parse month of '%s'", kSignature, timeA);
  const ert_String daylightSaving = text.subString(24, 3);
  if (daylightSaving != "+0h" && daylightSaving != "+1h") {
    throw ert_Error("%s: could not parse daylight savings time indicator of '%s'", kSignature, timeA);
  }
  tm fields = {};
  fields.tm_mon = static_cast<int>(month - kMonths);
  fields.tm_mday = number(8, 2);
  fields.tm_hour = number(11, 2);
  fields.tm_min = number(14, 2);
  fields.tm_sec = number(17, 2);
  fields.tm_year = number(28, 4) - 1900;
  fields.tm_isdst = daylightSaving == "+1h";
  secondsE = static_cast<double>(mktime(&fields)) + number(20, 3) / 1000.0;
  return *this;
}

void ebs_Time::toString(ebs_String& stringA) const {
  const int64 milliseconds = ebs_toInt64(std::floor(secondsE * 1000 + 0.5));
  const time_t seconds = static_cast<time_t>(std::floor(milliseconds / 1000.0));
  char date[64];
  tm fields = {};
  if (!localtime_r(&seconds, &fields) || !asctime_r(&fields, date)) {
    stringA.format("time expression '%lli seconds' cannot be converted to a date", static_cast<long long>(seconds));
    return;
  }
  stringA.format("%.19s.%03i +%1ih %s", date, static_cast<int>(milliseconds - seconds * 1000), fields.tm_isdst,
                 date + 20);
}

esm_OutStream& ebs_Time::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << secondsE;
  ebs_String text;
  toString(text);
  return text.writePlain(outA);
}

esm_InStream& ebs_Time::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> secondsE;
  ebs_String line;
  inA.skipWhiteSpace();
  line.readLine(inA);
  time(line.c_str());
  return inA;
}
