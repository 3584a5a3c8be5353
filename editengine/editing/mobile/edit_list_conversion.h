#pragma once

#include "editing/filters/edit_list.pb.h"
#include "editing/mobile/pipeline_params.h"

namespace lumora_editing_mobile {

// Between an edit list and the two records of an editing session: `automatic` is what the automatic enhancement
// estimated, `current` what is in effect. Width and height are those of the photo, in pixels. The caller holds the
// locks of the records.

// Reads a list that ValidateEditList has accepted. What the list doesn't mention keeps its value. False when the list
// has an unknown rotation; the records may have changed by then.
bool ConvertEditListToPipelineParams(const lumora_editing_filters::EditList& list, float width, float height,
                                     PipelineParams* automatic, PipelineParams* current);

// Replaces the filters and the rotation of a list; its other fields stay.
void ConvertPipelineParamsToEditList(const PipelineParams& automatic, const PipelineParams& current, float width,
                                     float height, lumora_editing_filters::EditList* list);

bool HasTag(lumora_editing_filters::FilterAttributes::Tag tag, const lumora_editing_filters::FilterParams& filter);

}  // namespace lumora_editing_mobile
