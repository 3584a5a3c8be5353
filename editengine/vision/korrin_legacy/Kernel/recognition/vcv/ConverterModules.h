#pragma once

#include "foundation/ert/Scratch.h"
#include "recognition/vcv/Creators.h"
#include "recognition/vcv/PreCueModule.h"
#include "recognition/vcv/SdkCue.h"
#include "tracking/vde/ImageTrafo.h"

// Has a cue creator make the templates. The score of the face becomes the carrier's confidence.
class vcv_ConverterModule : public vcv_PreCueModule {
  ebs_CLASS(vcv_ConverterModule);

  void fields(ebs_Fields& fieldsA) override;

  float presetScoreE = 0.7f;              // without anything that tells the score
  mutable ebs_RefTo<epi_Module> scorerE;  // its confidence is the score; without it that of the landmarker
  ebs_String scoreTagE;                   // without a scorer: the attribute that is the score
  ebs_RefTo<vcv_CueCreator> cueCreatorE;

 protected:
  int32 templateId() const override { return cueCreatorE ? cueCreatorE->templateId() : 0; }
  float examine(epi_CommonDCR& faceA, const evc_PreCue* preCuePtrA) const override;
  void makeTemplate(const Face& faceA, float scoreA) const override;
};

// Has somebody outside the kernel make the templates. Streams don't hold who: the connection comes from another module
// by assignment, and until then the module throws. Each carrier that comes in gives one template, as a vcv_SdkCue.
class vcv_ConverterPluginModule : public epi_Module {
  ebs_CLASS(vcv_ConverterPluginModule);

  struct Plugin {
    void* contextPtrE = nullptr;  // for the functions; null: not connected
    // A face comes in.
    void (*inFPtrE)(void* contextA, const epi_CommonDCR& carrierA) = nullptr;
    // Gives the id and the body of its template, and returns the score.
    float (*cueFPtrE)(void* contextA, int32* templateIdA, ebs_ByteArr* bodyA) = nullptr;
  };

  void fields(ebs_Fields& fieldsA) override;
  epi_CommonDCR& dcr() const override { return *resultE; }

  ebs_RefTo<vde_ImageTrafo> imageTrafoE;  // prepares the face
  bool compactHeaderE = false;            // of the templates
  Plugin pluginE;

 protected:
  void inProcess() const override;
  void outProcess() const override;

 private:
  void prepareFace(epi_CommonDCR& carrierA) const;

  mutable ert_Scratch<epi_CommonDCR> resultE;
  mutable ert_Scratch<int32> pendingE;  // faces whose template was not taken yet
};
