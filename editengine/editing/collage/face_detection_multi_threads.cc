#include "editing/collage/face_detection_multi_threads.h"

#include <algorithm>

#include "editing/mobile/face_util.h"
#include "thread/thread_pool.h"

namespace lumora_editing_collage {

using lumora_editing_mobile::FaceModuleData;

bool FaceDetectionMultiThreads::DetectAll(const FaceModuleData& model, int working_size, bool fill_3d_landmarks,
                                          int num_threads, PhotoList* photo_list) const {
  if (photo_list->empty()) return true;
  std::atomic<bool> ok = true;
  {
    ThreadPool pool(std::clamp<int>(num_threads, 1, photo_list->size()));
    pool.StartWorkers();
    for (CollagePhoto& photo : *photo_list) {
      pool.Add(NewCallback(this, &FaceDetectionMultiThreads::DetectOne, &model, working_size, fill_3d_landmarks, &photo,
                           &ok));
    }
  }  // waits for all photos
  return ok;
}

void FaceDetectionMultiThreads::DetectOne(const FaceModuleData* model, int working_size, bool fill_3d_landmarks,
                                          CollagePhoto* photo, std::atomic<bool>* ok) const {
  const lumora_editing_mobile::FaceDetectionSettings settings = {.fill_3d_landmarks = fill_3d_landmarks};
  if (!find_faces_(*model, *photo->image.buffer(), working_size, settings, &photo->faces) ||
      !lumora_editing_mobile::ScaleFaces(photo->image.width(), photo->image.height(), &photo->faces)) {
    *ok = false;
  }
}

}  // namespace lumora_editing_collage
