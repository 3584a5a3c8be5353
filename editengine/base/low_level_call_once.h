#pragma once

#include <stdint.h>

#include <atomic>

// Says whether an initialiser has run. Starts as 0 and only moves forwards.
using OnceWord = std::atomic<uint32_t>;

// Runs initializer(argument) exactly once for each word, however many threads call at the same time. Every call returns
// only after the initialiser has finished, and sees all that it wrote.
void LowLevelCallOnce(OnceWord* word, void (*initializer)(void*), void* argument);
