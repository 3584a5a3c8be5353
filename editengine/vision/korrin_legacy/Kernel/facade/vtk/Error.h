#pragma once

#include "foundation/ert/Error.h"

// What every failure of the facade throws. Its text names the operation and ends with what the kernel said.
ert_ERROR_CLASS(vtk_Error, ert_Error);

// For the facade's own operations: runs one and turns a kernel error into a vtk_Error, whose text is the format filled
// with the operation's signature and the kernel's message.
template <class Operation>
decltype(auto) vtk_guard(const char* signatureA, const Operation& operationA, const char* formatA = "%s:\n%s") {
  try {
    return operationA();
  } catch (const vtk_Error&) {
    throw;
  } catch (const ert_Error& error) {
    throw vtk_Error(formatA, signatureA, error.message());
  }
}
