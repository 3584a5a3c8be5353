#pragma once

#include <cstdarg>
#include <exception>
#include <string>

#include "foundation/ert/Types.h"

// Every failure in the kernel is an ert_Error, thrown by value and caught by reference. Its text is the class's name, a
// blank, and the formatted reason; by convention the reason begins with the failing function's full signature. Never
// pass a text that was read from a stream as the format.
class ert_Error : public std::exception {
 public:
  ert_Error() = default;
  [[gnu::format(printf, 2, 3)]] explicit ert_Error(const char* formatA, ...);
  ert_Error(const ert_Error&) = default;
  ert_Error& operator=(const ert_Error&) = default;
  // Empties this thread's last message.
  ~ert_Error() override;

  virtual const char* className() const { return "ert_Error"; }
  const char* message() const { return messageE.c_str(); }
  const char* what() const noexcept override { return messageE.c_str(); }

 protected:
  // Called by the constructors of each class, so that className() is that class's own.
  void format(const char* formatA, va_list argsA);

 private:
  std::string messageE;
};

// Declares the error class classA, derived from baseA and built from a format and its arguments.
#define ert_ERROR_CLASS(classA, baseA)                                        \
  class classA : public baseA {                                               \
   public:                                                                    \
    classA() = default;                                                       \
    [[gnu::format(printf, 2, 3)]] explicit classA(const char* formatA, ...) { \
      va_list args;                                                           \
      va_start(args, formatA);                                                \
      format(formatA, args);                                                  \
      va_end(args);                                                           \
    }                                                                         \
    const char* className() const override { return #classA; }                \
  }

// An index or another input outside the range that the operation can handle.
ert_ERROR_CLASS(ert_RangeError, ert_Error);
// An operation that a class declares but does not provide.
ert_ERROR_CLASS(ert_NotImplementedError, ert_Error);

// The text of this thread's last error, cut to 1023 characters; empty once any error has been destroyed.
const char* ert_lastMessage();

// Hands a warning, cut to 1023 characters, to the callback. Without one, as at the start, warnings are dropped.
[[gnu::format(printf, 1, 2)]] void ert_warning(const char* formatA, ...);

// The callback serves the whole process and is called on whichever thread warns.
using ert_WarningCallback = void (*)(const char* warningA);
void ert_setWarningCallback(ert_WarningCallback callbackA);

// The printf-style text, however long.
[[gnu::format(printf, 1, 0)]] std::string ert_format(const char* formatA, va_list argsA);

// The time of day in seconds since the epoch and microseconds; either place may be null. Returns 0 on success.
int32 ert_getTimeOfDay(int64* secondsA, int32* microsecondsA);
