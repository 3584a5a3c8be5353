#include "tracking/epi/Library.h"

#include "cues/egc/Library.h"
#include "tracking/epi/AltCnv.h"
#include "tracking/epi/CopyCnv.h"
#include "tracking/epi/CrpRszCnv.h"
#include "tracking/epi/DataChannel.h"
#include "tracking/epi/DetectorTest.h"
#include "tracking/epi/GeneralModule.h"
#include "tracking/epi/GraphCnvs.h"
#include "tracking/epi/ModuleList.h"
#include "tracking/epi/MotionCor.h"
#include "tracking/epi/PoseEst.h"
#include "tracking/epi/SectionCnvs.h"
#include "tracking/epi/StatusCnv.h"
#include "tracking/epi/VisualCueCnv.h"

ebs_Object* epi_create(uint32 classIdA) {
  ebs_Factory factory("epi", classIdA);
  factory.make<epi_AltCnv>();
  factory.make<epi_BckSupCnv>();
  factory.make<epi_CommonDCR>();
  factory.make<epi_CopyCnv>();
  factory.make<epi_CrpRszCnv>();
  factory.make<epi_DataChannel>();
  factory.make<epi_DetectorTest>();
  factory.make<epi_GeneralModule>();
  factory.make<epi_HstEquCnv>();
  factory.make<epi_ModuleList>();
  factory.make<epi_MotionCor>();
  factory.make<epi_MotionCorState>();
  factory.make<epi_PosCorCnv>();
  factory.make<epi_PoseEst>();
  factory.make<epi_SharedItem>();
  factory.make<epi_SharedItemManager>();
  factory.make<epi_SpcGrpCnv>();
  factory.make<epi_StatusCnv>();
  factory.make<epi_VisualCueCnv>();
  return factory.object();
}

void epi_initLib() { static const ebs_Library library("epi", epi_create, {egc_initLib}); }
