#include "tracking/epi/Library.h"

#include "cues/egc/Library.h"
#include "tracking/epi/DataChannel.h"
#include "tracking/epi/GeneralModule.h"
#include "tracking/epi/ModuleList.h"
#include "tracking/epi/StatusCnv.h"

ebs_Object* epi_create(uint32 classIdA) {
  return ebs_createOneOf<epi_CommonDCR, epi_DataChannel, epi_GeneralModule, epi_ModuleList, epi_StatusCnv,
                         epi_SharedItem, epi_SharedItemManager>("epi", classIdA);
}

void epi_initLib() { static const ebs_Library library("epi", epi_create, {egc_initLib}); }
