#pragma once
// Downloaded images: many as textures, and the last few as files that outlast a restart.

#include "core/lru_obj_list.h"
#include "engine/draw/texture.h"
#include "protocol/enums.h"

// The name under which an object of the storage is kept on the device: its own if that is a plain one, else its hash.
std::string LocalFileName(const Text& name);

class ImageCache {
 public:
  void Init();
  Ref<Texture> GetImage(const Text& key, ImageType imageType);  // may be none
  void SetImage(const Text& key, std::string_view bytes, ImageType imageType);
  static Ref<Texture> ByteArray2Texture(std::string_view bytes, ImageType imageType);  // none, and logged, for no image
  static std::string StoragePath();

 private:
  static void UnloadAssets();
  LRUObjList<Ref<Texture>> ImageMemCache{"ImageMemCache", 120, 30};
};
