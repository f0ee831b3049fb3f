/*
 * Gathers what one camera is to show and draws it in one go at the end. Begin fixes the camera's
 * matrices and empties the two lists, Draw and Paint add items to them, and End sends them to the
 * graphics card. Opaque slots are drawn first, as they fill the depth buffer against which the
 * rest is tested. DrawMesh serves both the shadows and the picture, and takes its projection from
 * myAll, which CastShadows exchanges for the sun's meanwhile.
 */
#include "engine/draw/stage.h"

#include "core/log.h"
#include "engine/draw/gpu.h"

constexpr int kShadowUnit = 7;  // of the texture units; materials have the others
// Shared by all stages, and 0 until shadows are cast for the first time.
static uint32_t sShadowMap = 0;

void Stage::Begin(const CameraView& camera, const Lighting& light) {
  myCamera = camera;
  myLight = light;
  myView = camera.View();
  myAll = camera.Projection() * myView;
  myEye = myView.Inverse().Position();
  mySolid.clear();
  myClear.clear();
}

void Stage::Draw(const Ref<Mesh>& mesh, const Matrix4& place, std::span<const Ref<Material>> materials,
                 const ShaderValues* own) {
  if (!Screen::IsDrawing() || !mesh) return;
  // All slots of a mesh share the depth of its middle, so clear slots of one mesh keep the order
  // of the slots.
  float distance = myView.Affine(place.Affine(mesh->GetBounds().center)).z;
  for (uint32_t slot = 0; slot < std::min(mesh->slots.size(), materials.size()); ++slot) {
    const Ref<Material>& material = materials[slot];
    if (!material) continue;
    auto& items = material->shader->blend == Blend::Opaque ? mySolid : myClear;
    items.push_back({material->order, distance, mesh, slot, material, own, {}, place});
  }
}

void Stage::Paint(const Matrix4& place, std::function<void(Painter&)> paint, int order) {
  if (!Screen::IsDrawing()) return;
  // Goes among the clear items, so it is sorted together with clear meshes and casts no shadow.
  myClear.push_back({order, myView.Affine(place.Position()).z, {}, 0, {}, nullptr, std::move(paint), place});
}

// What the sun sees: what lies behind it is in the shadow.
void Stage::CastShadows() {
  constexpr float kReach = 60;   // from the camera; further away there are none
  constexpr float kAbove = 100;  // what stands so far towards the sun still casts one
  static uint32_t frame = 0;
  static int size = 0;
  if (!frame) {
    glGenFramebuffers(1, &frame);
    glGenTextures(1, &sShadowMap);
  }
  glActiveTexture(GL_TEXTURE0 + kShadowUnit);
  glBindTexture(GL_TEXTURE_2D, sShadowMap);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  if (std::exchange(size, myLight.shadowSize) != size) {
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT24, size, size, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, sShadowMap, 0);
  }
  // A texture mustn't be bound for reading while it is drawn into, and DrawMesh points the shader
  // at this unit.
  glBindTexture(GL_TEXTURE_2D, 0);

  // A ball around what the camera sees, so that the picture keeps its scale when the camera turns. It moves
  // by whole pixels, or else the shadows' edges would tremble.
  float far = std::min(myCamera.far, kReach), radius = 0;
  Vector3 center = myCamera.ViewportToWorld({0.5f, 0.5f, (myCamera.near + far) / 2});
  for (float distance : {myCamera.near, far})
    radius = std::max(radius, Vector3::Distance(center, myCamera.ViewportToWorld({0, 0, distance})));
  // Whole numbers keep tiny rounding differences from changing the scale: 41.3 and 41.4 both give
  // 42.
  radius = std::ceil(radius);
  CameraView sun;
  sun.rotation = Quaternion::LookRotation(myLight.direction);
  Vector3 place = sun.rotation.Inverse() * center;
  float pixel = 2 * radius / static_cast<float>(size);
  // With a radius of 50 and 2000 pixels, a pixel is 0.05 wide, and 1.23 moves to 1.25. The sun
  // stands 100 before the ball, which then lies at depths from 100 to 200, just up to the far end
  // of the projection below.
  place = {std::round(place.x / pixel) * pixel, std::round(place.y / pixel) * pixel, place.z - radius - kAbove};
  sun.position = sun.rotation * place;
  Matrix4 seen = Matrix4::Orthographic({-radius, -radius, 2 * radius, 2 * radius}, 0, 2 * radius + kAbove) * sun.View();
  // Brings -1 to 1 into the 0 to 1 of texture coordinates and depths.
  myToShadow = Matrix4::Place({0.5f, 0.5f, 0.5f}, Quaternion::Identity(), {0.5f, 0.5f, 0.5f}) * seen;

  glViewport(0, 0, size, size);
  // glClear obeys the depth mask, which clear meshes leave off.
  glDepthMask(true);
  glClear(GL_DEPTH_BUFFER_BIT);
  std::swap(myAll, seen);
  for (const Item& item : mySolid) Guard([&] { DrawMesh(item); });
  std::swap(myAll, seen);
  glActiveTexture(GL_TEXTURE0 + kShadowUnit);
  glBindTexture(GL_TEXTURE_2D, sShadowMap);
}

void Stage::End() {
  if (!Screen::IsDrawing()) return;
  if (myLight.shadowSize > 0) CastShadows();
  Rect part = myCamera.Pixels();
  // Has to follow CastShadows, which leaves its own framebuffer and viewport set.
  Gpu::Aim(myCamera.target.get(), part);
  glDepthMask(true);
  if (myCamera.clear != ClearFlags::Nothing) {
    Color sky = myCamera.background;
    // glClear ignores the viewport, so without the scissors it would wipe the target outside this
    // camera's part too.
    glEnable(GL_SCISSOR_TEST);
    glScissor(int(part.x), int(part.y), int(part.width), int(part.height));
    glClearColor(sky.r * sky.a, sky.g * sky.a, sky.b * sky.a, sky.a);
    glClear(GL_DEPTH_BUFFER_BIT | (myCamera.clear == ClearFlags::Color ? GL_COLOR_BUFFER_BIT : 0));
    glDisable(GL_SCISSOR_TEST);
  }
  std::stable_sort(mySolid.begin(), mySolid.end(), [](const Item& a, const Item& b) {
    if (a.order != b.order) return a.order < b.order;
    return a.material.get() < b.material.get();  // alike ones together
  });
  // The order outweighs the distance: an item of order 1 at 50 is drawn after one of order 0 at 2.
  std::stable_sort(myClear.begin(), myClear.end(), [](const Item& a, const Item& b) {
    return a.order != b.order ? a.order < b.order : a.distance > b.distance;
  });
  for (const Item& item : mySolid) Guard([&] { DrawMesh(item); });
  myPainter.Start(myAll, myCamera.target, part, true);
  myPainter.myRight = {myView.At(0, 0), myView.At(0, 1), myView.At(0, 2)};
  myPainter.myUp = {myView.At(1, 0), myView.At(1, 1), myView.At(1, 2)};
  for (const Item& item : myClear)
    Guard([&] {
      if (item.paint) {
        myPainter.Reset(item.place);
        item.paint(myPainter);
      } else {
        // What the painter still holds comes before this mesh in the order, so it has to be drawn
        // first.
        myPainter.Flush();
        DrawMesh(item);
      }
    });
  myPainter.End();
  mySolid.clear();
  myClear.clear();
}

void Stage::DrawMesh(const Item& item) {
  Shader& shader = *item.material->shader;
  shader.Use();
  const Matrix4& place = item.place;
  glUniformMatrix4fv(shader.myPlace, 1, false, place.m.data());
  glUniformMatrix4fv(shader.myCamera, 1, false, myAll.m.data());
  Vector3 shine = myLight.direction.Normalized();
  glUniform3f(shader.myEye, myEye.x, myEye.y, myEye.z);
  glUniform3f(shader.myLight[0], shine.x, shine.y, shine.z);
  glUniform3fv(shader.myLight[1], 1, &myLight.color.r);
  glUniform3fv(shader.myLight[2], 1, &myLight.ambient.r);
  // Set even without shadows, or else the sampler would stay at unit 0, among the material's
  // textures.
  glUniform1i(shader.myShadow[0], kShadowUnit);
  glUniform1f(shader.myShadow[1], myLight.shadowSize > 0 ? myLight.shadowStrength : 0);
  glUniformMatrix4fv(shader.myShadow[2], 1, false, myToShadow.m.data());
  // Textures can take units 0 to 6; an eighth would displace the shadow map.
  int unit = 0;
  for (const Shader::Uniform& uniform : shader.myUniforms) {
    // The nearest value wins: the object's own, then the material's, the global one, and last the
    // shader's default.
    const ShaderValues::Value* value = item.own ? item.own->Find(uniform.value.name) : nullptr;
    if (!value) value = item.material->Find(uniform.value.name);
    if (!value) value = Shader::Globals().Find(uniform.value.name);
    if (!value) value = &uniform.value;
    switch (uniform.value.kind) {
      case ShaderValues::Kind::Float:
        glUniform1f(uniform.location, value->vector.r);
        break;
      case ShaderValues::Kind::Color:
        glUniform4fv(uniform.location, 1, &value->vector.r);
        break;
      case ShaderValues::Kind::Texture:
        Gpu::Bind(unit, value->texture.get());
        glUniform1i(uniform.location, unit++);
        break;
    }
  }
  Mesh& mesh = *item.mesh;
  mesh.Bind();
  bool solid = shader.blend == Blend::Opaque;
  (solid ? glDisable : glEnable)(GL_BLEND);
  // Expects colours already multiplied by their alpha, as the background is in End: 0.8 at alpha
  // 0.5 comes as 0.4.
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glEnable(GL_DEPTH_TEST);
  // Clear meshes are tested against the depth but don't write it, so they hide nothing drawn after
  // them.
  glDepthMask(solid);
  (shader.bothSides ? glDisable : glEnable)(GL_CULL_FACE);
  Vector3 x = place.Direction({1, 0, 0}), y = place.Direction({0, 1, 0}), z = place.Direction({0, 0, 1});
  // A place that mirrors, such as a scale of -1 on x alone, reverses the way triangles run. A
  // mirrored camera does so too, and both together cancel out.
  bool turned = Vector3::Dot(Vector3::Cross(x, y), z) < 0;
  glFrontFace(turned != myCamera.mirrored ? GL_CCW : GL_CW);
  // A slot ends where the next one starts: with slots {0, 36} and 60 indices, the second has 24.
  size_t start = mesh.slots[item.slot],
         end = item.slot + 1 < mesh.slots.size() ? mesh.slots[item.slot + 1] : mesh.indices.size();
  // An empty slot is skipped. The offset counts bytes, 4 for each index, so index 36 is at 144.
  if (end > start && end <= mesh.indices.size())
    glDrawElements(GL_TRIANGLES, GLsizei(end - start), GL_UNSIGNED_INT, reinterpret_cast<void*>(start * 4));
  glBindVertexArray(0);
}
