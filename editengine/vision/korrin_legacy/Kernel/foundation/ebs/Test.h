#pragma once

#include "foundation/ebs/Fields.h"
#include "foundation/esm/StreamRefs.h"

// The base of tests that model files hold. They check the objects beside them on the device.
class ebs_Test : public ebs_Object {
  ebs_ABSTRACT_CLASS(ebs_Test);

  ebs_Test() = default;
  ebs_Test(const ebs_Test&) = default;

  void fields(ebs_Fields& fieldsA) override;

  // Throws when the test fails.
  virtual void run() const = 0;

  // Where the test reports: to standard output, another stream, or nowhere when null.
  void setOutput(const ert_TmplPtr<esm_OutStream>& outPtrA) { outPtrE = outPtrA; }
  [[gnu::format(printf, 2, 3)]] void print(const char* formatA, ...) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }

 private:
  ert_TmplPtr<esm_OutStream> outPtrE = ert_make<esm_OutStreamRef>(1);
};
