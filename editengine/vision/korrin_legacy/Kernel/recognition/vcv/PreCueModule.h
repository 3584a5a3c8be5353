#pragma once

#include "cues/evc/PreCue.h"
#include "tracking/epi/Module.h"

// What the modules that make templates have in common. They turn the face in a carrier into epi_MAIN_VISUAL_CUE, in one
// step or in two, so that templates can be made anew later: first the face is stored as a pre-template, epi_PRE_CUE,
// and templates are made of that.
//
// Commands:
//   "get template id"        returns the address of an int32
//   "set pretemplate mode"   the argument is one of the texts "off", "out", "in", "restore"
class vcv_PreCueModule : public epi_Module {
 public:
  enum ProcessMode : int32 {
    MAKE_TEMPLATE = 0,
    MAKE_PRE_TEMPLATE = 1,  // out
    USE_PRE_TEMPLATE = 2,   // in: a template is made of the pre-template
    RESTORE = 3,            // image and landmarks come back from the pre-template
  };

  using epi_Module::execute;
  const void* execute(const ebs_String& commandA, const void* argPtrA) override;
  bool canExecute(const ebs_String& commandA) const override;

  mutable ebs_RefTo<epi_Module> landmarkerE;  // finds the landmarks again
  ebs_RefTo<evc_PreCueCreator> preCueCreatorE;
  int32 processModeE = MAKE_TEMPLATE;

 protected:
  struct Face {
    // The luminance, or the colours if there are any and they are asked for.
    const eim_Image& image(bool colorA) const;

    ebs_ObjectPtr luminancePtrE;  // an eim_ByteImage
    ebs_ObjectPtr colorsPtrE;     // an eim_SegmLCByteImage; empty without colours
    ebs_ObjectPtr graphPtrE;
    const egp_SpatialGraph& graph() const { return dynamic_cast<const egp_SpatialGraph&>(*graphPtrE); }
  };

  void inProcess() const final;

  // The id of the templates, which pre-templates are marked with.
  virtual int32 templateId() const = 0;
  // Runs what looks at the face again, in the carrier that holds it, and returns the score. The pre-template is that
  // which the face comes from; null for a face in its picture.
  virtual float examine(epi_CommonDCR& faceA, const evc_PreCue* preCuePtrA) const = 0;
  virtual void makeTemplate(const Face& faceA, float scoreA) const = 0;
  // What stores faces when nothing is set; the mode is refused without any.
  virtual ebs_ObjectPtr defaultPreCueCreator() const { return {}; }

 private:
  void setMode(const char* nameA);
  bool usesPreCue() const;
  [[noreturn, gnu::format(printf, 2, 3)]] void refuse(const char* formatA, ...) const;

  int32 templateIdE = -1;
};
