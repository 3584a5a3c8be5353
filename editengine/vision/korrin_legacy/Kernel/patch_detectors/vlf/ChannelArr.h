#pragma once

#include <span>
#include <vector>

#include "foundation/ebs/ObjectCollection.h"
#include "foundation/ert/Scratch.h"
#include "patch_detectors/vlf/Feature.h"

// The cascades of one stage of a detector. From those that were trained, init makes all that the search needs: turned
// by quarters and, when they look at heads that are turned aside, mirrored. These are the channels.
class vlf_ChannelArr : public ebs_Object {
  ebs_CLASS(vlf_ChannelArr);

  void fields(ebs_Fields& fieldsA) override;

  // Of the trained cascades; 0 without any.
  int32 patchWidth() const;
  int32 patchHeight() const;

  // Makes the channels whose range of rolls overlaps the one given, for windows of the given size. With windows that
  // are not square there are none for heads that lie on their side.
  using ebs_Object::init;
  void init(float rollStartA, float rollRangeA, int32 patchWidthA, int32 patchHeightA) const;
  // Makes all channels run fewer stages, but at least one.
  virtual void relaxStages(int32 stagesA) const;

  int32 size() const { return static_cast<int32>(channelsE->size()); }
  const vlf_AnyFeature& channel(int32 indexA) const { return *(*channelsE)[indexA]; }

  // Selects the channels that accept a window, and returns their number: 0 for one whose variance is not above the
  // limit, which leaves the selection as it was.
  int32 prescreen(const vlf_Patch& patchA, float minVarianceA) const;
  // Selects the channels for the pose of any that is selected in another stage.
  void selectByPose(const vlf_ChannelArr& preA) const;
  // The numbers of the channels selected last; after init, of all.
  std::span<const int32> selected() const { return *selectedE; }

 protected:
  ebs_ObjectList featureListE;  // features of the library's own kind
  mutable ert_Scratch<std::vector<ert_TmplPtr<vlf_AnyFeature>>> channelsE;

 private:
  mutable ert_Scratch<std::vector<int32>> selectedE;
  mutable float invAreaE = 0;
};
