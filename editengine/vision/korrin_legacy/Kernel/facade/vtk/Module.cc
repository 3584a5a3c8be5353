#include "facade/vtk/Module.h"

#include <cstring>

#include "cues/evc/Cue.h"
#include "foundation/esm/MemStreams.h"

namespace {

const char* className(const ebs_ObjectRef& refA) { return refA ? refA->classId().name() : "NULL"; }

}  // namespace

void vtk_Module::in(const vtk_DCR&) const {
  throw vtk_Error("void vtk_Module::in( const vtk_DCR& dcrA ) const: function is not available");
}

vtk_DCR vtk_Module::out() const { throw vtk_Error("vtk_DCR vtk_Module::out() const: function is not available"); }

const void* vtk_Module::execute(const char* nameA, const void* argPtrA) {
  return vtk_guard("void* vtk_Module::execute( const char* nameA, const void* argPtrA )",
                   [&] { return module().execute(nameA, argPtrA); });
}

bool vtk_Module::canExecute(const char* nameA) const {
  return vtk_guard("bool vtk_Module::canExecute( const char* nameA ) const",
                   [&] { return module().canExecute(nameA); });
}

void vtk_GeneralModule::read(const void* bufferPtrA, uint32 bufferSizeA) {
  constexpr char kSignature[] = "void vtk_GeneralModule::read( void* bufferPtrA, uint32 bufferSizeA )";
  moduleE.release();
  ebs_ObjectRef object;
  vtk_guard(
      kSignature,
      [&] {
        esm_InMemStream in(bufferPtrA, bufferSizeA, esm_IO_DETECT);
        object.read(in);
      },
      "Error in %s:\nReading memory buffer\n%s");
  if (!dynamic_cast<epi_Module*>(object.ptr())) {
    throw vtk_Error("%s: invalid object '%s' in memory buffer", kSignature, className(object));
  }
  moduleE = std::move(object);
}

epi_Module& vtk_GeneralModule::module() {
  if (moduleE) return moduleE.object<epi_Module>();
  throw vtk_Error("epi_Module& vtk_GeneralModule::module(): module is not loaded");
}

const epi_Module& vtk_GeneralModule::module() const {
  if (moduleE) return moduleE.object<epi_Module>();
  throw vtk_Error("const epi_Module& vtk_GeneralModule::module() const: module is not loaded");
}

void vtk_GeneralModule::in(const vtk_DCR& dcrA) const {
  constexpr char kSignature[] = "void vtk_GeneralModule::in( const vtk_DCR& dcrA ) const";
  vtk_guard(kSignature, [&] {
    try {
      module().in(dcrA.dcr());
    } catch (const ert_Error& error) {
      if (!std::strstr(error.message(), "Color image required")) throw;
      throw vtk_Error(
          "%s:\nThis module requires a color image.\nUse function vtk_DCR::readImage or vtk_DCR::putImage with type "
          "vtk_RGB_BYTE.\nIf your original image is monochrome, pass same values as RGB.\n\nOriginal Error: %s",
          kSignature, error.message());
    }
  });
}

vtk_DCR vtk_GeneralModule::out() const {
  return vtk_guard("vtk_DCR vtk_GeneralModule::out() const", [&] { return vtk_DCR(module().out()); });
}

void vtk_Relator::read(const void* bufferPtrA, uint32 bufferSizeA) {
  constexpr char kSignature[] = "void vtk_Relator::read( void* bufferPtrA, uint32 bufferSizeA )";
  relatorE.release();
  vtk_guard(kSignature, [&] {
    esm_InMemStream in(bufferPtrA, bufferSizeA, esm_IO_DETECT);
    const std::string name = ebs_ClassId().peek(in).name();
    const char* const retired = name == "vfr_SowGrowClusterRelator"    ? "RELstd_100"
                                : name == "vfr_AdvancedSowGrowRelator" ? "RELstd_101"
                                                                       : nullptr;
    if (retired) {
      throw vtk_Error("%s:\nSince SDK version 1.5.2 %s must be replaced by RELstd_102!\n", kSignature, retired);
    }
    ebs_ObjectRef object;
    object.read(in);
    if (!dynamic_cast<evc_Relator*>(object.ptr())) {
      throw vtk_Error("%s:\ninvalid relator module '%s'", kSignature, className(object));
    }
    relatorE = std::move(object);
  });
}
