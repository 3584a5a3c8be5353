#include "recognition/vfs/Library.h"

#include "cues/est/Library.h"
#include "foundation/vbs/Library.h"
#include "recognition/vfs/Relators.h"
#include "recognition/vfs/SclMaps.h"
#include "recognition/vfs/VecMaps.h"
#include "tracking/epi/Library.h"

ebs_Object* vfs_create(uint32 classIdA) {
  ebs_Factory factory("vfs", classIdA);
  factory.make<vfs_AvgSimNormer>();
  factory.make<vfs_BiMap>();
  factory.make<vfs_CascadeMap>();
  factory.make<vfs_DummySimNormer>();
  factory.make<vfs_Hist2DScalarMap>();
  factory.make<vfs_IdentityMap>();
  factory.make<vfs_ImageProjector>();
  factory.make<vfs_KernelMap>();
  factory.make<vfs_KernelScalarMap>();
  factory.make<vfs_L1SimNormer>();
  factory.make<vfs_L2SimNormer>();
  factory.make<vfs_LdpMap>();
  factory.make<vfs_LocalMapArr>();
  factory.make<vfs_MaxQSimNormer>();
  factory.make<vfs_PolarMap>();
  factory.make<vfs_Projector>();
  factory.make<vfs_RelatorSimNormerArrRelator>();
  factory.make<vfs_ScalarMapRelator>();
  factory.make<vfs_SimNormerArr>();
  factory.make<vfs_SplitMap>();
  factory.make<vfs_StdDevSimNormer>();
  factory.make<vfs_SubVecMap>();
  factory.make<vfs_TransVecMap>();
  factory.make<vfs_WindowSimNormer>();
  return factory.object();
}

void vfs_initLib() { static const ebs_Library library("vfs", vfs_create, {vbs_initLib, epi_initLib, est_initLib}); }
