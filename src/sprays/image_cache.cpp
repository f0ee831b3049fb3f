#include "sprays/image_cache.h"

#include <filesystem>

#include "core/log.h"
#include "engine/draw/bitmap.h"
#include "engine/files.h"
#include "startup/lua_hot_fixer.h"

namespace fs = std::filesystem;

using DiskCache = LRUObjList<Text>;
static std::optional<DiskCache> ImageDiskCache;
static std::string sScannedFolder;

static std::string FileOf(const Text& key) { return ImageCache::StoragePath() + "/" + key; }

static void DeleteFile(const DiskCache::Node& dropped) {
  std::error_code error;
  fs::remove(FileOf(dropped.data), error);
  if (error) LogUtils::Error("ImageFileDeleteFailed:{}", error.message());
}

std::string ImageCache::StoragePath() { return Files::DataFolder() + "/cache/image"; }

void ImageCache::Init() {
  ImageMemCache.OnRecycle.Add(+[] { UnloadAssets(); });
  if (std::exchange(sScannedFolder, StoragePath()) == StoragePath()) return;
  ImageDiskCache.emplace("ImageDiskCache", 3, 1);
  ImageDiskCache->OnDelete.Add(DeleteFile);
  try {
    fs::create_directories(StoragePath());
    for (auto& file : fs::directory_iterator(StoragePath())) {
      Text name = file.path().filename().string();
      ImageDiskCache->Set(name, name);
    }
  } catch (const fs::filesystem_error& error) {
    LogUtils::Error("InitImageCacheFailed:{}", error.what());
  }
}

Ref<Texture> ImageCache::GetImage(const Text& key, ImageType imageType) {
  if (auto texture = ImageMemCache.Get(key)) return texture;
  if (ImageDiskCache->Get(key).empty()) return nullptr;
  Text bytes = Files::Read(FileOf(key));
  auto texture = bytes.IsAbsent() ? nullptr : ByteArray2Texture(bytes, imageType);
  if (texture) ImageMemCache.Set(key, texture);
  return texture;
}

void ImageCache::SetImage(const Text& key, std::string_view bytes, ImageType imageType) {
  auto texture = ByteArray2Texture(bytes, imageType);
  if (!texture) return;
  ImageMemCache.Set(key, texture);
  if (key.find('/') != key.npos) return;  // other players choose the names: none may lead out of the folder
  if (ImageDiskCache->Set(key, key) && !Files::Write(FileOf(key), bytes))
    LogUtils::Error("ImageCacheSaveDiskFailed:{}", key);
}

Ref<Texture> ImageCache::ByteArray2Texture(std::string_view bytes, ImageType imageType) {
  try {
    return New<Texture>(Bitmap::Decode(bytes), imageType == ImageType::Spray ? Sampling::Pixelated : Sampling::Smooth);
  } catch (const std::exception& error) {
    LogUtils::Error("ConvertBytes Failed:{}", error.what());
    return nullptr;
  }
}

// A texture goes with its last holder, which may be a script.
void ImageCache::UnloadAssets() { LuaHotFixer::Instance().GC(); }
