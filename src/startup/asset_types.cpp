#include "startup/asset_types.h"

#include "engine/audio.h"
#include "engine/draw/screen.h"

Ref<TextAsset> AssetType<TextAsset>::Make(Text text, const Text&) {
  auto asset = New<TextAsset>();
  asset->text = std::move(text);
  return asset;
}

// Without a device nobody hears the clip. Should one come later, the clip is decoded while it plays.
AudioClip AssetType<AudioClip>::Prepare(std::string_view bytes) {
  return AudioClip::Decode(bytes, Audio::HasDevice() ? AudioClip::kLong : 0);
}

Ref<AudioClip> AssetType<AudioClip>::Make(AudioClip clip, const Text& path) {
  clip.name = path.substr(path.rfind('/') + 1);
  return New<AudioClip>(std::move(clip));
}

Bitmap DecodeForTexture(std::string_view bytes) {
  return Screen::HasGraphics() ? Bitmap::Decode(bytes) : Bitmap::DecodeSize(bytes);
}

Ref<ImageAsset> AssetType<ImageAsset>::Make(Bitmap image, const Text&) {
  auto asset = New<ImageAsset>();
  asset->image = std::move(image);
  return asset;
}
