#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "foundation/ert/Error.h"

// For tests: the text of the error that the action ends with.
inline std::string ert_messageOf(const std::function<void()>& actionA) {
  try {
    actionA();
  } catch (const ert_Error& error) {
    return error.message();
  }
  return "no error";
}
