#pragma once

#include "recognition/vfr/Relators.h"
#include "recognition/vfs/SimNormers.h"
#include "tracking/epi/Module.h"

// Templates of two converters as one. The second is only looked at when the first does not decide.

// As a template (see evc/Template.h):
//   word 2 ..  the first template, or 0; then the second, or 0
//        last  the checksum
class vfh_TwinCue : public evc_Cue {
  ebs_CLASS(vfh_TwinCue);

  void fields(ebs_Fields& fieldsA) override;
  int32 exportArrSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;

  ebs_RefTo<evc_Cue> cue1RefE;
  ebs_RefTo<evc_Cue> cue2RefE;

 protected:
  float similarity(const evc_Cue& cueA) const override;
};

// Runs two converters. Without a template of the first there is none.
class vfh_TwinConverter : public epi_Module {
  ebs_CLASS(vfh_TwinConverter);

  void fields(ebs_Fields& fieldsA) override;

  mutable ebs_RefTo<epi_Module> cnv1RefE;
  mutable ebs_RefTo<epi_Module> cnv2RefE;

 protected:
  void inProcess() const override;
};

// From the two similarities to one: straight lines from minSim over lthSim and uthSim to maxSim. Between the thresholds
// the weighted sum of both counts.
struct vfh_TwinMap {
  // The fields, with labels of this width, and those of the weights.
  void fields(ebs_Fields& fieldsA, int32 widthA, int32 weightWidthA);
  bool isUndecided(float sim1A) const { return ls1ThrE <= sim1A && sim1A <= us1ThrE; }
  // The second is null when there is none.
  float map(float sim1A, const float* sim2PtrA) const;

  float ls1BoundE = 0;  // the range of the first similarity
  float us1BoundE = 0;
  float ls2BoundE = 0;  // and of the second
  float us2BoundE = 0;
  float ls1ThrE = 0;  // below and above these the first decides
  float us1ThrE = 0;
  float minSimE = 0;
  float lthSimE = 0;
  float uthSimE = 0;
  float maxSimE = 0;
  float wgt1E = 0;
  float wgt2E = 0;
};

class vfh_TwinRelator : public evc_Relator {
  ebs_CLASS(vfh_TwinRelator);

  void fields(ebs_Fields& fieldsA) override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const override;

  ebs_RefTo<evc_Relator> rel1RefE;
  ebs_RefTo<evc_Relator> rel2RefE;
  vfh_TwinMap mapE;
};

// Compares a cue with a gallery, and norms the first similarities and the results.
class vfh_TwinArrRelator : public evc_ArrRelator {
  ebs_CLASS(vfh_TwinArrRelator);

  void fields(ebs_Fields& fieldsA) override;
  ebs_FloatArr& sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA, ebs_FloatArr& simArrA) const override;

  ebs_ObjectRef rel1RefE;  // an evc_Relator or an evc_ArrRelator
  ebs_RefTo<vfs_SimNormer> simNormer1RefE;
  ebs_RefTo<evc_Relator> rel2RefE;
  ebs_RefTo<vfs_SimNormer> simNormer2RefE;
  vfh_TwinMap mapE;
};

// Compare one of the two. Without a second template the similarity is -1.
class vfh_TwinCue1Relator : public evc_Relator {
  ebs_CLASS(vfh_TwinCue1Relator);

  void fields(ebs_Fields& fieldsA) override;
  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;

  ebs_RefTo<evc_Relator> relatorE;
};

class vfh_TwinCue2Relator : public vfh_TwinCue1Relator {
  ebs_CLASS(vfh_TwinCue2Relator);

  using evc_Relator::sim;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
};
