#include <android/asset_manager.h>
#include <android/asset_manager_jni.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <mutex>
#include <set>
#include <string>

struct AAssetManager {
  std::string folder;
  bool operator<(const AAssetManager& other) const { return folder < other.folder; }
};

struct AAsset {
  std::string contents;
  bool readable;
};

AAssetManager* AAssetManager_fromJava(JNIEnv* env, jobject asset_manager) {
  const jclass manager_class = env->GetObjectClass(asset_manager);
  const jfieldID field = env->GetFieldID(manager_class, "folder", "Ljava/lang/String;");
  env->DeleteLocalRef(manager_class);
  const auto folder = static_cast<jstring>(env->GetObjectField(asset_manager, field));
  const char* text = env->GetStringUTFChars(folder, nullptr);

  // One for each folder, kept for ever: nothing tells when the Java object goes.
  static std::mutex mutex;
  static auto* managers = new std::set<AAssetManager>;
  std::lock_guard<std::mutex> lock(mutex);
  const AAssetManager& manager = *managers->insert({text}).first;
  env->ReleaseStringUTFChars(folder, text);
  env->DeleteLocalRef(folder);
  return const_cast<AAssetManager*>(&manager);
}

AAsset* AAssetManager_open(AAssetManager* manager, const char* name, int) {
  const std::string path = manager->folder + "/" + name;
  std::ifstream file(path, std::ios::binary);
  if (!file) return nullptr;
  if (std::filesystem::is_directory(path)) return new AAsset{"", false};
  return new AAsset{std::string(std::istreambuf_iterator<char>(file), {}), true};
}

const void* AAsset_getBuffer(AAsset* asset) { return asset->readable ? asset->contents.data() : nullptr; }

off_t AAsset_getLength(AAsset* asset) { return asset->contents.size(); }

void AAsset_close(AAsset* asset) { delete asset; }
