#pragma once
// Keeps downloaded images: many of them as textures, and the last few also as files, which outlast a restart. A key is
// what OSSManager::GetKey makes of the image's name and size.

#include "engine/draw/texture.h"
#include "protocol/enums.h"
#include "sprays/lru_obj_list.h"

// The file name for an object of the storage. Objects are named by servers and other players. So this is the object's
// own name only if that is short and has no characters that mean something in a path; else it is a hash of the name.
std::string LocalFileName(const Text& name);

class ImageCache {
 public:
  void Init();
  Ref<Texture> GetImage(const Text& key, ImageType imageType);  // null if it isn't kept
  void SetImage(const Text& key, std::string_view bytes, ImageType imageType);
  // Null, and logged, for no image.
  static Ref<Texture> ByteArray2Texture(std::string_view bytes, ImageType imageType);
  static std::string StoragePath();

 private:
  static void UnloadAssets();
  LRUObjList<Ref<Texture>> ImageMemCache{"ImageMemCache", 120, 30};
};
