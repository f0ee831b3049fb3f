#include "engine/draw/sheet.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>

#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"

namespace {

// What the shapes of a batch need. Without a graphics card each of these costs time for every pixel. A large shape
// therefore shares its batch with none that needs more.
enum Needs : uint8_t {
  kTexture = 1,
  kShape = 2,   // round corners, soft edges or a frame
  kEffect = 4,  // added light or grey
  kBlend = 8,   // lets something through
  kLarge = 16
};
constexpr uint8_t kProgramNeeds = kTexture | kShape | kEffect;  // for which there is a program each
constexpr float kLargePixels = 128 * 128;
constexpr size_t kMostVertices = 65000;  // so that their numbers fit into 16 bits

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

// All colours are multiplied by their opacity, so that covering and adding light are one way of blending.
constexpr const char* kFragmentCode = R"(
uniform sampler2D map;
in vec2 uv, local;
in vec4 color;
flat in vec4 shape;   // half the size of the box, radius, edge; see Sheet::Vertex
flat in vec4 effect;  // added colour, grey
flat in uvec4 flags;  // textured, shaped, additive
out vec4 result;
void main() {
  vec4 c = vec4(color.rgb * color.a, color.a);
#if NEEDS & 1
  vec4 texel = texture(map, uv);
  if (flags.x != 0u) c *= texel;
#endif
#if NEEDS & 2
  float pixel = max(length(dFdx(local)), 1e-6);  // its width, as local counts
  if (flags.y != 0u) {
    vec2 corner = abs(local) - shape.xy + shape.z;
    float outside = length(max(corner, 0.0)) + min(max(corner.x, corner.y), 0.0) - shape.z;  // distance from the edge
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
  struct Program {
    uint32_t name = 0;  // 0 until it is built
    int camera = 0;
  };
  static Program programs[kProgramNeeds + 1];
  needs &= kProgramNeeds;  // The others make no difference to the program.
  // Effects are rare and small. They share one program, as each needs more than a megabyte.
  if (needs & kEffect) needs = kProgramNeeds;
  auto& program = programs[needs];
  if (!program.name) {
    program.name = Gpu::Program(kVertexCode, fmt::format("#define NEEDS {}\n{}", needs, kFragmentCode),
                                {"aPosition", "aUv", "aLocal", "aShape", "aColor", "aEffect", "aFlags"});
    program.camera = glGetUniformLocation(program.name, "camera");
  }
  glUseProgram(program.name);
  glUniformMatrix4fv(program.camera, 1, false, camera.m.data());
}

// The buffers through which all sheets go, and how a vertex lies in them.
struct Stream {
  uint32_t array = 0, vertices = 0, indices = 0;  // names for OpenGL

  Stream() {
    glGenVertexArrays(1, &array);
    glGenBuffers(1, &vertices);
    glGenBuffers(1, &indices);
    glBindVertexArray(array);
    glBindBuffer(GL_ARRAY_BUFFER, vertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    using Vertex = Sheet::Vertex;
    auto floats = [](uint32_t attribute, int count, size_t offset) {
      glVertexAttribPointer(attribute, count, GL_FLOAT, false, sizeof(Vertex), reinterpret_cast<void*>(offset));
    };
    auto colors = [](uint32_t attribute, size_t offset) {
      glVertexAttribPointer(attribute, 4, GL_UNSIGNED_BYTE, /*normalized=*/true, sizeof(Vertex),
                            reinterpret_cast<void*>(offset));
    };
    // The numbers are the places of the attributes in the list of UseProgram.
    floats(0, 3, offsetof(Vertex, position));
    floats(1, 2, offsetof(Vertex, uv));
    floats(2, 2, offsetof(Vertex, local));
    floats(3, 4, offsetof(Vertex, half));  // with radius and edge behind it
    colors(4, offsetof(Vertex, color));
    colors(5, offsetof(Vertex, effect));
    glVertexAttribIPointer(6, 4, GL_UNSIGNED_BYTE, sizeof(Vertex), reinterpret_cast<void*>(offsetof(Vertex, textured)));
    for (uint32_t attribute = 0; attribute < 7; ++attribute) glEnableVertexAttribArray(attribute);
  }
};

}  // namespace

bool Sheet::HasRoomFor(size_t corners) const { return vertices.size() + corners <= kMostVertices; }

void Sheet::Add(std::span<const Vertex> corners, const Ref<Texture>& texture) {
  const Vertex& first = corners[0];  // Only places and colours differ from corner to corner.
  bool hasEffect = first.additive || !(first.effect == Pixel(0, 0, 0, 0));
  bool hasOpaqueColors =
      std::all_of(corners.begin(), corners.end(), [](auto& corner) { return corner.color.a == 255; });
  bool isOpaque = hasOpaqueColors && !first.shaped && !hasEffect && (!first.textured || texture->IsOpaque());
  uint8_t needs = 0;
  if (first.textured) needs |= kTexture;
  if (first.shaped) needs |= kShape;
  if (hasEffect) needs |= kEffect;
  if (!isOpaque) needs |= kBlend;
  Vector3 area = Vector3::Cross(corners[1].position - first.position, corners[2].position - first.position);
  bool isLarge = std::abs(area.z) * pixelsPerUnit.x * pixelsPerUnit.y > kLargePixels;
  if (!inWorld && isLarge) needs |= kLarge;

  // Without a graphics card each of the needs costs time for every pixel. So a large shape shares its batch with none
  // that needs more than itself.
  auto fitsInto = [&](const Batch& batch) {
    if (first.textured && batch.texture && !(batch.texture == texture)) return false;
    uint8_t together = (batch.needs | needs) & ~kLarge;
    auto losesTime = [&](uint8_t own) { return (own & kLarge) && (own & ~kLarge) != together; };
    return !losesTime(batch.needs) && !losesTime(needs);
  };
  if (batches.empty() || !fitsInto(batches.back()))
    batches.push_back({.texture = {}, .needs = 0, .firstIndex = indices.size()});
  Batch& batch = batches.back();
  batch.needs |= needs;
  if (first.textured && !batch.texture) batch.texture = texture;

  // Triangles around the first corner.
  size_t firstVertex = vertices.size();
  vertices.insert(vertices.end(), corners.begin(), corners.end());
  size_t next = indices.size();
  indices.resize(next + (corners.size() - 2) * 3);
  for (size_t i = 2; i < corners.size(); ++i)
    for (size_t corner : {size_t{0}, i - 1, i}) indices[next++] = static_cast<uint16_t>(firstVertex + corner);
}

void Sheet::Clear() {
  batches.clear();
  vertices.clear();
  indices.clear();
}

// Only sheets of the user interface are compared. They have the same `target` and `inWorld`, and their `pixelsPerUnit`
// follows from the projection.
bool Sheet::operator==(const Sheet& other) const {
  return projection == other.projection && part == other.part && batches == other.batches && indices == other.indices &&
         vertices.size() == other.vertices.size() &&
         std::memcmp(vertices.data(), other.vertices.data(), vertices.size() * sizeof(Vertex)) == 0;
}

namespace {

void DrawBatch(const Sheet& sheet, const Sheet::Batch& batch, size_t endIndex) {
  auto& [texture, needs, firstIndex] = batch;
  UseProgram(needs, sheet.projection);
  if (texture) Gpu::Bind(/*unit=*/0, texture.get());

  // Textures have smaller copies for when they are shrunk. A large picture that is shown in about its own size needs
  // none of them, and without a graphics card it is read much faster when they are switched off.
  bool isOnePicture = texture && needs & kLarge && endIndex - firstIndex == 6;  // two triangles
  bool skipsCopies = false;
  if (Screen::IsSoftware() && isOnePicture) {
    // The four corners of a rectangle stand side by side.
    const Sheet::Vertex *corner = &sheet.vertices[sheet.indices[firstIndex]], *opposite = corner + 2;
    float texels =
        (opposite->uv - corner->uv).Length() * static_cast<float>(std::max(texture->Width(), texture->Height()));
    float pixels = Vector3::Distance(opposite->position, corner->position) * sheet.pixelsPerUnit.x;
    skipsCopies = texels < 2 * pixels;
  }
  if (skipsCopies) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
  (needs & kBlend ? glEnable : glDisable)(GL_BLEND);
  size_t firstByte = firstIndex * sizeof(uint16_t);
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(endIndex - firstIndex), GL_UNSIGNED_SHORT,
                 reinterpret_cast<void*>(firstByte));
  if (skipsCopies) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 1000);  // the default
  ++DrawQuality::drawCalls;
}

// Hands the shapes to the graphics processor, and calls `draw` with each batch and the index behind its last one.
template <class F>
void DrawBatches(const Sheet& sheet, const F& draw) {
  static const Stream stream;
  auto& vertices = sheet.vertices;
  auto& indices = sheet.indices;
  glBindVertexArray(stream.array);
  glBindBuffer(GL_ARRAY_BUFFER, stream.vertices);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Sheet::Vertex)), vertices.data(), GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 2), indices.data(), GL_STREAM_DRAW);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // The program has multiplied the colours by their opacity.
  glDisable(GL_CULL_FACE);
  if (sheet.inWorld) Gpu::NeedDepth();
  (sheet.inWorld ? glEnable : glDisable)(GL_DEPTH_TEST);
  glDepthMask(false);  // Shapes may let through what lies behind them, so they hide nothing that comes later.
  auto& batches = sheet.batches;
  for (size_t i = 0; i < batches.size(); ++i)
    draw(batches[i], i + 1 < batches.size() ? batches[i + 1].firstIndex : indices.size());
  glBindVertexArray(0);
}

}  // namespace

void Sheet::Draw() const {
  DrawBatches(*this, [this](const Batch& batch, size_t endIndex) { DrawBatch(*this, batch, endIndex); });
}

void Gpu::DrawParts(const Sheet& sheet, std::span<const Rect> parts) {
  glEnable(GL_SCISSOR_TEST);
  DrawBatches(sheet, [&](const Sheet::Batch& batch, size_t endIndex) {
    Rect area = AreaOf(sheet, batch.firstIndex, endIndex);
    for (const Rect& part : parts) {
      Rect common = part.Intersection(area);
      bool isBatchInPart = common.width > 0 && common.height > 0;
      if (!isBatchInPart) continue;
      glScissor(static_cast<int>(part.x), static_cast<int>(part.y), static_cast<int>(part.width),
                static_cast<int>(part.height));
      DrawBatch(sheet, batch, endIndex);
    }
  });
  glDisable(GL_SCISSOR_TEST);
}

Rect Gpu::AreaOf(const Sheet& sheet, size_t firstIndex, size_t endIndex) {
  Vector2 min{INFINITY, INFINITY}, max = -min;
  for (size_t index = firstIndex; index < endIndex; ++index) {
    Vector3 place = sheet.projection.TransformPoint(sheet.vertices[sheet.indices[index]].position);
    min = {std::min(min.x, place.x), std::min(min.y, place.y)};
    max = {std::max(max.x, place.x), std::max(max.y, place.y)};
  }
  const Rect& target = sheet.part;
  auto toPixels = [&](Vector2 place) {  // The picture goes from -1 to 1.
    return Vector2{target.x + (place.x + 1) / 2 * target.width, target.y + (place.y + 1) / 2 * target.height};
  };
  return Rect::Between(toPixels(min), toPixels(max)).Grown(1);  // with room for smooth edges
}
