#pragma once

#include "cues/evc/Cue.h"
#include "foundation/ebs/ObjectRef.h"

// A cue that belongs to an image or a person with an id. What is asked of it, the cue inside answers. Also takes any
// other cue, which then is the one inside.
class evc_IdCue : public evc_Cue {
  ebs_CLASS(evc_IdCue);

  void fields(ebs_Fields& fieldsA) override;

  // Throws when there is none.
  const evc_Cue& cue() const { return cueRefE.object<evc_Cue>(); }

  int32 formatId() const override { return cue().formatId(); }
  float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const override;
  ebs_ObjectPtr createTrafo(int32 precisionA) const override { return cue().createTrafo(precisionA); }

  int32 idE = 0;
  ebs_ObjectRef cueRefE;

 protected:
  float similarity(const evc_Cue& cueA) const override;
  bool convertFrom(const ebs_Object& objectA) override;
};

// Any object as a cue. It compares with nothing.
class evc_ObjectCue : public evc_Cue {
  ebs_CLASS(evc_ObjectCue);

  void fields(ebs_Fields& fieldsA) override;

  ebs_ObjectRef objRefE;
};
