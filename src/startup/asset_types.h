#pragma once
// How bytes become an asset of each type: Prepare runs on any thread, Make on the main one.

#include "core/containers.h"
#include "engine/audio_clip.h"
#include "engine/draw/texture.h"
#include "startup/template_asset.h"

struct TextAsset : Counted {
  Text text;
};

template <class T>
struct AssetType;

template <>
struct AssetType<TextAsset> {
  static Text Prepare(std::string_view bytes) { return Text(bytes); }
  static Ref<TextAsset> Make(Text text, const Text&);
};
template <>
struct AssetType<Template> {
  static Json Prepare(std::string_view bytes) { return Json::Parse(bytes); }
  static Ref<Template> Make(const Json& json, const Text& path) { return New<Template>(json, path); }
};
// A picture in memory, for those who put many into one texture.
struct ImageAsset : Counted {
  Bitmap image;
};
template <>
struct AssetType<ImageAsset> {
  static Bitmap Prepare(std::string_view bytes) { return Bitmap::Decode(bytes); }
  static Ref<ImageAsset> Make(Bitmap image, const Text&);
};
template <>
struct AssetType<Texture> {
  static Bitmap Prepare(std::string_view bytes) { return Bitmap::Decode(bytes); }
  static Ref<Texture> Make(const Bitmap& image, const Text&) { return New<Texture>(image); }
};
template <>
struct AssetType<Sprite> {
  static Bitmap Prepare(std::string_view bytes) { return Bitmap::Decode(bytes); }
  static Ref<Sprite> Make(const Bitmap& image, const Text&) { return New<Sprite>(New<Texture>(image)); }
};
template <>
struct AssetType<AudioClip> {
  static std::string Prepare(std::string_view bytes) { return std::string(bytes); }
  static Ref<AudioClip> Make(std::string bytes, const Text&);
};
