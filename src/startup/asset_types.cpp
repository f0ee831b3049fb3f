#include "startup/asset_types.h"

Ref<TextAsset> AssetType<TextAsset>::Make(Text text, const Text&) {
  auto asset = New<TextAsset>();
  asset->text = std::move(text);
  return asset;
}

Ref<AudioClip> AssetType<AudioClip>::Make(std::string bytes, const Text&) {
  auto clip = New<AudioClip>();
  clip->bytes = std::move(bytes);
  return clip;
}

Ref<ImageAsset> AssetType<ImageAsset>::Make(Bitmap image, const Text&) {
  auto asset = New<ImageAsset>();
  asset->image = std::move(image);
  return asset;
}
