#include "mobiletv/player/still_picture.h"

#include "mobiletv/base/byte_out_stream.h"
#include "mobiletv/base/java_in_stream.h"
#include "mobiletv/base/jni_cache.h"

namespace {

// Null when the application has no such resource.
ObjectPtr<JavaInStream> open_resource(int resource) {
  if (!android_cls) return nullptr;
  const jmethodID get_input =
      jni_find_cache(android_cls, "getResourceInput", "(I)Ltalvane/quillon/InputStreamWrapper;", JNI_STATIC_METHOD)
          ->method;
  const jobject wrapper = jni_keep(android_env->CallStaticObjectMethod(android_cls, get_input, jint{resource}));
  return ObjectPtr<JavaInStream>(wrapper ? new JavaInStream(wrapper) : nullptr);
}

ObjectPtr<FFAVDemuxer> decode_picture(const uint8_t* data, int size) {
  MemInStream input(data, size);
  ObjectPtr<FFAVDemuxer> picture = select_av_demuxer(u""_s, &input);
  if (!picture) return nullptr;
  picture->current_video = picture->decode_next_frame();
  picture->input = nullptr;
  if (!picture->current_video) return nullptr;
  return picture;
}

}  // namespace

ObjectPtr<FFAVDemuxer> load_picture(int resource) {
  ObjectPtr<FFAVDemuxer> picture;
  pool_guarded([&] {
    const ObjectPtr<JavaInStream> stream = open_resource(resource);
    if (!stream) return;
    // Readers want to know the size, which Java doesn't tell.
    DynaOutStream content;
    uint8_t block[32768];
    while (const int size = stream->get_bytes(block, sizeof block)) content.put_bytes(block, size);
    content.flush();
    picture = decode_picture(content.data(), content.size());
  });
  return picture;
}
