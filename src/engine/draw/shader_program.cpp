#include "engine/draw/shader_program.h"

#include "core/log.h"
#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"

namespace {

constexpr const char* kVertexCode = R"(
uniform mat4 camera, toShadow;
uniform vec3 eye, lightDirection;
uniform vec4 haze;
uniform float screenHeight;  // in units, at a distance of 1
in vec3 aPosition, aNormal, aCorner;
in vec2 aUv;
in vec4 aColor, aRow0, aRow1, aRow2, aTint;
out vec3 normal, world, local, inShadow;
out vec2 uv;
out vec4 tint;
out vec2 look;  // how much it faces the light, and the haze before it
invariant gl_Position;
void main() {
  mat3 m = transpose(mat3(aRow0.xyz, aRow1.xyz, aRow2.xyz));
  local = aPosition;
  world = m * aPosition + vec3(aRow0.w, aRow1.w, aRow2.w);
  mat3 upright = mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1]));  // also on stretched meshes
  normal = normalize(upright * aNormal) * (dot(upright[0], m[0]) < 0.0 ? -1.0 : 1.0);
  uv = aUv;
  tint = aColor * aTint;
  float width = OUTLINE_WIDTH;
  SHAPE
#ifdef OUTLINE
  width = min(width, 0.008 * screenHeight * (camera * vec4(world, 1.0)).w);
  world += (normal + mat3(normalize(m[0]), normalize(m[1]), normalize(m[2])) * aCorner) * width;
  world += normalize(world - eye) * min(abs(world.y) * 0.2, 0.06);  // no lines where bodies grow out of each other
#endif
#ifdef SHADOWS
  inShadow = (toShadow * vec4(world + normal * 0.06, 1.0)).xyz - vec3(0.0, 0.0, 0.0005);
#endif
  gl_Position = camera * vec4(world, 1.0);
  look = vec2(dot(normal, -lightDirection) - 0.25 * (1.0 - normal.y) * clamp(1.0 - abs(world.y), 0.0, 1.0),
              (gl_Position.w - 15.0) * 0.032 * haze.a);
})";

constexpr const char* kFragmentCode = R"(
uniform vec3 eye, lightDirection, lightColor, ambientColor, shadeColor, sunColor;
uniform highp sampler2DShadow shadowMap;
uniform vec4 haze;
uniform float shadowStrength, saturation;
in vec3 normal, world, local, inShadow;
in vec2 uv;
in vec4 tint;
in vec2 look;
out vec4 result;
void main() {
  vec4 color = tint;
  vec3 glow = vec3(0.0);
  SURFACE
#if defined(OUTLINE)
  color.rgb = _OutLineColor.rgb;
  glow = vec3(0.0);
#elif defined(LIT)
  float shade = 0.0;
#ifdef SHADOWS
  if (all(lessThan(abs(inShadow - 0.5), vec3(0.5)))) shade = shadowStrength * (1.0 - texture(shadowMap, inShadow));
#endif
#ifdef TWO_TONE
  // Shade and light keep the hue: they square the colour, or what it lacks to white.
  float sun = clamp(look.x * 2.5 + 0.4, 0.0, 1.0) * (1.0 - shade), tone = 0.35 * look.x + 0.2 * sun - 0.37;
  color.rgb *= ((1.0 + tone) - tone * color.rgb) * (shadeColor + sunColor * sun);
#ifdef HIGHLIGHTS
  vec3 toEye = normalize(eye - world);
  glow += sun * _Gloss * clamp((dot(normalize(normal), normalize(toEye - lightDirection)) - 0.975) * 250.0, 0.0, 1.0);
#endif
#else
  vec3 upright = normalize(gl_FrontFacing ? normal : -normal);
  float toLight = dot(upright, -lightDirection) * 0.5 + 0.5;  // soft: light reaches round the sides, and those that face away need no shadow
  shade *= smoothstep(0.5, 0.65, toLight);
  color.rgb *= ambientColor * (0.8 + 0.2 * upright.y) + lightColor * toLight * toLight * (1.0 - shade);
#endif
#endif
  color.rgb += glow;
#if defined(TWO_TONE) || defined(OUTLINE)
  color.rgb += (haze.rgb - color.rgb) * clamp(look.y, 0.0, haze.a);
#endif
#ifdef SATURATED
  color.rgb = max(mix(vec3(dot(color.rgb, vec3(0.3, 0.59, 0.11))), color.rgb, saturation), 0.0);
#endif
#if defined(DEPTH)
  result = vec4(0.0);
#elif BLEND == 0
  result = vec4(color.rgb, 1.0);
#else
  result = vec4(color.rgb * color.a, BLEND == 1 ? color.a : 0.0);
#endif
})";

std::string Filled(std::string code, std::string_view mark, const std::string& by) {
  return code.replace(code.find(mark), mark.size(), by);
}

}  // namespace

ShaderProgram::ShaderProgram(const Shader& shader, uint32_t variant) {
  std::string head = fmt::format("#define BLEND {}\n#define OUTLINE_WIDTH {}\n", int(shader.blend),
                                 shader.outlined ? "_Outline" : "0.0");
  const std::pair<bool, const char*> options[] = {
      {shader.lit, "LIT"},
      {shader.twoTone, "TWO_TONE"},
      {variant & kOutline, "OUTLINE"},
      {variant & kDepth, "DEPTH"},
      {variant & kShadows, "SHADOWS"},
      {variant & kSaturated, "SATURATED"},
      {variant & kHighlights && shader.defaults.Find("_Gloss"), "HIGHLIGHTS"}};
  for (auto [on, option] : options)
    if (on) head += fmt::format("#define {}\n", option);

  std::vector<ShaderValues::Value> values;
  for (const ShaderValues::Value& value : shader.defaults.All()) {
    const char* kinds[] = {"float", "vec4", "sampler2D"};
    head += fmt::format("uniform {} {};\n", kinds[int(value.kind)], value.name);
    values.push_back(value);
    if (value.kind != ShaderValues::Kind::Texture) continue;
    values.push_back({value.name + "_ST", ShaderValues::Kind::Color, {1, 1, 0, 0}, {}});
    head += fmt::format("uniform vec4 {0}_ST;\nvec4 Read{0}(vec2 at) {{ vec4 c = ", value.name);
    head += variant & kTextures ? fmt::format("texture({0}, at * {0}_ST.xy + {0}_ST.zw)", value.name) : "vec4(1.0)";
    head += "; return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c; }\n";
  }
  name = Gpu::Program(head + Filled(kVertexCode, "SHAPE", shader.shape),
                      head + Filled(kFragmentCode, "SURFACE", shader.surface),
                      {"aPosition", "aNormal", "aUv", "aColor", "aCorner", "aRow0", "aRow1", "aRow2", "aTint"});

  auto find = [&](const char* uniform) { return glGetUniformLocation(name, uniform); };
  for (auto& value : values)
    if (int location = find(value.name.c_str()); location >= 0) uniforms.push_back({value, location});
  camera = find("camera");
  eye = find("eye");
  screenHeight = find("screenHeight");
  lightDirection = find("lightDirection");
  lightColor = find("lightColor");
  ambientColor = find("ambientColor");
  shadowMap = find("shadowMap");
  shadowStrength = find("shadowStrength");
  toShadow = find("toShadow");
  saturation = find("saturation");
  haze = find("haze");
  shadeColor = find("shadeColor");
  sunColor = find("sunColor");
}

ShaderProgram::~ShaderProgram() { glDeleteProgram(name); }

const ShaderProgram& ShaderProgram::Use(Shader& shader, uint32_t variant) {
  shader.myPrograms.resize(kCount);
  if (DrawQuality::saturation != 1) variant |= kSaturated;
  auto& program = shader.myPrograms[variant];
  auto build = [&] { program = std::make_shared<ShaderProgram>(shader, variant); };
  if (!program && !Guard(build)) {
    shader.surface = "color = vec4(1.0, 0.0, 1.0, 1.0);";
    shader.shape.clear();
    build();
  }
  glUseProgram(program->name);
  glUniform1f(program->saturation, DrawQuality::saturation);
  return *program;
}
