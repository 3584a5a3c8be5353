#include "foundation/ebs/BoxedValues.h"

#include "foundation/ebs/Number.h"

bool ebs_Int64Obj::convertFrom(const ebs_Object& objectA) {
  if (const auto* const intObj = dynamic_cast<const ebs_IntObj*>(&objectA)) {
    valueE = intObj->valueE;
  } else if (const auto* const floatObj = dynamic_cast<const ebs_FloatObj*>(&objectA)) {
    valueE = ebs_toInt64(floatObj->valueE);
  } else {
    return false;
  }
  return true;
}
