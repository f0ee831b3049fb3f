#include "sprays/image_cache.h"

#include <filesystem>

#include "core/enctrypt_util.h"
#include "core/log.h"
#include "engine/files.h"
#include "startup/lua_hot_fixer.h"

namespace fs = std::filesystem;

// The files are shared by the caches of all scenes.
using DiskCache = LRUObjList<Text>;  // the files' names
static std::optional<DiskCache> ImageDiskCache;
static std::string sScannedFolder;  // where the files of ImageDiskCache lie; empty before the first Init

// Servers and other players choose the names. One that could lead out of the folder is replaced by its hash.
std::string LocalFileName(const Text& name) {
  constexpr size_t kLongest = 120;
  auto fits = [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '_' || c == '-'; };
  bool plain = !name.empty() && name.size() <= kLongest && name[0] != '.' && std::ranges::all_of(name, fits);
  return plain ? name : EnctryptUtil::Md5(name);
}

static std::string FileOf(const Text& name) { return ImageCache::StoragePath() + "/" + name; }

static void DeleteFile(const DiskCache::Node& dropped) {
  std::error_code error;
  fs::remove(FileOf(dropped.data), error);
  if (error) LogUtils::Error("ImageFileDeleteFailed:{}", error.message());
}

std::string ImageCache::StoragePath() { return Files::DataFolder() + "/cache/image"; }

void ImageCache::Init() {
  ImageMemCache.OnRecycle.Add(&ImageCache::UnloadAssets);
  if (sScannedFolder == StoragePath()) return;  // The list of files is shared by the caches of all scenes.
  sScannedFolder = StoragePath();
  constexpr int kMostFiles = 3;      // The textures in memory are many more; these are only for a quick start.
  constexpr int kDroppedAtOnce = 1;  // when there are more
  ImageDiskCache.emplace("ImageDiskCache", kMostFiles, kDroppedAtOnce);
  try {
    fs::create_directories(StoragePath());
    for (auto& file : fs::directory_iterator(StoragePath())) {
      Text name = file.path().filename().string();
      ImageDiskCache->Set(name, name);
    }
  } catch (const fs::filesystem_error& error) {
    LogUtils::Error("InitImageCacheFailed:{}", error.what());
  }
  // Only from now on, so that the loop above deletes nothing. A file for which the list had no room stays until its
  // image is downloaded again, and goes later like any other. There are hardly any, as each run keeps to the limit.
  ImageDiskCache->OnDelete.Add(DeleteFile);
}

Ref<Texture> ImageCache::GetImage(const Text& key, ImageType imageType) {
  if (auto texture = ImageMemCache.Get(key)) return texture;
  Text name = ImageDiskCache->Get(LocalFileName(key));
  if (name.empty()) return nullptr;
  Text bytes = Files::Read(FileOf(name));
  auto texture = bytes.IsAbsent() ? nullptr : ByteArray2Texture(bytes, imageType);
  if (texture) ImageMemCache.Set(key, texture);
  return texture;
}

void ImageCache::SetImage(const Text& key, std::string_view bytes, ImageType imageType) {
  auto texture = ByteArray2Texture(bytes, imageType);
  if (!texture) return;
  ImageMemCache.Set(key, texture);
  Text name = LocalFileName(key);
  bool isNewFile = ImageDiskCache->Set(name, name);  // An image never changes under its name, so it is written once.
  if (isNewFile && !Files::Write(FileOf(name), bytes)) LogUtils::Error("ImageCacheSaveDiskFailed:{}", key);
}

Ref<Texture> ImageCache::ByteArray2Texture(std::string_view bytes, ImageType imageType) {
  constexpr int kLongestSide = 1024;  // photos are uploaded with 256, sprays with 64 at most
  try {
    return New<Texture>(Bitmap::Decode(bytes, kLongestSide),
                        imageType == ImageType::Spray ? Sampling::Pixelated : Sampling::Smooth);
  } catch (const std::exception& error) {
    LogUtils::Error("ConvertBytes Failed:{}", error.what());
    return nullptr;
  }
}

// Textures have been dropped from the cache. Their memory is only free when nobody holds them any more. That can be a
// script, which lets go of unused objects when it collects its garbage.
void ImageCache::UnloadAssets() { LuaHotFixer::Instance().GC(); }
