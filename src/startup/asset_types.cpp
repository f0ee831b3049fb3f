#include "startup/asset_types.h"

Ref<TextAsset> AssetType<TextAsset>::Make(Text text, const Text&) {
  auto asset = New<TextAsset>();
  asset->text = std::move(text);
  return asset;
}

Ref<AudioClip> AssetType<AudioClip>::Make(AudioClip clip, const Text& path) {
  clip.name = path.substr(path.rfind('/') + 1);
  return New<AudioClip>(std::move(clip));
}

Ref<ImageAsset> AssetType<ImageAsset>::Make(Bitmap image, const Text&) {
  auto asset = New<ImageAsset>();
  asset->image = std::move(image);
  return asset;
}
