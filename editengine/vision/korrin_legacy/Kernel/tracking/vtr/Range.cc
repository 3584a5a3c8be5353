#include "tracking/vtr/Range.h"

void vtr_Range::fields(ebs_Fields& fieldsA) {
  if (fieldsA.reading() && fieldsA.isText() && fieldsA.in().check("[")) {
    fieldsA.value(minE).text(",").value(maxE).text("]");
    return;
  }
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("min = ", minE);
  fieldsA("max = ", maxE);
}
