#pragma once

#include <stdint.h>

#include <array>
#include <vector>

#include "editing/filters/edit_list.pb.h"
#include "util/buffer.h"

namespace lumora_editing_mobile {

// The trained models, each the whole contents of a model file, or empty when the caller doesn't want it. Faces are
// found with the first or the second; the editor and the collages use the first alone.
struct FaceModuleData {
  std::vector<uint8_t> face_module;  // finds faces and may also place landmarks and tell the pose
  std::vector<uint8_t> landmarker;
  std::vector<uint8_t> converter;  // turns a face into a template
  std::vector<uint8_t> relator;    // compares templates
  // Of these attributes, in this order: age, joy, sorrow, anger, surprise, glasses, dark_glasses, female, beard,
  // mouth_open, eyes_closed, frontal_gaze, under_exposed, blurred, headwear, long_hair, non_human, quality.
  std::array<std::vector<uint8_t>, 18> classifiers;
};

struct FaceDetectionSettings {
  bool fill_3d_landmarks = false;   // also report where landmarks are before rounding, and their depth
  bool box_from_all_nodes = false;  // fit the face box to every landmark instead of the basic ones
  float min_face_confidence = 0.1f;
  float min_landmark_confidence = 0.1f;
  float min_face_size = 20;  // pixels of the working image
  float max_face_size = 1000;
  float max_roll = 45;  // degrees
  float quality = 0.5f;
  float smoothness = 0.1f;
};

// Finds the faces of an 8-bit image whose first three channels are red, green and blue. It works on a copy whose longer
// side has `working_size` pixels; all coordinates in `face_data` are pixels of that copy, whose size is stored there
// too.
//
// True when detection ran: `face_data` then holds the faces of this image alone, possibly none. False when no model was
// given or it cannot be read, when the image is empty, or without memory: that is logged, and `face_data` is unchanged.
// Nothing is kept between calls, and several threads may call at once with the same models.
bool FillInFaceData(const FaceModuleData& module_data, const buffer_t& image, int working_size,
                    const FaceDetectionSettings& settings, lumora_editing_filters::EditListFaceData* face_data);

}  // namespace lumora_editing_mobile
