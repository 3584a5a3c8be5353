#pragma once

#include <hardware/gps.h>

#include <vector>

// What the satellite receiver's module asks of the program that loads it, and how its reports are read.
namespace chips {

// Runs the function on a thread of its own with that name: the module's create_thread.
pthread_t createThread(const char* name, void (*start)(void*), void* argument);

// Keeps the module's report, which may come at any time, also while the module starts or stops. Without one, forgets
// the last.
void keepReport(const GpsSvStatus& status = {});

// The signal-to-noise ratio of each satellite in the report, in whole dB from 0 to 255.
std::vector<int> signalRatios();

}  // namespace chips
