#pragma once

#include <atomic>
#include <functional>

#include "editing/collage/collage_photo.h"
#include "mobile/editing/face_detection/fill_in_face_data.h"

namespace lumora_editing_collage {

// Finds the faces of all photos of a collage at once.
class FaceDetectionMultiThreads {
 public:
  // FillInFaceData, or what stands in for it. Called on several threads at once.
  using FaceFinder = std::function<decltype(lumora_editing_mobile::FillInFaceData)>;

  explicit FaceDetectionMultiThreads(FaceFinder find_faces) : find_faces_(std::move(find_faces)) {}

  // Gives each photo its faces, in its own pixels. The finder works on copies whose longer side has `working_size`
  // pixels. At most one thread for each photo runs. False when a photo failed; the others then still have their faces.
  bool DetectAll(const lumora_editing_mobile::FaceModuleData& model, int working_size, bool fill_3d_landmarks,
                 int num_threads, PhotoList* photo_list) const;

 private:
  void DetectOne(const lumora_editing_mobile::FaceModuleData* model, int working_size, bool fill_3d_landmarks,
                 CollagePhoto* photo, std::atomic<bool>* ok) const;

  const FaceFinder find_faces_;
};

}  // namespace lumora_editing_collage
