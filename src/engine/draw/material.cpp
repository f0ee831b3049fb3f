#include "engine/draw/material.h"

#include "core/codec.h"
#include "core/log.h"

const ShaderValues::Value* ShaderValues::Find(std::string_view name) const {
  for (const Value& value : myValues)
    if (value.name == name) return &value;
  return nullptr;
}

// The value of that name, which is added when there is none. The caller sets what it holds.
ShaderValues::Value& ShaderValues::Set(std::string_view name, Kind kind) {
  if (const Value* known = Find(name)) {
    auto& value = const_cast<Value&>(*known);
    value.kind = kind;
    return value;
  }
  return myValues.emplace_back(Value{std::string(name), kind, {}, {}});
}

namespace {
Map<std::string, Ref<Shader>>& Shaders() {
  static auto& shaders = *new Map<std::string, Ref<Shader>>;
  if (!shaders.empty()) return shaders;
  struct Row {
    const char* name;
    Blend blend;
    bool lit;
  };
  for (auto [name, blend, lit] : {Row{"Lit", Blend::Opaque, true},
                                  {"Unlit", Blend::Opaque, false},
                                  {"Transparent", Blend::Alpha, true},
                                  {"TransparentUnlit", Blend::Alpha, false},
                                  {"Additive", Blend::Additive, false}}) {
    auto shader = New<Shader>();
    shader->name = name;
    // Without other values it is white.
    shader->defaults.SetColor("_Color", {});
    shader->defaults.SetTexture("_MainTex", {});
    shader->surface = "color *= _Color * Read_MainTex(uv);";
    shader->blend = blend;
    shader->lit = lit;
    shader->bothSides = blend != Blend::Opaque;  // One sees the far side through the near one.
    shaders[name] = shader;
  }
  // ofModels: for heroes and their things. Effects that tint or outline take only materials whose shader is so marked.
  auto toon = New<Shader>(*shaders["Lit"]);
  toon->name = "Toon";
  toon->twoTone = toon->outlined = toon->ofModels = true;
  toon->defaults.SetFloat("_Gloss", 0);
  toon->defaults.SetFloat("_Outline", 0.05f);
  toon->defaults.SetColor("_OutLineColor", Color::Hex(0x2B2140));
  shaders["Toon"] = toon;
  return shaders;
}
}  // namespace

Ref<Shader> Shader::Find(std::string_view name) { return Shaders().Get(name); }
void Shader::Add(Ref<Shader> shader) { Shaders()[shader->name] = shader; }
ShaderValues& Shader::Globals() {
  static auto& globals = *new ShaderValues;
  return globals;
}

// A number, a colour or four numbers, or the path of a texture; null is a texture that isn't there.
static void ReadValue(ShaderValues& values, const std::string& name, const Json& value) {
  // Names without a _ are those of members, and the caller has read all that there are.
  if (!name.starts_with('_')) value.ThrowExpected("nothing: \"" + name + "\" isn't known");
  if (value.IsNumber()) {
    values.SetFloat(name, static_cast<float>(value.AsNumber()));
  } else if (value.IsNull() || (value.IsString() && !value.AsString().starts_with('#'))) {
    Ref<Texture> texture;
    Codec<Ref<Texture>>::FromJson(value, texture);
    values.SetTexture(name, texture);
  } else {
    Color read;
    Codec<Color>::FromJson(value, read);
    values.SetColor(name, read);
  }
}

Ref<Shader> Shader::Read(const Json& json) {
  Ref<Shader> like = Find("Lit");
  if (auto* name = json.Find("like")) Codec<Ref<Shader>>::FromJson(*name, like);
  auto shader = New<Shader>(*like);
  shader->myPrograms.clear();  // They run the code of the other one.
  struct Flag {
    std::string_view key;
    bool* member;
  };
  const Flag flags[] = {
      {"lit", &shader->lit},           {"bothSides", &shader->bothSides}, {"twoTone", &shader->twoTone},
      {"outlined", &shader->outlined}, {"frontOnly", &shader->frontOnly}, {"ofModels", &shader->ofModels}};
  for (auto& [key, value] : json.AsObject()) {
    auto* flag = std::ranges::find(flags, key, &Flag::key);
    bool isFlag = flag != std::end(flags);
    if (isFlag)
      *flag->member = value.AsBool();
    else if (key == "blend")
      Codec<Blend>::FromJson(value, shader->blend);
    else if (key == "surface")  // code, which runs after that of the shader that this one is like
      shader->surface += value.AsString();
    else if (key == "shape")
      shader->shape += value.AsString();
    else if (key != "like")
      ReadValue(shader->defaults, key, value);
  }
  return shader;
}

Material::Material(std::string_view shaderName, Color color) : shader(Shader::Find(shaderName)) {
  if (!shader) {
    LogUtils::Error("No shader {}", shaderName);
    shader = Shader::Find("Lit");
  }
  SetColor("_Color", color);
}

Ref<Material> Material::Read(const Json& json) {
  auto material = New<Material>();  // It is white until "_Color" comes, even if its shader has another colour.
  for (auto& [key, value] : json.AsObject()) {
    if (key == "shader")
      Codec<Ref<Shader>>::FromJson(value, material->shader);
    else if (key == "name")
      material->name = value.AsString();
    else if (key == "order")
      material->order = static_cast<int>(value.AsInteger());
    else  // a value for its shader, as "_Color"
      ReadValue(*material, key, value);
  }
  if (!material->shader) json.ThrowExpected("a material with a shader");
  return material;
}

Ref<Material> Material::Plain(std::string_view shaderName) {
  static auto& plain = *new Map<std::string, Ref<Material>>;
  if (!Shader::Find(shaderName)) return {};
  auto& material = plain[std::string(shaderName)];
  if (!material) material = New<Material>(shaderName);
  return material;
}

const ShaderValues::Value* Material::Get(std::string_view name) const {
  const Value* own = Find(name);
  return own ? own : shader->defaults.Find(name);
}
float Material::GetFloat(std::string_view name) const {
  const Value* value = Get(name);
  return value ? value->vector.r : 0;
}
Color Material::GetColor(std::string_view name) const {
  const Value* value = Get(name);
  return value ? value->vector : Color{0, 0, 0, 0};
}
Ref<Texture> Material::GetTexture(std::string_view name) const {
  const Value* value = Get(name);
  return value ? value->texture : Ref<Texture>();
}
