#include "cues/egc/GraphTrainParam.h"

void egc_TrainDataParam::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("image width =  ", imageWidthE);
  fieldsA("image height = ", imageHeightE);
  fieldsA("gt alt type =  ", gtAltTypeE);
  fieldsA("pg alt type =  ", pgAltTypeE);
  fieldsA("pg rbf type =  ", pgRbfTypeE);
  fieldsA("scale factor = ", scaleFactorE);
  fieldsA("gabor param =  ", gaborParamE);
}

void egc_NetGraphTrainParam::fields(ebs_Fields& fieldsA) {
  evc_GraphTrainParam::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA("train data param = ", trainDataParamE);
  fieldsA("activity scheme =  ", activitySchemeE);
  fieldsA("train param =      ", trainParamE);
  fieldsA("learn param =      ", learnParamE);
  fieldsA("raw node net =     ", rawNodeNetE);
}
