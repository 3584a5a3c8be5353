#pragma once

#include "cues/egc/SpcCueImage.h"
#include "cues/evc/CompactCue.h"
#include "foundation/ebs/ObjectSets.h"
#include "images/eim/ByteImage.h"
#include "recognition/vfr/FeatureVectorCreator.h"
#include "tracking/epi/Module.h"

// Modules that turn the face in a carrier into a template: an evc_IdCue with the carrier's image id, as
// epi_MAIN_VISUAL_CUE.

// Puts a template there.
void vfr_storeCue(const evc_Cue& cueA, epi_CommonDCR& carrierA);
// The template that a converter left there, without the id around it; null when there is none.
const evc_Cue* vfr_storedCue(epi_CommonDCR& carrierA);

// What these modules have in common.
class vfr_CueModule : public epi_Module {
 public:
  mutable ebs_RefTo<epi_Module> lmRefE;  // finds the landmarks again

 protected:
  // Runs the landmarker.
  void findLandmarks() const;
  void storeCue(const evc_Cue& cueA) const { vfr_storeCue(cueA, dcr()); }
};

// What the two of this file have in common.
//
// Command: "get template id" returns the address of a uint32, or an ebs_IntObj.
class vfr_TemplateModule : public vfr_CueModule {
 public:
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  ebs_ObjectPtr execute(const ebs_String& commandA, const ebs_ObjectList& objectListA) override;
  bool canExecute(const ebs_String& commandA) const override { return commandA == "get template id"; }

  // What becomes of a vector, in an ebs_ObjectSet: under 1 the vector maps that it goes through, under 2 and 3 the
  // centre and the factor of the map to similarities, under 4 a part of the template id.
  ebs_RefTo<ebs_ObjectSet> cueMapperRefE;

 protected:
  virtual int32 templateId() const = 0;

  // The vector through the mapper, which may also set the similarity map.
  ets_FloatVec mapped(const ets_FloatVec& vecA, evc_FermiMap& simMapA) const;
  // In so many bits for each value; 32 leaves floats.
  void storeVector(const evc_FloatCue& cueA, int32 bitsA) const;

 private:
  uint32 templateIdE = 0;
};

// Samples Gabor jets at the nodes of a reference graph. The template is the jets themselves, or a vector of them.
class vfr_Converter : public vfr_TemplateModule {
  ebs_CLASS(vfr_Converter);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  ebs_RefTo<egp_SpatialGraph> refGraphE;
  float scaleFactorE = 1;  // of the reference graph
  int32 workWidthE = 128;  // of the picture of the face
  bool histEqualizationE = true;
  egc_GaborParam gaborParamE;
  bool createAbsFloatCueE = false;   // a vector of magnitudes
  bool createCplFloatCueE = false;   // a vector of complex numbers
  int32 subSpaceDimE = -1;           // how many values are kept; -1: all
  int32 cueBitsE = 32;               // of each value; 32: floats
  int32 cueFormatIdOverlayE = 0;     // a part of the template id
  bool centerGraphE = false;         // moves the reference graph to the middle of the picture
  ebs_ObjectRef imageProjectorRefE;  // a vfs_ImageProjector, or a collection of them, whose vectors follow the jets
  int32 ipjSubDimE = -1;             // how many of their values are kept; -1: all

 protected:
  int32 templateId() const override;
  void inProcess() const override;

 private:
  ets_FloatVec projected(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const;

  mutable ert_Scratch<egc_APhSpcCueImg> cueImageE;  // keeps the wavelets
};

// Leaves the vector to a creator.
class vfr_AdvancedConverter : public vfr_TemplateModule {
  ebs_CLASS(vfr_AdvancedConverter);

  void fields(ebs_Fields& fieldsA) override;

  ebs_RefTo<vfr_FeatureVectorCreator> featureVectorCreatorE;
  int32 outDimE = -1;  // how many values are kept; -1: all
  int32 cueBitsE = 8;  // of each value; 32: floats
  int32 cueFormatIdE = 0;
  float fermiCenterE = -1;  // of the map to similarities; -1: as the mapper says
  float fermiFactorE = -1;
  bool setConfidenceE = false;  // to that of the creator
  bool normalizeVecE = true;
  bool createObjectCueE = false;  // the template holds the vector and its length as objects
  bool createConfCueE = false;    // no longer possible

 protected:
  int32 templateId() const override { return cueFormatIdE; }
  void inProcess() const override;
};
