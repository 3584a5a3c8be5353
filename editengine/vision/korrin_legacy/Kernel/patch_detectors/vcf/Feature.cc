/*
 * Streams the settings and opinions of color cascades; poseFields and verdictFields handle what
 * they share with vlf.
 */
#include "patch_detectors/vcf/Feature.h"

void vcf_Specs::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  poseFields(fieldsA);
  fieldsA.label("color format = ");
  // Text may give the format by name; a number falls through to value below, which also does the
  // writing.
  if (fieldsA.reading() && fieldsA.isText()) {
    for (const auto& [name, format] : {std::pair("vcf_YRGB", vcf_YRGB), std::pair("vcf_YUV0", vcf_YUV0)}) {
      if (!fieldsA.in().check(name)) continue;
      colorFormatE = format;
      return;
    }
  }
  fieldsA.value(colorFormatE).text("\n");
}

void vcf_Opinion::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  verdictFields(fieldsA);
}
