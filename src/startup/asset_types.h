#pragma once
// How bytes become an asset of each type: Prepare runs on any thread, Make on the main one.

#include "core/containers.h"
#include "engine/audio_clip.h"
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
template <>
struct AssetType<AudioClip> {
  static std::string Prepare(std::string_view bytes) { return std::string(bytes); }
  static Ref<AudioClip> Make(std::string bytes, const Text&);
};
