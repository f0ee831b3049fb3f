/*
 * Resolves references from authored JSON, and works in that direction alone: for scene objects and
 * assets, ToJson ignores the value and both wire functions throw. Describe marks the type, so that
 * generic code can find and visit scene references. In FromJson null clears the reference, while a
 * node without the wanted component or an unknown path throws.
 */
#pragma once
// How templates name what a component refers to: nodes and other components by their place in the tree, assets by their
// path. None of them is ever sent.

#include "core/codec.h"
#include "engine/animator.h"
#include "engine/audio_clip.h"
#include "engine/curve.h"
#include "engine/draw/mesh.h"
#include "engine/node.h"
#include "engine/template.h"

template <class T>
struct Codec<Weak<T>> {
  static constexpr auto kind = ValueKind::Scene;
  static constexpr void Describe(ValueType& type) {
    if constexpr (std::is_base_of_v<Component, T>) type.declaredClass = &Described<T>::info;
    type.hasSceneReferences = true;
    // The cast checks nothing, so `value` must point to a Weak of this same T. The visitor's own
    // state goes through `context`, as the lambda captures nothing.
    type.visitSceneReferences = [](void* value, auto visit, void* context) {
      visit(*static_cast<Weak<T>*>(value), context);
    };
  }
  static void Write(WireWriter&, const Weak<T>&) { throw WireError("scene objects don't travel"); }
  static void Read(WireReader&, Weak<T>&) { throw WireError("scene objects don't travel"); }
  static Json ToJson(const Weak<T>&) { return {}; }
  static void FromJson(const Json& json, Weak<T>& value) {
    if (json.IsNull()) return void(value = nullptr);
    Node& node = ReadNodeReference(json);
    if constexpr (std::is_same_v<T, Node>) {
      value = &node;
    } else {
      value = node.Get<T>();
      if (!value) json.ThrowExpected("a node with another component");
    }
  }
};

// Assets are authored by their path; some also in place, as their Read takes it, or by a name that Find knows.
template <class T>
struct AssetCodec {
  static constexpr auto kind = ValueKind::Asset;
  static constexpr void Describe(ValueType& type) { type.assetClass = &typeid(T); }
  static void Write(WireWriter&, const Ref<T>&) { throw WireError("assets don't travel"); }
  static void Read(WireReader&, Ref<T>&) { throw WireError("assets don't travel"); }
  static Json ToJson(const Ref<T>&) { return {}; }
  static void FromJson(const Json& json, Ref<T>& value) {
    // An object ends here with whatever Read gives, so the check for null at the end doesn't cover
    // it.
    if constexpr (requires { T::Read(json); })
      if (json.IsObject()) return void(value = T::Read(json));
    // A text that Find doesn't know leaves null here, and is then tried as a path.
    if constexpr (requires { T::Find(""); })
      if (json.IsString() && (value = T::Find(json.AsString()))) return;
    // `find` is tested before the call: while it isn't set for T, the value becomes null, and all
    // but a JSON null throws below.
    value = json.IsNull() || !Assets::find<T> ? Ref<T>() : Assets::find<T>(json.AsString());
    if (!value && !json.IsNull()) json.ThrowExpected("the path of an asset");
  }
};
template <>
struct Codec<Ref<Sprite>> : AssetCodec<Sprite> {};
template <>
struct Codec<Ref<Texture>> : AssetCodec<Texture> {};
template <>
struct Codec<Ref<Mesh>> : AssetCodec<Mesh> {};
template <>
struct Codec<Ref<Material>> : AssetCodec<Material> {};
template <>
struct Codec<Ref<AnimatorTable>> : AssetCodec<AnimatorTable> {};
template <>
struct Codec<Ref<Shader>> : AssetCodec<Shader> {};
template <>
struct Codec<Ref<AudioClip>> : AssetCodec<AudioClip> {};
template <>
struct Codec<Ref<AudioMixerGroup>> : AssetCodec<AudioMixerGroup> {};
template <>
struct Codec<AnimationCurve> : Codec<CurveKeys> {
  // Hides the inherited FromJson; the rest of the codec of CurveKeys serves curves unchanged.
  static void FromJson(const Json& json, AnimationCurve& value) { value = AnimationCurve::Read(json); }
};
