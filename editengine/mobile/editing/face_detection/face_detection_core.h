#pragma once

#include <map>
#include <optional>
#include <string>

#include "editing/filters/compact_face_params.pb.h"
#include "facade/vtk/Module.h"
#include "mobile/editing/face_detection/fill_in_face_data.h"

namespace lumora_editing_mobile {

// Runs trained models on images. What the vision kernel refuses, such as a broken model, throws a vtk_Error; the other
// failures are logged. A detector belongs to one thread; any number may work at once.
class FaceDetector {
 public:
  using Face = lumora_editing_core::CompactFaceParams;

  // Reads the models. Without a face module, `Detect` will fail. May be called again, with other models.
  void Init(const FaceModuleData& module_data, const FaceDetectionSettings& settings);

  // Finds the faces of an image of three bytes a pixel (red, green, blue), without gaps between the rows. A detector
  // that follows faces through a film wants to know the time in seconds.
  //
  // `track_ids` and `templates` may be null. Otherwise they are filled along with `faces`: with a number that a face
  // keeps through a film, or -1, and with its template, for which there must be a converter. A face without a template
  // is left out. When a call fails, `faces` may hold some faces.
  bool Detect(const uint8_t* rgb, int width, int height, int64_t time, std::vector<Face>* faces,
              std::vector<int32_t>* track_ids = nullptr, std::vector<std::vector<uint8_t>>* templates = nullptr);

 private:
  struct Classifier {
    vtk_GeneralModule module;
    void (Face::*set_score)(float);
  };

  FaceDetectionSettings settings_;
  std::optional<vtk_GeneralModule> face_module_, landmarker_, converter_;
  std::optional<vtk_Relator> relator_;
  std::map<std::string, Classifier> classifiers_;  // by attribute
  bool tracking_ = false;                          // whether the face module follows faces through a film
};

}  // namespace lumora_editing_mobile
