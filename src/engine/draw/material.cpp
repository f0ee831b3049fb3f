#include "engine/draw/material.h"

#include "core/codec.h"
#include "core/log.h"
#include "engine/draw/gpu.h"
#include "engine/template.h"

const ShaderValues::Value* ShaderValues::Find(std::string_view name) const {
  for (const Value& value : myValues)
    if (value.name == name) return &value;
  return nullptr;
}

ShaderValues::Value& ShaderValues::Set(std::string_view name, Kind kind) {
  if (const Value* known = Find(name)) {
    auto& value = const_cast<Value&>(*known);
    value.kind = kind;
    return value;
  }
  return myValues.emplace_back(Value{std::string(name), kind, {}, {}});
}

namespace {
constexpr const char* kVertexHead = R"(
uniform mat4 place, camera;
uniform vec3 eye;
in vec3 aPosition, aNormal;
in vec2 aUv;
in vec4 aColor;
out vec3 normal, world;
out vec2 uv;
out vec4 tint;
)";
constexpr const char* kVertexBody = R"(
void main() {
  world = (place * vec4(aPosition, 1.0)).xyz;
  mat3 m = mat3(place);  // normals stay upright on stretched meshes
  normal = normalize(mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1])) * aNormal);
  uv = aUv;
  tint = aColor;
  SHAPE
  gl_Position = camera * vec4(world, 1.0);
})";
constexpr const char* kFragmentHead = R"(
uniform vec3 eye, lightDirection, lightColor, ambientColor;
uniform highp sampler2DShadow shadowMap;
uniform float shadowStrength;
uniform mat4 toShadow;
in vec3 normal, world;
in vec2 uv;
in vec4 tint;
out vec4 result;
float Shade(vec3 facing) {  // how much of the sun is hidden, with soft edges
  vec3 at = (toShadow * vec4(world + facing * 0.05, 1.0)).xyz;
  if (shadowStrength <= 0.0 || any(greaterThan(abs(at - 0.5), vec3(0.5)))) return 0.0;
  float pixel = 0.75 / float(textureSize(shadowMap, 0).x), seen = 0.0;
  for (int i = 0; i < 4; ++i)
    seen += texture(shadowMap, at + vec3(i % 2 == 0 ? -pixel : pixel, i < 2 ? -pixel : pixel, -0.0005));
  return shadowStrength * (1.0 - seen / 4.0);
}
)";
constexpr const char* kFragmentBody = R"(
void main() {
  vec4 color = tint;
  SURFACE
#ifdef LIT
  vec3 facing = normalize(gl_FrontFacing ? normal : -normal);
  float toLight = dot(facing, -lightDirection) * 0.5 + 0.5;  // soft: light reaches round the sides
  float shade = Shade(facing) * smoothstep(0.5, 0.65, toLight);  // sides that face away are dark by themselves
  color.rgb *= ambientColor * (0.8 + 0.2 * facing.y) + lightColor * toLight * toLight * (1.0 - shade);
#endif
#if BLEND == 0
  result = vec4(color.rgb, 1.0);
#else
  result = vec4(color.rgb * color.a, BLEND == 1 ? color.a : 0.0);
#endif
})";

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
    shader->defaults.SetColor("_Color", {});
    shader->defaults.SetTexture("_MainTex", {});
    shader->surface = "color *= _Color * Read_MainTex(uv);";
    shader->blend = blend;
    shader->lit = lit;
    shader->bothSides = blend != Blend::Opaque;
    shaders[name] = shader;
  }
  return shaders;
}
std::string Filled(std::string code, std::string_view mark, const std::string& by) {
  return code.replace(code.find(mark), mark.size(), by);
}
}  // namespace

Ref<Shader> Shader::Find(std::string_view name) { return Shaders().Get(name); }
void Shader::Add(Ref<Shader> shader) { Shaders()[shader->name] = shader; }
ShaderValues& Shader::Globals() {
  static auto& globals = *new ShaderValues;
  return globals;
}
Shader::~Shader() {
  if (myProgram) glDeleteProgram(myProgram);
}

void Shader::Use() {
  if (!myProgram && !Guard([&] { Build(); })) {
    surface = "color = vec4(1.0, 0.0, 1.0, 1.0);";
    shape.clear();
    Build();
  }
  glUseProgram(myProgram);
}

void Shader::Build() {
  std::string declared, readers;
  std::vector<ShaderValues::Value> values;
  for (const ShaderValues::Value& value : defaults.All()) {
    const char* kinds[] = {"float ", "vec4 ", "sampler2D "};
    declared += std::string("uniform ") + kinds[int(value.kind)] + value.name + ";\n";
    values.push_back(value);
    if (value.kind != ShaderValues::Kind::Texture) continue;
    declared += "uniform vec4 " + value.name + "_ST;\n";
    readers += "vec4 Read" + value.name + "(vec2 at) { vec4 c = texture(" + value.name + ", at * " + value.name +
               "_ST.xy + " + value.name + "_ST.zw); return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c; }\n";
    values.push_back({value.name + "_ST", ShaderValues::Kind::Color, {1, 1, 0, 0}, {}});
  }
  std::string options =
      (lit ? "#define LIT\n" : "") + std::string("#define BLEND ") + std::to_string(int(blend)) + "\n";
  myProgram = Gpu::Program(declared + kVertexHead + Filled(kVertexBody, "SHAPE", shape),
                           options + declared + kFragmentHead + readers + Filled(kFragmentBody, "SURFACE", surface),
                           {"aPosition", "aNormal", "aUv", "aColor"});
  auto find = [&](const std::string& uniform) { return glGetUniformLocation(myProgram, uniform.c_str()); };
  for (auto& value : values) myUniforms.push_back({value, find(value.name)});
  myPlace = find("place");
  myCamera = find("camera");
  myEye = find("eye");
  const char* lights[] = {"lightDirection", "lightColor", "ambientColor"};
  const char* shadows[] = {"shadowMap", "shadowStrength", "toShadow"};
  for (int i = 0; i < 3; ++i) myLight[i] = find(lights[i]), myShadow[i] = find(shadows[i]);
}

Material::Material(std::string_view shaderName, Color color) : shader(Shader::Find(shaderName)) {
  if (!shader) {
    LogUtils::Error("No shader {}", shaderName);
    shader = Shader::Find("Lit");
  }
  SetColor("_Color", color);
}

Ref<Material> Material::Read(const Json& json) {
  auto* name = json.Find("shader");
  auto material = New<Material>(name ? name->AsString() : "Lit");
  for (auto& [key, value] : json.AsObject()) {
    if (key == "shader") continue;
    if (key == "order") {
      material->order = static_cast<int>(value.AsInteger());
    } else if (value.IsNumber()) {
      material->SetFloat(key, static_cast<float>(value.AsNumber()));
    } else if (value.IsString() && !value.AsString().starts_with('#')) {
      auto texture = Assets::find<Texture> ? Assets::find<Texture>(value.AsString()) : nullptr;
      if (!texture) value.Fail("the path of a texture");
      material->SetTexture(key, texture);
    } else {
      Color read;
      Codec<Color>::FromJson(value, read);
      material->SetColor(key, read);
    }
  }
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
