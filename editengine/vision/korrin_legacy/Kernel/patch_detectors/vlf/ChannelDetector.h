#pragma once

#include "foundation/ebs/ObjectCollection.h"
#include "patch_detectors/vlf/ScanDetector.h"

// The face detector of older models. They name their trained cascades and list, for each, the channels to make of them:
//
//   feature table:
//     "frontal" = ( "./pre.emd", "./main.emd" change: "clip stages = 2;" )
//   end_of_table
//   channel table:
//     "frontal" : ( "reference;", "roll 90;", "roll 90;" )
//   end_of_table
//
// Each command changes what the one before it left, and each result is a channel, used when its rolls are searched. All
// but the last cascade of a name are for prescreening: where one accepts a window of the grid, the main cascade of the
// same command looks at every window around.
class vlf_ChannelDetector : public vlf_ScanDetector {
  ebs_CLASS(vlf_ChannelDetector);

  void fields(ebs_Fields& fieldsA) override;
  void init() const override;

  // Throws when the reference nodes have no distance.
  bool changeRange(float minDistA, float maxDistA) override;
  bool changeRollRange(float startA, float extentA) override;
  // From 0 on each unit makes the main cascades run one stage less; below, a detection needs one hit more.
  bool changeSensitivity(float sensitivityA) override;

 protected:
  int32 prescreens() const override { return static_cast<int32>(channelsE->prescan.size()); }
  std::span<const int32> select(const vlf_Patch& windowA) const override;
  const vlf_Feature& channel(int32 indexA) const override { return *channelsE->main[indexA]; }

 private:
  void readFeatureTable(esm_InStream& inA);
  void readChannelTable(esm_InStream& inA);
  const ebs_ObjectList& features(const ebs_String& nameA) const;
  void addChannels(const ebs_StringList& instructionsA) const;

  // In the model.
  float minDefaultScaleE = 1;
  float maxDefaultScaleE = -1;  // below 0: none
  int32 defaultHitLimitE = 1;
  int32 defaultClippedStagesE = 0;
  ebs_ObjectList featureListE;          // an ebs_ObjectList for each name: an ebs_StringObj, then vlf_Features
  ebs_ObjectList channelInstructionsE;  // an ebs_StringListObj for each: a name, then commands

  // In place of the defaults, once they are set.
  float minScaleE = -1;
  float maxScaleE = -1;
  int32 hitLimitE = -1;
  int32 clippedStagesE = -1;
  float rollStartE = 0;
  float rollRangeE = 0;

  struct Channels {
    std::vector<ebs_RefTo<vlf_Feature>> prescan;  // none, or one for each main channel
    std::vector<ebs_RefTo<vlf_Feature>> main;
    std::vector<int32> selected;  // of main, by the prescan of the last window, or all
  };
  mutable ert_Scratch<Channels> channelsE;
  mutable float invAreaE = 0;
};
