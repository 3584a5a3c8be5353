#include "patch_detectors/vpf/LocalScanner.h"

void vpf_LocalScanner::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch width =  ", patchWidthE);
  fieldsA("patch height = ", patchHeightE);
}
