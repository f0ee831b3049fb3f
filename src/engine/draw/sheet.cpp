#include "engine/draw/sheet.h"

#include <cstddef>
#include <cstring>

#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"

namespace {
// What the shapes of a batch need. Without a graphics card each of them costs for every pixel, so that a large shape
// shares its batch with none that needs more.
enum Needs : uint8_t { kTexture = 1, kShape = 2, kEffect = 4, kBlend = 8, kLarge = 16 };
constexpr float kLargePixels = 128 * 128;
constexpr size_t kMostVertices = 65000;

constexpr const char* kVertexCode = R"(
uniform mat4 camera;
in vec3 aPosition;
in vec2 aUv, aLocal;
in vec4 aShape, aColor, aEffect;
in uvec4 aFlags;
out vec2 uv, local;
out vec4 color;
flat out vec4 shape, effect;
flat out uvec4 flags;
void main() {
  gl_Position = camera * vec4(aPosition, 1.0);
  uv = aUv; local = aLocal; shape = aShape; color = aColor; effect = aEffect; flags = aFlags;
})";

// Everything is multiplied by its opacity, so that covering and adding light are one blend mode.
constexpr const char* kFragmentCode = R"(
uniform sampler2D map;
in vec2 uv, local;
in vec4 color;
flat in vec4 shape, effect;
flat in uvec4 flags;
out vec4 result;
void main() {
  vec4 c = vec4(color.rgb * color.a, color.a);
#if NEEDS & 1
  vec4 texel = texture(map, uv);
  if (flags.x != 0u) c *= texel;
#endif
#if NEEDS & 2
  float pixel = max(length(dFdx(local)), 1e-6);
  if (flags.y != 0u) {
    vec2 corner = abs(local) - shape.xy + shape.z;
    float outside = length(max(corner, 0.0)) + min(max(corner.x, corner.y), 0.0) - shape.z;
    float edge = shape.w;
    if (edge > 0.0) c *= 1.0 - smoothstep(-edge, edge, outside);
    else c *= clamp(0.5 - outside / pixel, 0.0, 1.0);
    if (edge < 0.0) c *= clamp(0.5 + (outside - edge) / pixel, 0.0, 1.0);
  }
#endif
#if NEEDS & 4
  c.rgb = mix(c.rgb, vec3(dot(c.rgb, vec3(0.299, 0.587, 0.114))), effect.a) + effect.rgb * c.a;
  if (flags.z != 0u) c.a = 0.0;
#endif
  result = c;
})";

void UseProgram(uint8_t needs, const Matrix4& camera) {
  static struct {
    uint32_t name;
    int camera;
  } programs[kBlend];
  auto& program = programs[needs % kBlend];
  if (!program.name) {
    program.name = Gpu::Program(kVertexCode, fmt::format("#define NEEDS {}\n{}", needs % kBlend, kFragmentCode),
                                {"aPosition", "aUv", "aLocal", "aShape", "aColor", "aEffect", "aFlags"});
    program.camera = glGetUniformLocation(program.name, "camera");
  }
  glUseProgram(program.name);
  glUniformMatrix4fv(program.camera, 1, false, camera.m.data());
}

struct Pipe {
  uint32_t array, buffers[2];
};
}  // namespace

bool Sheet::HasRoomFor(size_t corners) const { return vertices.size() + corners <= kMostVertices; }

void Sheet::Add(std::span<const Vertex> corners, const Ref<Texture>& texture) {
  const Vertex& pen = corners[0];
  bool effect = pen.additive || !(pen.effect == Pixel(0, 0, 0, 0));
  bool opaque = !pen.shaped && !effect && (!pen.textured || texture->IsOpaque()) &&
                std::all_of(corners.begin(), corners.end(), [](auto& corner) { return corner.color.a == 255; });
  auto needs = uint8_t(pen.textured * kTexture | pen.shaped * kShape | effect * kEffect | !opaque * kBlend);
  Vector3 area = Vector3::Cross(corners[1].position - pen.position, corners[2].position - pen.position);
  if (!inWorld && std::abs(area.z) * pixels.x * pixels.y > kLargePixels) needs |= kLarge;
  auto fits = [&](const Batch& batch) {
    if (pen.textured && batch.texture && !(batch.texture == texture)) return false;
    auto suffers = [both = (batch.needs | needs) % kLarge](uint8_t own) {
      return own & kLarge && own % kLarge != both;
    };
    return !suffers(batch.needs) && !suffers(needs);
  };
  if (batches.empty() || !fits(batches.back())) batches.push_back({{}, 0, indices.size()});
  batches.back().needs |= needs;
  if (pen.textured && !batches.back().texture) batches.back().texture = texture;

  size_t first = vertices.size();
  vertices.insert(vertices.end(), corners.begin(), corners.end());
  size_t at = indices.size();
  indices.resize(at + (corners.size() - 2) * 3);
  for (size_t i = 2; i < corners.size(); ++i)
    for (size_t corner : {size_t(0), i - 1, i}) indices[at++] = uint16_t(first + corner);
}

void Sheet::Clear() {
  batches.clear();
  vertices.clear();
  indices.clear();
}

bool Sheet::operator==(const Sheet& other) const {
  return projection == other.projection && part == other.part && batches == other.batches && indices == other.indices &&
         vertices.size() == other.vertices.size() &&
         std::memcmp(vertices.data(), other.vertices.data(), vertices.size() * sizeof(Vertex)) == 0;
}

void Sheet::Draw() const {
  static const Pipe pipe = [] {
    Pipe made{};
    glGenVertexArrays(1, &made.array);
    glGenBuffers(2, made.buffers);
    glBindVertexArray(made.array);
    glBindBuffer(GL_ARRAY_BUFFER, made.buffers[0]);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, made.buffers[1]);
    auto floats = [](uint32_t place, int count, size_t offset) {
      glVertexAttribPointer(place, count, GL_FLOAT, false, sizeof(Vertex), reinterpret_cast<void*>(offset));
    };
    auto bytes = [](uint32_t place, size_t offset) {
      glVertexAttribPointer(place, 4, GL_UNSIGNED_BYTE, true, sizeof(Vertex), reinterpret_cast<void*>(offset));
    };
    floats(0, 3, offsetof(Vertex, position));
    floats(1, 2, offsetof(Vertex, uv));
    floats(2, 2, offsetof(Vertex, local));
    floats(3, 4, offsetof(Vertex, half));
    bytes(4, offsetof(Vertex, color));
    bytes(5, offsetof(Vertex, effect));
    glVertexAttribIPointer(6, 4, GL_UNSIGNED_BYTE, sizeof(Vertex), reinterpret_cast<void*>(offsetof(Vertex, textured)));
    for (uint32_t i = 0; i < 7; ++i) glEnableVertexAttribArray(i);
    return made;
  }();
  glBindVertexArray(pipe.array);
  glBindBuffer(GL_ARRAY_BUFFER, pipe.buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Vertex)), vertices.data(), GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 2), indices.data(), GL_STREAM_DRAW);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glDisable(GL_CULL_FACE);
  (inWorld ? glEnable : glDisable)(GL_DEPTH_TEST);
  glDepthMask(false);
  for (size_t i = 0; i < batches.size(); ++i) {
    auto& [texture, needs, first] = batches[i];
    size_t end = i + 1 < batches.size() ? batches[i + 1].first : indices.size();
    UseProgram(needs, projection);
    if (texture) Gpu::Bind(0, texture.get());
    // A large picture of about its own size needs none of its smaller copies, and is read much faster without them.
    const Vertex* corner = &vertices[indices[first]];
    bool whole = Screen::IsSoftware() && texture && needs & kLarge && end - first == 6 &&
                 (corner[2].uv - corner->uv).Length() * float(std::max(texture->Width(), texture->Height())) <
                     2 * Vector3::Distance(corner[2].position, corner->position) * pixels.x;
    if (whole) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    (needs & kBlend ? glEnable : glDisable)(GL_BLEND);
    glDrawElements(GL_TRIANGLES, GLsizei(end - first), GL_UNSIGNED_SHORT, reinterpret_cast<void*>(first * 2));
    if (whole) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 1000);
    ++DrawQuality::drawCalls;
  }
  glBindVertexArray(0);
}
