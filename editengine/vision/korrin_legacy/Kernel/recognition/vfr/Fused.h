#pragma once

#include "cues/evc/CueCollection.h"
#include "cues/evc/Template.h"
#include "mathematics/ets/Maps.h"
#include "tracking/epi/ModuleList.h"

// Templates made of the templates of several converters.

// As a template (see evc/Template.h):
//   word 2    0
//        3    the number of parts
//        4    the checksum
//        5 .. the parts, each a template of its own
class vfr_FusedCue : public evc_Cue {
  ebs_CLASS(vfr_FusedCue);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override { cueArrE.objects().init(); }

  int32 exportArrSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;

  ebs_ObjectArrOf<evc_Cue> cueArrE;

  static constexpr int32 kHeaderSize = 5;

 protected:
  // The mean of the parts that both have.
  float similarity(const evc_Cue& cueA) const override;
};

// Runs converters one after another and stores their templates together.
class vfr_FusedConverter : public epi_Module {
  ebs_CLASS(vfr_FusedConverter);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  mutable ebs_ObjectList converterListE;  // of modules

 protected:
  void inProcess() const override;
};

// Compares each part by a relator of its own. The result is their weighted mean, without negative ones, or what a
// scalar map makes of their weighted vector.
class vfr_FusedRelator : public evc_Relator {
  ebs_CLASS(vfr_FusedRelator);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override { relatorArrE.objects().init(); }
  void free() override;

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, int32 arr2SizeA) const override;
  void vec(const evc_Cue& cue1A, const evc_Cue& cue2A, ets_FloatVec& vecA) const override;

  ebs_ObjectArrOf<evc_Relator> relatorArrE;
  ebs_FloatArr weightArrE;
  ebs_RefTo<ets_ScalarMap> sclMapE;

 private:
  ebs_FloatArr partSims(const evc_Cue& cue1A, const evc_Cue& cue2A) const;
  float fused(const ebs_FloatArr& simsA) const;
};
