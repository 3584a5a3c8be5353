#include "facade/vtk/Library.h"
#include "foundation/ebs/ObjectTest.h"

namespace {

// Classes of which no single field can be given another value, each in a line of its own: most have none. Of the others
// several fields only change together; the tests of their folders fill them.
constexpr char kWithoutFields[] = R"(
ebs_CallbackProcessor
ebs_Processor
egc_APhBunchCueArr
egc_APhHomTrf
egc_APhPyrTrf
egc_APhSpcCueImg
egc_APhSpcTrf
egc_AbsHomTrf
egc_GaborParam
ege_BallCluster2D
egp_RawGraph
egp_StdGraphMetric
eim_HistEqualization
eim_StereoImage
enn_BoostedClassifier
epi_GeneralModule
est_IdentityKernel
est_LinearEstimator
ets_Normalizer
evc_ArrRelator
evc_CompactCueRelator
evc_CueCollectionRelator
evc_DispSimRelator
evc_ExtCue
evc_ExtRelator
evc_GraphImageRelator
evc_Relator
vcf_AngleMap
vcr_ThreadPool
vcs_Exhaustive
vde_TrackInfoArr
vfh_BitVecArrCueRelator
vfs_AvgSimNormer
vfs_DummySimNormer
vfs_IdentityMap
vfs_MaxQSimNormer
vfv_Gabor
vin_ImageArr
vin_Int8ImageArr
vlf_AngleMap
vmm_ModelSimMap
vop_CubVecMap
vop_IdentityVecMap
vop_L2NormVecMap
vop_LinInterpSclOp
vop_SquVecMap
vqc_IdentityVecMap
vqc_L2NormVecMap
vtp_Detection
vtp_Topology
)";

// Every class of every library, from the day it can be created. One that forgets its fields is found here too.
TEST(Classes, SurviveTheirStreams) {
  vtk_initLibraries();
  int32 created = 0;
  for (const auto& tables : {ebs_eClassTables(), ebs_vClassTables()}) {
    for (const ebs_ClassTable& table : tables) {
      ebs_forEachClass(table, [&](const ebs_ClassId& cid, const ebs_Object& objectA) {
        ++created;
        try {
          const bool isFilled = ebs_testClass(cid, objectA) > 0;
          const bool isListed =
              std::string(kWithoutFields).find(std::string("\n") + cid.name() + "\n") != std::string::npos;
          EXPECT_NE(isFilled, isListed) << cid.name() << " writes no fields; if it has none, list it above";
        } catch (const ert_NotImplementedError&) {  // no streams hold it, and it says so
        }
      });
    }
  }
  EXPECT_GT(created, 90);
}

}  // namespace
