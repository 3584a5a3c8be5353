#include "editing/mobile/timer_util.h"

#include <stdint.h>

#include "base/log_message.h"

namespace lumora_editing_mobile {

StageTimerSet::StageTimerSet(std::string name, int pixel_count) : name_(std::move(name)), pixel_count_(pixel_count) {
  timer_.Start();
}

void StageTimerSet::AddTiming(std::string category, std::string name, double seconds) {
  timings_.push_back({std::move(category), std::move(name), seconds});
}

void StageTimerSet::Report() {
  timer_.Stop();
  const double megapixels = static_cast<uint32_t>(pixel_count_) >> 20;
  for (const StageTiming& timing : timings_) {
    LOG(INFO) << name_ << " " << timing.category << " " << timing.name << " took " << timing.seconds << "s, "
              << megapixels / timing.seconds << " MPix/s";
  }
  const double total = timer_.ElapsedSeconds();
  LOG(INFO) << "Total time for " << name_ << " is " << total << " s, " << megapixels / total << " MPix/s";
}

ScopedStageTimer::ScopedStageTimer(StageTimerSet* set, std::string category, std::string name)
    : set_(set), category_(std::move(category)), name_(std::move(name)) {
  if (set_) timer_.Start();
}

ScopedStageTimer::~ScopedStageTimer() {
  if (set_) set_->AddTiming(std::move(category_), std::move(name_), timer_.ElapsedSeconds());
}

}  // namespace lumora_editing_mobile
