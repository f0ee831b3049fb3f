#include "engine/draw/shader_program.h"

#include <unordered_map>
#include <unordered_set>

#include "core/log.h"
#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"

namespace {

// The colour of a body in two tones, which are light and shade with a short way from one to the other. `facing` says
// how much the surface faces the sun, -1 to 1, `shadow` how much of the sunlight something else keeps off, 0 to 1, and
// `sun` how much of it is left.
constexpr const char* kTwoTonesCode = R"(
float SunOn(float facing, float shadow) { return clamp(facing * 2.5 + 0.4, 0.0, 1.0) * (1.0 - shadow); }
vec3 InTwoTones(vec3 color, float facing, float sun) {
  // Above 0 the colour is moved towards white, below 0 towards its own square. Both keep the hue.
  float brightness = 0.35 * facing + 0.2 * sun - 0.37;
  color *= (1.0 + brightness) - brightness * color;
  return color * (shadeColor + sunColor * sun);
}
)";

// What the shader of a material adds takes the places of SHAPE and SURFACE. TINT_KIND is `flat` for bodies in two
// tones: each of their triangles is painted in a single colour, that of its last corner, which saves time for every
// pixel.
//
// With BY_CORNER the ground has one colour for each triangle, too, and a pixel only asks how much sunlight it gets. Its
// triangles are large, so that their pixels need their own haze, which those of other bodies take from the corners.
//
// HAND_ON is for the values of ProgramCode.
constexpr const char* kVertexCode = R"(
uniform mat4 camera;          // from the world to the picture
uniform mat4 toShadow;        // from the world to the shadow map
uniform float screenHeight;   // units that fill the picture from bottom to top at a distance of 1

in vec3 aPosition, aNormal;
in vec3 aCorner;  // what an edge needs besides the normal, so that the outlines of both sides meet
in vec2 aUv;
in vec4 aColor;
in vec4 aRow0, aRow1, aRow2, aTint;  // of this copy of the mesh: the rows of its matrix, and its colour

out vec3 normal, world;  // in the world
out vec3 local;          // the position within the mesh
out vec3 inShadow;       // the position in the shadow map
out vec2 uv;
TINT_KIND out vec4 tint;
out vec3 light;  // how much the surface faces the sun and the sky, -1 to 1, and how much haze lies before it
#ifdef BY_CORNER
CORNER_KIND out vec3 inSunlight, inShade;  // the colour of the body there
#endif
#ifdef OUTLINE
flat out vec3 lineColor;
#endif
invariant gl_Position;

void main() {
  mat3 turn = transpose(mat3(aRow0.xyz, aRow1.xyz, aRow2.xyz));
  local = aPosition;
  world = turn * aPosition + vec3(aRow0.w, aRow1.w, aRow2.w);
  // This matrix keeps normals at right angles to the surface, also where the mesh is stretched.
  mat3 turnNormal = mat3(cross(turn[1], turn[2]), cross(turn[2], turn[0]), cross(turn[0], turn[1]));
  bool mirrored = dot(turnNormal[0], turn[0]) < 0.0;
  normal = normalize(turnNormal * aNormal) * (mirrored ? -1.0 : 1.0);
  uv = aUv;
  tint = aColor * aTint;
  float width = OUTLINE_WIDTH;
  SHAPE
#ifdef OUTLINE
  float ahead = (camera * vec4(world, 1.0)).w;
  width = min(width, 0.008 * screenHeight * ahead);  // never more than that part of the picture's height
  world += (normal + mat3(normalize(turn[0]), normalize(turn[1]), normalize(turn[2])) * aCorner) * width;
  // Outlines are pushed away from the eye, so that there are none where bodies grow out of each other.
  world += normalize(world - eye) * min(abs(world.y) * 0.2, 0.06);
#endif
#ifdef SHADOWS
  // A little off the surface, which would else lie in its own shadow here and there.
  inShadow = (toShadow * vec4(world + normal * 0.06, 1.0)).xyz - vec3(0.0, 0.0, 0.0005);
#endif
  gl_Position = camera * vec4(world, 1.0);

  float hazeByDistance = (gl_Position.w - 15.0) * 0.032 * haze.a;
  light = vec3(dot(normal, -lightDirection), normal.y, hazeByDistance);
#ifdef TWO_TONE
  float nearGround = clamp(1.0 - abs(world.y), 0.0, 1.0);
  light.x -= 0.25 * (1.0 - normal.y) * nearGround;  // Sides grow darker towards the ground.
#endif
#ifdef BY_CORNER
  vec4 color = tint;
  SURFACE
  inSunlight = InTwoTones(color.rgb, light.x, 1.0);
  inShade = InTwoTones(color.rgb, light.x, 0.0);
#ifdef GROUND
  inSunlight = mix(inShade, inSunlight, SunOn(light.x, 0.0));
  inShade = mix(inSunlight, inShade, shadowStrength);
#else
  float hazeShare = clamp(light.z, 0.0, haze.a);
  inSunlight = mix(inSunlight, haze.rgb, hazeShare);
  inShade = mix(inShade, haze.rgb, hazeShare);
#endif
#endif
#ifdef OUTLINE
  lineColor = mix(_OutLineColor.rgb, haze.rgb, clamp(light.z, 0.0, haze.a));
#endif
  HAND_ON
})";

constexpr const char* kFragmentCode = R"(
uniform highp sampler2DShadow shadowMap;
uniform float saturation;
in vec3 normal, world, local, inShadow;
in vec2 uv;
TINT_KIND in vec4 tint;
in vec3 light;
#ifdef BY_CORNER
CORNER_KIND in vec3 inSunlight, inShade;
#endif
#ifdef OUTLINE
flat in vec3 lineColor;
#endif
out vec4 result;

void main() {
  vec4 color = tint;
  vec3 glow = vec3(0.0);  // light that is added at the end
#ifndef BY_CORNER
  SURFACE
#endif
#if defined(OUTLINE)
  color.rgb = lineColor;
  glow = vec3(0.0);
#elif defined(BY_CORNER) && defined(GROUND)
#ifdef SHADOWS
  color.rgb = mix(inShade, inSunlight, texture(shadowMap, inShadow));
#else
  color.rgb = inSunlight;
#endif
#elif defined(BY_CORNER)
  color.rgb = mix(inShade, inSunlight, SunOn(light.x, 0.0));
#elif defined(LIT)
  float shadow = 0.0;
#ifdef SHADOWS
  shadow = shadowStrength * (1.0 - texture(shadowMap, inShadow));
#endif
#ifdef TWO_TONE
  float sun = SunOn(light.x, shadow);
  color.rgb = InTwoTones(color.rgb, light.x, sun);
#ifdef HIGHLIGHTS
  vec3 toEye = normalize(eye - world);
  float mirrorsSun = dot(normalize(normal), normalize(toEye - lightDirection));
  glow += sun * _Gloss * clamp((mirrorsSun - 0.975) * 250.0, 0.0, 1.0);
#endif
#else
  vec2 facing = gl_FrontFacing ? light.xy : -light.xy;
  float sun = facing.x * 0.5 + 0.5;  // soft: the light reaches round the sides
  shadow *= smoothstep(0.5, 0.65, sun);                  // Sides that face away are dark already.
  color.rgb *= ambientColor * (0.8 + 0.2 * facing.y) + lightColor * sun * sun * (1.0 - shadow);
#endif
#endif
  color.rgb += glow;
#if defined(TWO_TONE) && !defined(OUTLINE) && (defined(GROUND) || !defined(BY_CORNER))
  color.rgb += (haze.rgb - color.rgb) * clamp(light.z, 0.0, haze.a);
#endif
#ifdef SATURATED
  float grey = dot(color.rgb, vec3(0.3, 0.59, 0.11));
  color.rgb = max(mix(vec3(grey), color.rgb, saturation), 0.0);
#endif
#if defined(DEPTH)
  result = vec4(0.0);
#elif BLEND == 0  // as in the enumeration Blend: opaque
  result = vec4(color.rgb, 1.0);
#else  // Light is added (2) where nothing behind it is taken away.
  result = vec4(color.rgb * color.a, BLEND == 1 ? color.a : 0.0);
#endif
})";

std::string Replaced(std::string code, std::string_view mark, const std::string& by) {
  return code.replace(code.find(mark), mark.size(), by);
}

// Declares a texture and the function Read_T(uv). Its _ST says what part of it is shown. Textures hold colours
// multiplied by their opacity, which that function takes back. A program for bodies without textures (`isUsed` is
// false) reads white.
std::string DeclareTexture(const std::string& name, bool isUsed) {
  std::string texel = isUsed ? fmt::format("texture({0}, at * {0}_ST.xy + {0}_ST.zw)", name) : "vec4(1.0)";
  return fmt::format(
      "uniform sampler2D {0};\n"
      "vec4 Read{0}(vec2 at) {{ vec4 c = {1}; return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c; }}\n",
      name, texel);
}

// The values that all materials have, as far as both codes need them.
constexpr std::pair<const char*, const char*> kSharedValues[] = {
    {"vec3", "eye"},             // where the camera is
    {"vec3", "lightDirection"},  // in which the sun shines
    {"vec3", "lightColor"},      // of the sun
    {"vec3", "ambientColor"},    // of the light from all sides
    {"float", "shadowStrength"},
    {"vec4", "haze"},        // its colour, and how much of it there is in the distance
    {"vec3", "shadeColor"},  // for bodies in two tones: the light in the shade
    {"vec3", "sunColor"}};   // and what the sun adds to it

// What stands before the code for corners and the code for pixels.
struct ProgramCode {
  std::string vertexHead, pixelHead;
  std::string handOn;  // statements for the end of the code for corners

  void Add(const std::string& toBoth) {
    vertexHead += toBoth;
    pixelHead += toBoth;
  }
  // Declares a value that is the same for all corners and pixels. Without a graphics card it takes a pixel long to read
  // such a uniform value, but not what its triangle has. So there the corners hand it on, and the code for pixels means
  // that when it says the name.
  void AddValue(const char* type, const std::string& name) {
    std::string uniform = fmt::format("uniform {} {};\n", type, name);
    if (!Screen::IsSoftware()) return Add(uniform);
    vertexHead += uniform + fmt::format("flat out {} of_{};\n", type, name);
    handOn += fmt::format("of_{0} = {0};\n", name);
    pixelHead += fmt::format("flat in {0} of_{1};\n#define {1} of_{1}\n", type, name);
  }
};

auto& AllPrograms() {
  static auto& all = *new std::unordered_set<ShaderProgram*>;  // The last shaders go when the program ends.
  return all;
}

}  // namespace

// A program of the driver.
struct ShaderProgram::Linked {
  uint32_t name;
  explicit Linked(uint32_t name) : name(name) {}
  Linked(const Linked&) = delete;
  ~Linked() { glDeleteProgram(name); }
};

// Most shaders differ only in their values, and many only in what they do with a colour. They share a program for each
// pass in which the code is the same.
std::shared_ptr<const ShaderProgram::Linked> ShaderProgram::Link(const std::string& vertex, const std::string& pixel) {
  static auto& known = *new std::unordered_map<std::string, std::weak_ptr<const Linked>>;  // by both codes
  auto& program = known[vertex + pixel];
  auto shared = program.lock();
  if (shared) return shared;
  // An attribute's place in this list is its number, to which Mesh and SceneDrawer bind their data.
  shared = std::make_shared<Linked>(Gpu::Program(
      vertex, pixel, {"aPosition", "aNormal", "aUv", "aColor", "aCorner", "aRow0", "aRow1", "aRow2", "aTint"}));
  program = shared;
  return shared;
}

ShaderProgram::~ShaderProgram() { AllPrograms().erase(this); }

void ShaderProgram::FreeAll() {
  if (AllPrograms().empty()) return;
  glUseProgram(0);  // The driver keeps the present one until then.
  for (ShaderProgram* program : AllPrograms()) program->myLinked = nullptr;
}

ShaderProgram::ShaderProgram(const Shader& shader, uint32_t variant) {
  ProgramCode code;
  bool isDepth = variant & kDepth, isOutline = variant & kOutline;
  // Neither the depth nor the outline of an opaque body shows the colour of its surface. Only where the surface has
  // holes must its code run there, too.
  bool hidesColor = isDepth || (isOutline && shader.blend == Blend::Opaque);
  bool hasSurface = !hidesColor || shader.surface.find("discard") != std::string::npos;
  bool isTwoTone = hasSurface && shader.twoTone;
  bool isGround = isTwoTone && shader.defaults.Find("_Shaded");  // Only such bodies in two tones take shadows.
  bool isHighlighted = variant & kHighlights && shader.defaults.Find("_Gloss");
  code.Add(fmt::format("#define BLEND {}\n#define OUTLINE_WIDTH {}\n#define TINT_KIND {}\n#define CORNER_KIND {}\n",
                       static_cast<int>(hidesColor ? Blend::Opaque : shader.blend), isOutline ? "_Outline" : "0.0",
                       isTwoTone ? "flat" : "", isGround ? "flat" : ""));
  const std::pair<bool, const char*> options[] = {{hasSurface && shader.lit, "LIT"},
                                                  {isTwoTone, "TWO_TONE"},
                                                  {isGround, "GROUND"},
                                                  {isOutline, "OUTLINE"},
                                                  {isDepth, "DEPTH"},
                                                  {variant & kShadows, "SHADOWS"},
                                                  {variant & kSaturated && !isDepth, "SATURATED"},
                                                  {variant & kByCorner, "BY_CORNER"},
                                                  {isHighlighted, "HIGHLIGHTS"}};
  for (auto [isOn, option] : options)
    if (isOn) code.Add(fmt::format("#define {}\n", option));
  for (auto [type, value] : kSharedValues) code.AddValue(type, value);

  // Only the values that this program uses are declared, so that others may have the same code.
  std::string surface = hasSurface ? shader.surface : "", usingValues = shader.shape + surface;
  if (isOutline) usingValues += "_Outline _OutLineColor";
  if (isHighlighted) usingValues += "_Gloss";
  std::vector<ShaderValues::Value> values;
  for (const ShaderValues::Value& value : shader.defaults.All()) {
    if (usingValues.find(value.name) == std::string::npos) continue;
    values.push_back(value);
    if (value.kind == ShaderValues::Kind::Texture) {
      code.AddValue("vec4", value.name + "_ST");
      code.Add(DeclareTexture(value.name, /*isUsed=*/variant & kTextures));
      Color wholeTexture{1, 1, 0, 0};  // the scale in x and y, and the offset in x and y
      values.push_back({value.name + "_ST", ShaderValues::Kind::Color, wholeTexture, {}});
    } else {
      bool isFloat = value.kind == ShaderValues::Kind::Float;
      code.AddValue(isFloat ? "float" : "vec4", value.name);
    }
  }
  code.Add(kTwoTonesCode);
  std::string vertexCode = Replaced(Replaced(kVertexCode, "SHAPE", shader.shape), "HAND_ON", code.handOn);
  myLinked = Link(code.vertexHead + Replaced(vertexCode, "SURFACE", variant & kByCorner ? surface : ""),
                  code.pixelHead + Replaced(kFragmentCode, "SURFACE", surface));
  name = myLinked->name;
  AllPrograms().insert(this);

  auto find = [&](const char* uniform) { return glGetUniformLocation(name, uniform); };  // -1 when it isn't used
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

const ShaderProgram& ShaderProgram::Use(Shader& shader, uint32_t variant) {
  shader.myPrograms.resize(kCount);
  if (DrawQuality::saturation != 1) variant |= kSaturated;
  auto& program = shader.myPrograms[variant];
  auto build = [&] { program = std::make_shared<ShaderProgram>(shader, variant); };
  bool isBuilt = program && program->myLinked;
  if (!isBuilt && !Guard(build)) {  // The shader's own code has an error. Its bodies are shown in magenta.
    shader.surface = "color = vec4(1.0, 0.0, 1.0, 1.0);";
    shader.shape.clear();
    build();
  }
  glUseProgram(program->name);
  glUniform1f(program->saturation, DrawQuality::saturation);
  return *program;
}
