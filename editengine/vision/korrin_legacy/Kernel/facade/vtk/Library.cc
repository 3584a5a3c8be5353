#include "facade/vtk/Library.h"

#include "foundation/vbs/Library.h"
#include "network_detectors/vin/Library.h"
#include "patch_detectors/vcf/Library.h"
#include "patch_detectors/vlf/Library.h"
#include "patch_detectors/vpf/Library.h"
#include "recognition/vcr/Library.h"
#include "recognition/vcs/Library.h"
#include "recognition/vfh/Library.h"
#include "recognition/vfr/Library.h"
#include "recognition/vfv/Library.h"
#include "recognition/vgc/Library.h"
#include "recognition/vmm/Library.h"
#include "recognition/vqc/Library.h"
#include "tracking/vtr/Library.h"

void vtk_initLibraries() {
  vbs_initLib();
  vfr_initLib();
  vfh_initLib();
  vpf_initLib();
  vqc_initLib();
  vgc_initLib();
  vlf_initLib();
  vcs_initLib();
  vcf_initLib();
  vfv_initLib();
  vtr_initLib();
  vmm_initLib();
  vcr_initLib();
  vin_initLib();
}
