#include "editing/mobile/edit_list_validator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "editing/filters/auto_enhance.pb.h"
#include "editing/filters/auto_enhance_filter_params.pb.h"
#include "editing/filters/look_3d_lut_filter_params.pb.h"
#include "editing/filters/straighten_filter_params.pb.h"
#include "platform/log_lines.h"

namespace lumora_editing_mobile {
namespace {

using namespace lumora_editing_auto_enhance;
using namespace lumora_editing_filters;

// Each adds a filter, or changes the last one.
using Step = std::function<void(EditList*)>;

template <class Filter>
Step Add(std::function<void(Filter*)> set = [](Filter*) {}) {
  return [set](EditList* list) { set(list->add_filters()->MutableExtension(Filter::extension)); };
}

template <class Filter>
Step AddStrength(float automatic, float adjusted) {
  return Add<Filter>([=](Filter* filter) {
    filter->mutable_auto_params()->set_strength(automatic);
    filter->mutable_adjusted_params()->set_strength(adjusted);
  });
}

Step AddLook(int index, float strength) {
  return Add<Look3DLutFilterParams>([=](auto* look) {
    look->set_index(index);
    look->set_strength(strength);
  });
}

Step AddStraighten(float angle, float crop_left) {
  return Add<StraightenFilterParams>([=](auto* straighten) {
    straighten->set_angle(angle);
    straighten->mutable_crop()->mutable_rect()->set_left(crop_left);
  });
}

template <class Filter>
Step Also(float strength) {
  return [=](EditList* list) {
    list->mutable_filters()
        ->rbegin()
        ->MutableExtension(Filter::extension)
        ->mutable_auto_params()
        ->set_strength(strength);
  };
}

TEST(EditListValidatorTest, JudgesStoredLists) {
  const Step tag = [](EditList* list) {
    list->mutable_filters()->rbegin()->mutable_attributes()->add_tags(FilterAttributes::AUTO_ENHANCE);
  };
  const Step adjusted_denoise = Add<DenoiseFilterParams>([](auto* denoise) { denoise->mutable_adjusted_params(); });
  const struct {
    std::vector<Step> steps;
    EditListValidity validity;
    const char* logged = nullptr;
  } kCases[] = {
      {{}, kEditListValid},
      {{AddStraighten(45, -0.1f), AddStrength<PopFilterParams>(0, 1), tag, AddStrength<ColorFilterParams>(-1, 1), tag,
        AddStrength<LightFilterParams>(0, 0), tag, AddStrength<VignetteFilterParams>(0, -1), tag, AddLook(14, 1)},
       kEditListValid},
      {{Add<ColorFilterParams>(), tag, Add<VignetteFilterParams>(), tag, Add<StraightenFilterParams>()},
       kEditListInvalid,
       "Straighten filter not in the beginning of the editlist"},
      {{AddStraighten(45.1f, 0)}, kEditListInvalid, "Straighten filter angle parameter invalid"},
      {{AddStraighten(NAN, 0)}, kEditListInvalid, "Straighten filter angle parameter invalid"},
      {{AddStraighten(0, NAN)}, kEditListInvalid, "Straighten filter crop parameter invalid"},
      {{Add<ColorFilterParams>(), tag, Add<ColorFilterParams>(), tag}, kEditListInvalid},
      {{Add<ColorFilterParams>()}, kEditListInvalid, "Filter does not have AUTO_ENHANCE tag"},
      {{Add<LightFilterParams>()}, kEditListInvalid, "Light filter extension invalid"},
      {{AddStrength<PopFilterParams>(0, 1.5f), tag}, kEditListInvalid, "Pop filter strength parameter invalid"},
      {{AddStrength<VignetteFilterParams>(0, 0.2f), tag},
       kEditListInvalid,
       "Strength filter diameter parameter invalid"},
      {{AddLook(-1, 1)}, kEditListInvalid, "Look filter index parameter invalid"},
      {{AddLook(1, 1.1f)}, kEditListInvalid, "Look filter strength parameter invalid"},
      // Two filters in one element.
      {{AddLook(1, 1), Also<ColorFilterParams>(9), tag}, kEditListInvalid, "Color filter strength parameter invalid"},
      // Filters of other editors.
      {{Add<DenoiseFilterParams>(), tag, Add<ColorFilterParams>(), tag}, kEditListForeign},
      {{adjusted_denoise, tag, Add<AutoRectifyFilterParams>(), tag}, kEditListForeignEdits},
      {{Add<DenoiseFilterParams>()}, kEditListInvalid},
      {{Add<AutoEnhanceParams>(), tag}, kEditListInvalid},
  };
  for (size_t i = 0; i < std::size(kCases); ++i) {
    SCOPED_TRACE(i);
    EditList list;
    for (const Step& step : kCases[i].steps) step(&list);
    platform::TakeLogLines();
    EXPECT_EQ(ValidateEditList(list), kCases[i].validity);
    const auto lines = platform::TakeLogLines();
    ASSERT_EQ(lines.size(), kCases[i].logged ? 1 : 0);
    if (kCases[i].logged) {
      EXPECT_TRUE(lines[0].text.find(kCases[i].logged) != std::string::npos) << lines[0].text;
    }
  }
}

}  // namespace
}  // namespace lumora_editing_mobile
