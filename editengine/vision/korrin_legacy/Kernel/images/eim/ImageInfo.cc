#include "images/eim/ImageInfo.h"

bool eim_ImageInfo::equals(const ebs_Object& objectA) const {
  const auto* const info = dynamic_cast<const eim_ImageInfo*>(&objectA);
  return info && acquisitionTimeE.seconds() == info->acquisitionTimeE.seconds() && idE == info->idE &&
         sequenceNumberE == info->sequenceNumberE && sequenceCounterE == info->sequenceCounterE &&
         imageNumberE == info->imageNumberE && boundingBoxE == info->boundingBoxE &&
         boundingPolygonE.isEqual(info->boundingPolygonE) && cameraE == info->cameraE && imageTagE == info->imageTagE &&
         principalMatE == info->principalMatE && ebs_almostEqual(confidenceE, info->confidenceE) &&
         backgroundSuppressionE == info->backgroundSuppressionE &&
         histogramEqualizationE == info->histogramEqualizationE;
}

void eim_ImageInfo::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.text("version = ").version(200, staticClassId());
  if (fieldsA.isText()) {
    fieldsA.text("acquisition time = ").value(acquisitionTimeE).text("image tag =        ");
    if (fieldsA.reading()) {
      fieldsA.in().skipBlanks();
      imageTagE.readLine(fieldsA.in());
    } else {
      ebs_String line = imageTagE;
      line.replace("\n", " ");  // which would end the tag
      fieldsA.out() << line.c_str() << "\n";
    }
  } else {
    fieldsA.value(imageTagE).value(acquisitionTimeE);
  }
  fieldsA("id =               ", idE);
  fieldsA("sequence number =  ", sequenceNumberE);
  fieldsA("sequence counter = ", sequenceCounterE);
  fieldsA("image number =     ", imageNumberE);
  fieldsA("bounding box:\n", boundingBoxE);
  fieldsA("bounding polygon =\n", boundingPolygonE);
  fieldsA("camera param:\n", cameraE);
  fieldsA("principal matrix:\n", principalMatE);
  fieldsA("confidence =  ", confidenceE);
  fieldsA("background suppression =  ", backgroundSuppressionE);
  fieldsA("histogram equalization =  ", histogramEqualizationE);
}
