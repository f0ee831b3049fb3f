#pragma once
// Materials: how a mesh looks, as a shader and values by name.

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

enum class Blend { Opaque, Alpha, Additive };

// Its defaults declare the values that GLSL code sees under their names; a texture _T is read with
// Read_T(uv), which minds its offset.
class Shader : public Counted {
 public:
  std::string name;
  ShaderValues defaults;
  std::string surface;  // GLSL that changes `vec4 color`; it sees `uv`, `normal`, `world` and `eye`
  std::string shape;    // GLSL that may move a vertex: `vec3 world`, along its `normal`
  Blend blend = Blend::Opaque;
  bool lit = true, bothSides = false;

  // The known ones are "Lit", "Unlit", "Transparent", "TransparentUnlit" and "Additive", all with _Color
  // and _MainTex. None for an unknown name.
  static Ref<Shader> Find(std::string_view name);
  static void Add(Ref<Shader> shader);  // in place of one of the same name
  static ShaderValues& Globals();       // used where neither object nor material has a value
  ~Shader() override;

 private:
  friend class Stage;
  struct Uniform {
    ShaderValues::Value value;
    int location;
  };
  void Use();  // builds the program at first use; a broken one draws in pink
  void Build();
  uint32_t myProgram = 0;
  std::vector<Uniform> myUniforms;
  int myPlace = 0, myCamera = 0, myEye = 0, myLight[3] = {}, myShadow[3] = {};
};

class Material : public Counted, public ShaderValues {
 public:
  Ref<Shader> shader;
  int order = 0;  // higher ones are drawn later, whatever their distance
  explicit Material(std::string_view shaderName = "Lit", Color color = {});
  // {"shader": "Additive", "_Color": "#FF8040", "_MainTex": "path of a texture", "_MainTex_ST": [1, 1, 0.5, 0]}
  static Ref<Material> Read(const Json& json);
  bool HasProperty(std::string_view name) const { return Get(name) != nullptr; }
  float GetFloat(std::string_view name) const;
  Color GetColor(std::string_view name) const;
  Ref<Texture> GetTexture(std::string_view name) const;

 private:
  const Value* Get(std::string_view name) const;
};
