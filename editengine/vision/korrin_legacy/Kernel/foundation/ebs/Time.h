#pragma once

#include "foundation/ebs/String.h"

// A time of day, to the millisecond in text, which is in the local time zone: Sat Dec 26 04:07:21.250 +0h 2026
class ebs_Time {
 public:
  // Now.
  ebs_Time();
  explicit ebs_Time(double secondsA) : secondsE(secondsA) {}

  // Since the Unix epoch.
  double seconds() const { return secondsE; }
  // Takes the time from its text form; throws when it has another.
  ebs_Time& time(const char* timeA);
  // With a line feed at the end.
  void toString(ebs_String& stringA) const;

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

 private:
  double secondsE;
};
