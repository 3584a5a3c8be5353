#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/cycle_timer.h"

namespace lumora_editing_mobile {

struct StageTiming {
  std::string category;
  std::string name;
  double seconds;
};

// Collects how long the stages of one run take. For one thread.
class StageTimerSet {
 public:
  // The total time runs from here.
  StageTimerSet(std::string name, int pixel_count);

  void AddTiming(std::string category, std::string name, double seconds);

  // Ends the total time and writes a line for each stage and one for the total to the log, with the speed in megapixels
  // a second.
  void Report();

 private:
  std::string name_;
  int pixel_count_;
  std::vector<StageTiming> timings_;
  CycleTimer timer_;
};

// Adds the time of its own life to a set, which must outlive it. Without a set it does nothing.
class ScopedStageTimer {
 public:
  ScopedStageTimer(StageTimerSet* set, std::string category, std::string name);
  ~ScopedStageTimer();
  ScopedStageTimer(const ScopedStageTimer&) = delete;
  ScopedStageTimer& operator=(const ScopedStageTimer&) = delete;

 private:
  StageTimerSet* const set_;
  std::string category_;
  std::string name_;
  CycleTimer timer_;
};

}  // namespace lumora_editing_mobile
