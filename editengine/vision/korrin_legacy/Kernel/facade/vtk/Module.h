#pragma once

#include "facade/vtk/DCR.h"
#include "tracking/epi/Module.h"

// A trained module of the kernel, such as a face detector. Each operation throws a vtk_Error when it fails. A module
// belongs to one thread.
class vtk_Module {
 public:
  virtual ~vtk_Module() = default;

  // The kernel's own module; throws when there is none.
  virtual epi_Module& module() = 0;
  virtual const epi_Module& module() const = 0;

  // Hands a carrier to the module, and takes the next result. A face detector gives its faces one after the other; then
  // the carrier is not approved.
  virtual void in(const vtk_DCR& dcrA) const;
  virtual vtk_DCR out() const;

  // Steers the module with a command that it knows. What the arguments and the result point to, each command defines.
  const void* execute(const char* nameA, const void* argPtrA);
  bool canExecute(const char* nameA) const;
};

// A module read from a model file that the caller has in memory. A copy is independent.
class vtk_GeneralModule : public vtk_Module {
 public:
  // Text or binary. The buffer is the caller's and only used during the call. After a failure there is no module, even
  // if there was one before.
  void read(const void* bufferPtrA, uint32 bufferSizeA);

  epi_Module& module() override;
  const epi_Module& module() const override;
  void in(const vtk_DCR& dcrA) const override;
  vtk_DCR out() const override;

 private:
  ebs_ObjectRef moduleE;  // an epi_Module
};

// Compares face templates. It is read as a module is.
class vtk_Relator {
 public:
  void read(const void* bufferPtrA, uint32 bufferSizeA);

 private:
  ebs_ObjectRef relatorE;  // an evc_Relator
};

// carrier >> module >> ... hands the carrier to the module.
inline vtk_Module& operator>>(const vtk_DCR& dcrA, vtk_Module& moduleA) {
  moduleA.in(dcrA);
  return moduleA;
}
