#pragma once

#include "cues/egc/GaborParam.h"
#include "cues/enn/Net.h"
#include "cues/evc/CueGraph.h"
#include "foundation/ert/Scratch.h"

// Faces whose landmarks are not known by example jets, but by networks that were trained to tell how well a jet fits.

// A network in the place of a jet. Its similarity to a jet is the network's first activity for the jet's amplitudes.
class egc_AbsNetCue : public evc_Cue {
  ebs_CLASS(egc_AbsNetCue);

  void fields(ebs_Fields& fieldsA) override;

  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  egc_GaborParam gaborParamE;  // of the jets that the network knows
  ebs_RefTo<enn_Net> netRefE;  // without one, comparing throws

 protected:
  // With an egc_AbsCue or egc_APhCue; not with those derived from them.
  float similarity(const evc_Cue& cueA) const override;
};

// A network for each landmark, all for jets of one set of wavelets. A cue that the array shows is valid until it shows
// the next one.
class egc_AbsNetCueArr : public evc_CueCollection {
  ebs_CLASS(egc_AbsNetCueArr);

  void fields(ebs_Fields& fieldsA) override;

  int32 size() const override { return netArrE.size(); }
  // Throws when there is none.
  const egc_AbsNetCue& cue(int32 indexA) const override;
  const egc_GaborParam& gaborParam() const { return gaborParamE; }
  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  ebs_ObjectArrOf<enn_Net> netArrE;
  egc_GaborParam gaborParamE;

 private:
  mutable ert_Scratch<egc_AbsNetCue> windowE;
};

// The landmarks of a face with a network for each: its cues are an egc_AbsNetCueArr.
class egc_AbsNetGraph : public evc_CueGraph {
  ebs_CLASS(egc_AbsNetGraph);

  void fields(ebs_Fields& fieldsA) override;

  // Both throw when the cues are others.
  const egc_GaborParam& gaborParam() const;
  ebs_ObjectPtr createTrafo(int32 precisionA) const override;
};

// Lets a network judge the similarities of all nodes together: its first activity is the result.
class egc_NetIntegrator : public evc_Integrator {
  ebs_CLASS(egc_NetIntegrator);

  void fields(ebs_Fields& fieldsA) override;

  // Throws without a network.
  float integrate(const ebs_FloatArr& simArrA) const override { return netRefE->floatRecall(simArrA); }

  ebs_RefTo<enn_Net> netRefE;
};
