#pragma once

#include <utility>

#include "base/log_message.h"

// A piece of work for later, usually on another thread.
class Closure {
 public:
  virtual ~Closure() = default;
  virtual bool IsRepeatable() const { return false; }
  // Ends the process when the closure may run only once.
  virtual void CheckIsRepeatable() const {}
  virtual void Run() = 0;
};

namespace internal {

// Deletes itself after its one run.
template <class Work>
class OneShotClosure : public Closure {
 public:
  explicit OneShotClosure(Work work) : work_(std::move(work)) {}

  void CheckIsRepeatable() const override {
    LOG(FATAL) << "A Closure made with NewCallback() is not a repeatable callback!";
  }
  void Run() override {
    work_();
    delete this;
  }

 private:
  Work work_;
};

}  // namespace internal

// A closure that calls (object->*method)(arguments...) once and then deletes itself. It keeps a copy of each argument;
// `object` must still exist when it runs.
template <class Object, class Method, class... Arguments>
Closure* NewCallback(Object* object, Method method, Arguments... arguments) {
  auto work = [=]() mutable { (object->*method)(arguments...); };
  return new internal::OneShotClosure<decltype(work)>(std::move(work));
}
