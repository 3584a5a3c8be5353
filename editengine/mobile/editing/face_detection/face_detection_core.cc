#include "mobile/editing/face_detection/face_detection_core.h"

#include <algorithm>
#include <cmath>

#include "base/log_message.h"
#include "facade/vtk/Library.h"
#include "mobile/editing/face_detection/face_box.h"

namespace lumora_editing_mobile {
namespace {

using Face = FaceDetector::Face;

constexpr int kLandmarkIds[] = {0, 1, 2, 3, 4, 5, 6, 9, 10, 11, 12, 13, 45};
constexpr int kExtendedLandmarkIds[] = {43,  44,  200, 220, 221, 222, 223, 224, 225, 226,
                                        227, 300, 302, 240, 241, 312, 314, 315, 316};

// In the order of FaceModuleData::classifiers.
constexpr struct {
  const char* name;
  void (Face::*set_score)(float);
} kAttributes[] = {
    {"age", &Face::set_age},
    {"joy", &Face::set_joy_score},
    {"sorrow", &Face::set_sorrow_score},
    {"anger", &Face::set_anger_score},
    {"surprise", &Face::set_surprise_score},
    {"glasses", &Face::set_glasses_score},
    {"dark_glasses", &Face::set_dark_glasses_score},
    {"female", &Face::set_female_score},
    {"beard", &Face::set_beard_score},
    {"mouth_open", &Face::set_mouth_open_score},
    {"eyes_closed", &Face::set_eyes_closed_score},
    {"frontal_gaze", &Face::set_frontal_gaze_score},
    {"under_exposed", &Face::set_under_exposed_score},
    {"blurred", &Face::set_blurred_score},
    {"headwear", &Face::set_headwear_score},
    {"long_hair", &Face::set_long_hair_score},
    {"non_human", &Face::set_non_human_score},
    {"quality", &Face::set_quality_score},
};

// Reads a model, unless it is empty.
template <class Module>
void Load(const std::vector<uint8_t>& model, std::optional<Module>* module) {
  module->reset();
  if (!model.empty()) module->emplace().read(model.data(), model.size());
}

// Hands the carrier to a module and takes the result in its place. Whether the module accepted it.
bool Process(const vtk_GeneralModule& module, vtk_DCR* carrier) {
  module.in(*carrier);
  *carrier = module.out();
  return carrier->approved();
}

void SetDetectionBox(const vtk_DCR& carrier, int width, int height, Face::BoundingBox* box) {
  float x_min, y_min, x_max, y_max;
  carrier.boundingBox(x_min, y_min, x_max, y_max);
  box->mutable_first_point()->set_x(std::clamp(Round(x_min), 0, width - 1));
  box->mutable_first_point()->set_y(std::clamp(Round(y_min), 0, height - 1));
  box->mutable_second_point()->set_x(std::clamp(Round(x_max), 0, width - 1));
  box->mutable_second_point()->set_y(std::clamp(Round(y_max), 0, height - 1));
}

// Adds the landmarks of these ids that the carrier knows.
template <size_t kCount, class Landmark>
void AddLandmarks(const vtk_DCR& carrier, const int (&ids)[kCount], bool with_depth,
                  google::protobuf::RepeatedPtrField<Landmark>* landmarks) {
  for (const int id : ids) {
    float x, y, z;
    if (!carrier.getNodePosition(id, &x, &y, &z)) continue;
    Landmark* const landmark = landmarks->Add();
    landmark->set_node_id(static_cast<typename Landmark::NodeId>(id));
    landmark->mutable_point()->set_x(Round(x));
    landmark->mutable_point()->set_y(Round(y));
    if (!with_depth) continue;
    landmark->mutable_point3f()->set_x(x);
    landmark->mutable_point3f()->set_y(y);
    landmark->mutable_point3f()->set_z(z);
  }
}

// Where the landmarks are to which the face box is fitted.
std::map<int, Point2f> BoxLandmarks(const vtk_DCR& carrier, bool all_nodes) {
  std::map<int, Point2f> positions;
  if (all_nodes) {
    for (int i = 0; i < carrier.numberOfNodes(); ++i) {
      positions[carrier.nodeID(i)] = {carrier.nodeXPosition(i), carrier.nodeYPosition(i)};
    }
    return positions;
  }
  for (const int id : kLandmarkIds) {
    Point2f position;
    if (carrier.getNodePosition(id, &position.x, &position.y, nullptr)) positions[id] = position;
  }
  return positions;
}

void FindLandmarks(const vtk_GeneralModule& landmarker, const FaceDetectionSettings& settings, vtk_DCR* carrier,
                   Face* face) {
  if (!Process(landmarker, carrier) || carrier->confidence() < settings.min_landmark_confidence) return;
  AddLandmarks(*carrier, kLandmarkIds, settings.fill_3d_landmarks, face->mutable_landmarks());
  AddLandmarks(*carrier, kExtendedLandmarkIds, settings.fill_3d_landmarks, face->mutable_extended_landmarks());
  face->set_landmark_confidence(carrier->confidence());
  if (!FitFaceBoxToLandmarks(BoxLandmarks(*carrier, settings.box_from_all_nodes), 2.2f, 1.66f, 1.66f, 1.66f,
                             face->mutable_bounding_box())) {
    *face->mutable_bounding_box() = face->detection_box();
  }
}

void SetPose(const vtk_DCR& carrier, Face* face) {
  float tilt, pan, roll;
  if (!carrier.getPoseAngles(&tilt, &pan, &roll)) {
    LOG(ERROR) << "FaceDetector: getPoseAngles() failed.";
    return;
  }
  face->set_roll(roll);
  face->set_pan(pan);
  face->set_tilt(tilt);
}

}  // namespace

void FaceDetector::Init(const FaceModuleData& module_data, const FaceDetectionSettings& settings) {
  vtk_initLibraries();
  face_module_.reset();  // there is one only when all has been read
  settings_ = settings;
  Load(module_data.landmarker, &landmarker_);
  Load(module_data.converter, &converter_);
  Load(module_data.relator, &relator_);
  classifiers_.clear();
  static_assert(std::size(kAttributes) == std::tuple_size<decltype(module_data.classifiers)>());
  for (size_t i = 0; i < std::size(kAttributes); ++i) {
    std::optional<vtk_GeneralModule> module;
    Load(module_data.classifiers[i], &module);
    if (module) classifiers_[kAttributes[i].name] = {std::move(*module), kAttributes[i].set_score};
  }

  std::optional<vtk_GeneralModule> face_module;
  Load(module_data.face_module, &face_module);
  if (!face_module) {
    LOG(ERROR) << "Face detection not possible due to missing face module.";
    return;
  }
  const float range[] = {settings.min_face_size, std::max(settings.min_face_size, settings.max_face_size)};
  if (face_module->canExecute("set range")) face_module->execute("set range", range);
  if (face_module->canExecute("set roll")) face_module->execute("set roll", &settings.max_roll);
  tracking_ = face_module->canExecute("set quality") && face_module->canExecute("set smoothness");
  if (tracking_) {
    face_module->execute("set quality", &settings.quality);
    face_module->execute("set smoothness", &settings.smoothness);
  }
  face_module_ = std::move(face_module);
}

bool FaceDetector::Detect(const uint8_t* rgb, int width, int height, int64_t time, std::vector<Face>* faces,
                          std::vector<int32_t>* track_ids, std::vector<std::vector<uint8_t>>* templates) {
  if (!face_module_) {
    LOG(ERROR) << "FaceDetector not initialized. Cannot detect or track faces.";
    return false;
  }
  faces->clear();
  if (track_ids) track_ids->clear();
  if (templates) {
    templates->clear();
    if (!converter_) {
      LOG(ERROR) << "Converter module not initialized but templates requested.";
      return false;
    }
  }

  vtk_DCR carrier;
  carrier.putImage(rgb, width, height, vtk_RGB_BYTE);
  carrier.acquisitionTime(time);
  face_module_->in(carrier);
  for (carrier = face_module_->out(); carrier.approved(); carrier = face_module_->out()) {
    if (carrier.confidence() < settings_.min_face_confidence) continue;
    Face face;
    face.set_image_width(width);
    face.set_image_height(height);
    face.set_detection_confidence(carrier.confidence());
    SetDetectionBox(carrier, width, height, face.mutable_detection_box());
    if (landmarker_) FindLandmarks(*landmarker_, settings_, &carrier, &face);
    SetPose(carrier, &face);
    for (const auto& [attribute, classifier] : classifiers_) {
      if (!Process(classifier.module, &carrier)) continue;
      (face.*classifier.set_score)(attribute == "age" ? carrier.age() : carrier.confidence());
    }
    if (templates) {
      if (!Process(*converter_, &carrier)) {
        LOG(ERROR) << "Failed to get template for this face. Skipping face.";
        continue;
      }
      std::vector<uint8_t>& bytes = templates->emplace_back(carrier.templateSize());
      carrier.getTemplate(bytes.data(), bytes.size());
    }
    if (track_ids) track_ids->push_back(tracking_ ? carrier.trackID() : -1);
    faces->push_back(std::move(face));
  }
  return true;
}

}  // namespace lumora_editing_mobile
