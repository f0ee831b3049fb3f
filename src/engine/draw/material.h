#pragma once
// Materials: how a mesh looks, as a shader and values by name.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/texture.h"

class Json;

// Named values of a material, of one object alone, or of everything (Shader::Globals).
class ShaderValues {
 public:
  enum class Kind : uint8_t { Float, Color, Texture };
  struct Value {
    std::string name;
    Kind kind;
    Color vector{0, 0, 0, 0};  // a float stands in r
    Ref<Texture> texture;
  };
  void SetFloat(std::string_view name, float value) { Set(name, Kind::Float).vector = {value, 0, 0, 0}; }
  void SetColor(std::string_view name, Color value) { Set(name, Kind::Color).vector = value; }  // any four numbers
  void SetTexture(std::string_view name, Ref<Texture> value) { Set(name, Kind::Texture).texture = std::move(value); }
  // Which part of the texture is shown: coordinates are multiplied by the scale, then moved.
  void SetTextureOffset(std::string_view name, Vector2 offset, Vector2 scale = {1, 1}) {
    SetColor(std::string(name) + "_ST", {scale.x, scale.y, offset.x, offset.y});
  }
  const Value* Find(std::string_view name) const;
  const std::vector<Value>& All() const { return myValues; }

 private:
  Value& Set(std::string_view name, Kind kind);
  std::vector<Value> myValues;
};

ENUM(Blend, Opaque, Alpha, Additive)

// Its defaults declare the values that GLSL code sees under their names; a texture _T is read with
// Read_T(uv), which minds its offset.
class Shader : public RefCounted {
 public:
  std::string name;
  ShaderValues defaults;
  std::string
      surface;        // GLSL that changes `vec4 color` or adds to `vec3 glow`; it may use uv, normal, local, world, eye
  std::string shape;  // GLSL that may move a vertex: `vec3 world`, along its `normal`; or the outline's `width`
  Blend blend = Blend::Opaque;
  bool lit = true;
  bool bothSides = false;  // Triangles are also seen from behind.
  bool twoTone = false;    // lit in two flat tones
  bool outlined = false;   // with a line around it, _Outline wide and of _OutLineColor
  bool frontOnly = false;  // Of a body that lets light through only the nearest surface is seen.
  bool ofModels = false;   // draws heroes and their things; tinting and outlining effects take only such slots

  // The known ones are "Lit", "Unlit", "Transparent", "TransparentUnlit" and "Additive", all with _Color
  // and _MainTex, and "Toon": bright, in two tones and outlined, with _Gloss.
  // Empty for an unknown name.
  static Ref<Shader> Find(std::string_view name);
  // {"like": "Toon", "blend": "Alpha", "surface": "color.a *= _Fade;", "_Fade": 1}: the members above and its values.
  // Its code runs after that of the one that it is like.
  static Ref<Shader> Read(const Json& json);
  static void Add(Ref<Shader> shader);  // in place of one of the same name
  static ShaderValues& Globals();       // values for all objects that have none, and whose materials have none

 private:
  friend struct ShaderProgram;
  std::vector<std::shared_ptr<struct ShaderProgram>> myPrograms;  // each built at its first use
};

class Material : public RefCounted, public ShaderValues {
 public:
  std::string name;  // "name" of its text, else the last part of its path
  Ref<Shader> shader;
  int order = 0;  // higher ones are drawn later, whatever their distance
  explicit Material(std::string_view shaderName = "Lit", Color color = {});
  // {"shader": "Additive", "_Color": "#FF8040", "_MainTex": "path of a texture", "_MainTex_ST": [1, 1, 0.5, 0]}
  static Ref<Material> Read(const Json& json);
  // A plain white material, shared by all. Empty for an unknown shader.
  static Ref<Material> Plain(std::string_view shaderName);
  Ref<Material> Copy() const { return New<Material>(*this); }
  // Values of the material, or else of its shader. Without one, numbers are 0 and textures empty.
  bool HasProperty(std::string_view name) const { return Get(name) != nullptr; }
  float GetFloat(std::string_view name) const;
  Color GetColor(std::string_view name) const;
  Ref<Texture> GetTexture(std::string_view name) const;

 private:
  const Value* Get(std::string_view name) const;
};
