#pragma once

#include "foundation/ebs/Fields.h"

// The version record, at present 1.01, of the classes whose binary streams of version 1.00 hold it twice.
inline void vtr_version(ebs_Fields& fieldsA, const ebs_ClassId& cidA) {
  fieldsA.version(101, cidA);
  if (fieldsA.reading() && !fieldsA.isText() && fieldsA.version() == 100) fieldsA.version(101, cidA);
}
