#pragma once

#include <memory>
#include <type_traits>

// One pass of a parallel loop. Returns 0 or the status of a failure.
using ParallelTask = int (*)(void* user_context, int index, void* data);

// Calls task(user_context, index, data) once for each of `count` indices from `first` on, several at a time, on the
// process-wide workers of the image pipelines and on the calling thread. Returns when all have run, also after a
// failure: 0 when every call returned 0, else the non-zero status that came last. Any thread may call it, a task of
// another loop too.
//
// The environment variable HL_NUM_THREADS (or HL_NUMTHREADS), read at the first loop of the process, says how many
// threads work, the calling one included: 1 to 64, without it one for each processor.
int pipeline_parallel_for(void* user_context, ParallelTask task, int first, int count, void* data);

// The same for a function object: task(index) returns a status or nothing. Tasks share it, and must write disjoint
// data. An exception that leaves one ends the process.
template <class Task>
int ParallelFor(int first, int count, const Task& task) {
  const ParallelTask call = [](void*, int index, void* data) noexcept -> int {
    const Task& task = *static_cast<const Task*>(data);
    if constexpr (std::is_void_v<std::invoke_result_t<const Task&, int>>) {
      task(index);
      return 0;
    } else {
      return task(index);
    }
  };
  return pipeline_parallel_for(nullptr, call, first, count, const_cast<Task*>(std::addressof(task)));
}
