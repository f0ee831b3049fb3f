#pragma once
// How bytes become an asset of each type: Prepare runs on any thread, Make on the main one.

#include "core/containers.h"
#include "engine/audio_clip.h"
#include "engine/draw/mesh.h"
#include "startup/template_asset.h"

struct TextAsset : RefCounted {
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
// The picture for a texture. Without graphics nobody sees it, and it has only a size.
Bitmap DecodeForTexture(std::string_view bytes);
// A picture in memory, for those who put many into one texture.
struct ImageAsset : RefCounted {
  Bitmap image;
};
template <>
struct AssetType<ImageAsset> {
  static Bitmap Prepare(std::string_view bytes) { return DecodeForTexture(bytes); }
  static Ref<ImageAsset> Make(Bitmap image, const Text&);
};
template <>
struct AssetType<Texture> {
  static Bitmap Prepare(std::string_view bytes) { return DecodeForTexture(bytes); }
  static Ref<Texture> Make(const Bitmap& image, const Text&) { return New<Texture>(image); }
};
template <>
struct AssetType<Sprite> {
  static Bitmap Prepare(std::string_view bytes) { return DecodeForTexture(bytes); }
  static Ref<Sprite> Make(const Bitmap& image, const Text&) { return New<Sprite>(New<Texture>(image)); }
};
// Materials, shaders, meshes and animator tables: what templates can also say in place.
template <class T>
  requires requires(const Json& json) { T::Read(json); }
struct AssetType<T> {
  static Json Prepare(std::string_view bytes) { return Json::Parse(bytes); }
  static Ref<T> Make(const Json& json, const Text& path) {
    // The asset may outlive the template that is being read. So what it refers to is kept for good.
    Template::KeepReferences forGood;
    auto asset = T::Read(json);
    if constexpr (requires { asset->name; })
      if (!json.Find("name")) asset->name = path.substr(path.rfind('/') + 1);
    return asset;
  }
};
template <>
struct AssetType<AudioClip> {
  static AudioClip Prepare(std::string_view bytes);
  static Ref<AudioClip> Make(AudioClip clip, const Text& path);
};
