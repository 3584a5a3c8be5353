#include <algorithm>
#include <array>

#include "editing/mobile/editor_interface.h"
#include "util/android_bitmap.h"

using lumora_editing_mobile::EditProcessor;
using lumora_editing_mobile::PipelineParams;
using lumora_editing_mobile_jni_util::NewJavaBitmapFromBuffer;
using lumora_editing_mobile_jni_util::PixelBytesAndroidBitmap;

NATIVE(jboolean, setPipelineParams)(JNIEnv* env, jobject renderer, jobject params);
NATIVE(jobject, computeResultImage)(JNIEnv* env, jobject renderer, jobject params, jboolean finalize);

extern "C" {

JNIEXPORT jobject JNICALL Java_NativeRendererTest_enhance(JNIEnv* env, jclass, jobject photo) {
  EditProcessor processor(&lumora_editing_mobile::FillInFaceData);
  processor.Initialize(*PixelBytesAndroidBitmap(env, photo).buffer());
  processor.EnableAutoOrientation(true);
  processor.ComputeEditingData();
  PipelineParams edit;
  processor.GetAdjustmentsAutoParams(&edit);
  processor.GetCropAndRotateAutoParams(&edit);
  edit.vignetteStrength = -0.5f;
  edit.straightenAngle = 0.1f;
  edit.cropLeft = 0.2f;
  edit.look = 3;
  edit.lookIntensity = 0.8f;
  processor.SetPipelineParams(edit);
  std::unique_ptr<PixelBytes> result;
  return processor.RunPipeline(&result) ? NewJavaBitmapFromBuffer(env, result->buffer()) : nullptr;
}

JNIEXPORT void JNICALL Java_NativeRendererTest_setPipelineParams(JNIEnv* env, jclass, jobject renderer,
                                                                 jobject params) {
  Java_com_zenvolt_android_apps_vistrelle_nativebridge_NativeRenderer_setPipelineParams(env, renderer, params);
}

// Null when nobody has looked for faces.
JNIEXPORT jintArray JNICALL Java_NativeRendererTest_faceBoxes(JNIEnv* env, jclass, jbyteArray edit_list) {
  std::string stored(env->GetArrayLength(edit_list), 0);
  env->GetByteArrayRegion(edit_list, 0, stored.size(), reinterpret_cast<jbyte*>(stored.data()));
  lumora_editing_filters::EditList list;
  if (!list.ParseFromString(stored) || !list.data().has_face_data()) return nullptr;
  std::vector<std::array<jint, 4>> boxes;
  for (const auto& face : list.data().face_data().compact_faces()) {
    const auto &first = face.detection_box().first_point(), &second = face.detection_box().second_point();
    boxes.push_back({first.x(), first.y(), second.x(), second.y()});
  }
  std::sort(boxes.begin(), boxes.end());
  const jintArray result = env->NewIntArray(4 * boxes.size());
  for (size_t i = 0; i < boxes.size(); ++i) env->SetIntArrayRegion(result, 4 * i, 4, boxes[i].data());
  return result;
}

}  // extern "C"
