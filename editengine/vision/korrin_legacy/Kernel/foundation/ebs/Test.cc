#include "foundation/ebs/Test.h"

void ebs_Test::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
}

void ebs_Test::print(const char* formatA, ...) const {
  if (!outPtrE) return;
  va_list args;
  va_start(args, formatA);
  const std::string text = ert_format(formatA, args);
  va_end(args);
  *outPtrE << text.c_str();
  outPtrE->sync();
}
