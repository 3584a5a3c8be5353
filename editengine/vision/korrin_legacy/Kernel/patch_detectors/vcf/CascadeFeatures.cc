/*
 * Reads and writes the atoms of the color cascades and the rect cascade built of them, with one
 * function for both directions so that the order of fields cannot differ. An atom's grid comes
 * first, then what its kind adds. A cascade is checked as a whole once it has been read.
 */
#include "patch_detectors/vcf/CascadeFeatures.h"

void vcf_RectData::fields(ebs_Fields& fieldsA) {
  gridFields(fieldsA);
  if (fieldsA.isText()) {
    fieldsA.text(" shape = ").value(typeE).text(" color = ");
    colorField<uint32>(fieldsA);
  } else {
    // One byte, with the color in its two lowest bits.
    uint8 type = vcf_SUMS * typeE + colorE;
    // Shape 3 with color 2 makes 14, which the next lines split into 3 and 2 again; when writing,
    // they change nothing.
    fieldsA.value(type);
    typeE = type / vcf_SUMS;
    colorE = type % vcf_SUMS;
  }
  if (typeE >= vlf_CELL_SHAPES) {
    throw ert_Error("%s:\ninvalid type", "bool vcf_RectData::inside( int32 patchWidthA, int32 patchHeightA ) const");
  }
  answerFields(fieldsA);
}

void vcf_QuadData::fields(ebs_Fields& fieldsA) {
  gridFields(fieldsA);
  signFields(fieldsA);
  fieldsA.text("color = ");
  colorField<uint8>(fieldsA);
  fieldsA.text("\n");
  tableFields(fieldsA);
}

void vcf_WaveData::fields(ebs_Fields& fieldsA) {
  gridFields(fieldsA);
  waveFields(fieldsA);
  fieldsA.text("\ncolor = ");
  colorField<uint32>(fieldsA);
}

void vcf_RectFeature::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("patch width =    ", patchWidthE);
  fieldsA("patch height =   ", patchHeightE);
  fieldsA("inv area =       ", invAreaE);
  fieldsA("min variance =   ", minVarianceE);
  fieldsA("stage size arr = ", stageSizeArrE);
  fieldsA("rej thr arr =    ", rejThrArrE);
  lastFields(fieldsA, "fpr arr = ", "specs =   ");
  // Has to come last, because it compares the atoms with the patch size read above.
  if (fieldsA.reading()) checkIntegrity();
}
