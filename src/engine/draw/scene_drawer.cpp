#include "engine/draw/scene_drawer.h"

#include "core/log.h"
#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"
#include "engine/draw/shader_program.h"

namespace {

constexpr int kShadowUnit = 7;  // of the texture units; materials have the others
constexpr uint32_t kColor = 0;  // the pass that is neither outline nor depth

constexpr float kFineness[] = {0.5f, 1.3f, 2};  // of round bodies, by Detail

int Detail() { return DrawQuality::maximumShaderLod >= 400 ? 2 : DrawQuality::maximumShaderLod >= 200 ? 1 : 0; }

Mesh* FineEnough(Mesh* mesh, float pixels) {
  while (mesh->coarser && pixels < mesh->coarserBelow) mesh = mesh->coarser.get();
  return mesh;
}

template <class Item>
auto KindOf(const Item& item) {
  return std::tuple(item.order, item.material.get(), item.own, item.mesh.get(), item.slot, item.mirrored);
}

}  // namespace

void SceneDrawer::Begin(const CameraView& camera, const Lighting& light) {
  myCamera = camera;
  myLight = light;
  myView = camera.ViewMatrix();
  myWorldToPicture = camera.ProjectionMatrix() * myView;
  myEye = myView.Inverse().Position();
  myScreenHeight = 2 / camera.ProjectionMatrix().At(1, 1);
  if (myLight.shadowStrength <= 0) myLight.shadowSize = 0;
  if (Screen::IsSoftware()) myLight.shadowSize /= 2;  // a quarter of the work, and hardly to be seen
  if (myLight.shadowSize > 0) AimSun();
  for (auto* items : {&mySolid, &myFronts, &myTransparent, &myCasters}) items->clear();
  myPaints.clear();
}

// At a ball around what the camera sees, so that the picture keeps its scale when the camera turns. It moves by whole
// pixels, or else the shadows' edges would tremble.
void SceneDrawer::AimSun() {
  constexpr float kAbove = 100;  // what stands so far towards the sun still casts a shadow
  float far = std::min(myCamera.far, DrawQuality::shadowDistance), radius = 0;
  Vector3 center = myCamera.ViewportToWorld({0.5f, 0.5f, myCamera.near + (far - myCamera.near) * 0.75f});
  for (float distance : {myCamera.near, far})
    radius = std::max(radius, Vector3::Distance(center, myCamera.ViewportToWorld({0, 0, distance})));
  radius = std::ceil(radius * 1.2f);  // the far corners of a camera that looks down lie beyond
  CameraView sun;
  sun.rotation = Quaternion::LookRotation(myLight.direction);
  Vector3 place = sun.rotation.Inverse() * center;
  float pixel = 2 * radius / static_cast<float>(myLight.shadowSize);
  place = {std::round(place.x / pixel) * pixel, std::round(place.y / pixel) * pixel, place.z - radius - kAbove};
  sun.position = sun.rotation * place;
  mySun = Matrix4::Orthographic({-radius, -radius, 2 * radius, 2 * radius}, 0, 2 * radius + kAbove) * sun.ViewMatrix();
}

bool SceneDrawer::CanAffectPicture(const Bounds& bounds) const {
  if (CameraView::IsInPicture(myWorldToPicture, bounds)) return true;
  if (myLight.shadowSize <= 0) return false;
  // Its shadow reaches as far as it takes the light to come down its height and one unit more.
  Vector3 shadowOffset = myLight.direction * ((bounds.extents.y + 0.5f) / std::max(-myLight.direction.y, 0.1f));
  Vector3 grown =
      bounds.extents + Vector3{std::abs(shadowOffset.x), std::abs(shadowOffset.y), std::abs(shadowOffset.z)};
  return CameraView::IsInPicture(myWorldToPicture, {bounds.center + shadowOffset, grown});
}

void SceneDrawer::Draw(const Ref<Mesh>& mesh, const Matrix4& place, std::span<const Ref<Material>> materials,
                       const ShaderValues* own, const MeshLook& look) {
  if (!Screen::IsDrawing() || !mesh) return;
  const Bounds &local = mesh->GetBounds(), bounds = local.Transformed(place);
  Vector3 x = place.TransformDirection({1, 0, 0}), y = place.TransformDirection({0, 1, 0}),
          z = place.TransformDirection({0, 0, 1});
  float distance = myView.TransformPoint(bounds.center).z;
  float across = 2 * std::max(x.Length() * local.extents.x, z.Length() * local.extents.z);
  float pixels = across * myCamera.PixelArea().height / myScreenHeight * kFineness[Detail()];
  if (!myCamera.orthographic) pixels /= std::max(distance, myCamera.near);
  bool mirrored = Vector3::Dot(Vector3::Cross(x, y), z) < 0;
  bool casts = look.castsShadow && myLight.shadowSize > 0 && bounds.extents.y > 0.001f;  // the ground itself doesn't
  if (own && own->All().empty()) own = nullptr;

  for (uint32_t slot = 0; slot < std::min(mesh->slotStarts.size(), materials.size()); ++slot) {
    const Ref<Material>& material = materials[slot];
    if (!material) continue;
    const Shader& shader = *material->shader;
    Item item{
        material->order, distance, Ref(FineEnough(mesh.get(), pixels)), slot, material, own, mirrored, look.outline,
        look.color,      place};
    if (casts && shader.blend == Blend::Opaque)
      myCasters.emplace_back(item).mesh = Ref(FineEnough(mesh.get(), pixels / 4));
    if (shader.shape.empty() && !CameraView::IsInPicture(myWorldToPicture, bounds)) continue;
    (shader.blend == Blend::Opaque ? mySolid : shader.frontOnly ? myFronts : myTransparent).push_back(std::move(item));
  }
}

void SceneDrawer::Paint(const Matrix4& place, std::function<void(Painter&)> paint, int order) {
  if (!Screen::IsDrawing()) return;
  myTransparent.push_back({.order = order,
                           .distance = myView.TransformPoint(place.Position()).z,
                           .place = place,
                           .paint = myPaints.size()});
  myPaints.push_back(std::move(paint));
}

// What the sun sees: what lies behind it is in the shadow.
void SceneDrawer::CastShadows() {
  static uint32_t frame = 0, map = 0;
  static int size = 0;
  if (!frame) {
    glGenFramebuffers(1, &frame);
    glGenTextures(1, &map);
  }
  glActiveTexture(GL_TEXTURE0 + kShadowUnit);
  glBindTexture(GL_TEXTURE_2D, map);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  if (std::exchange(size, myLight.shadowSize) != size) {
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT16, size, size, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, map, 0);
  }
  glBindTexture(GL_TEXTURE_2D, 0);
  glViewport(0, 0, size, size);
  glDepthMask(true);
  glClear(GL_DEPTH_BUFFER_BIT);
  DrawAll(myCasters, ShaderProgram::kDepth, mySun);
  glActiveTexture(GL_TEXTURE0 + kShadowUnit);
  glBindTexture(GL_TEXTURE_2D, map);
}

void SceneDrawer::End() {
  if (!Screen::IsDrawing()) return;
  for (auto* items : {&mySolid, &myFronts, &myCasters})
    std::ranges::sort(*items, {}, [](const Item& item) { return std::pair(KindOf(item), item.distance); });
  std::ranges::stable_sort(myTransparent, {}, [](const Item& item) { return std::pair(item.order, -item.distance); });
  if (myCasters.empty()) myLight.shadowSize = 0;
  if (myLight.shadowSize > 0) CastShadows();

  Rect part = myCamera.PixelArea();
  Gpu::SetTarget(myCamera.target.get(), part);
  glDepthMask(true);
  if (myCamera.clear != ClearFlags::Nothing) {
    Color sky = myCamera.background;
    glEnable(GL_SCISSOR_TEST);
    glScissor(int(part.x), int(part.y), int(part.width), int(part.height));
    glClearColor(sky.r * sky.a, sky.g * sky.a, sky.b * sky.a, sky.a);
    glClear(GL_DEPTH_BUFFER_BIT | (myCamera.clear == ClearFlags::Color ? GL_COLOR_BUFFER_BIT : 0));
    glDisable(GL_SCISSOR_TEST);
  }
  DrawAll(mySolid, kColor, myWorldToPicture);
  DrawAll(mySolid, ShaderProgram::kOutline, myWorldToPicture);
  for (uint32_t pass : {uint32_t(ShaderProgram::kDepth), kColor, uint32_t(ShaderProgram::kOutline)})
    DrawAll(myFronts, pass, myWorldToPicture);

  myPainter.Start(myWorldToPicture, myCamera.target, part, true);
  myPainter.myRight = {myView.At(0, 0), myView.At(0, 1), myView.At(0, 2)};
  myPainter.myUp = {myView.At(1, 0), myView.At(1, 1), myView.At(1, 2)};
  for (auto item = myTransparent.begin(); item != myTransparent.end();) {
    auto meshes = std::find_if(item, myTransparent.end(), [](const Item& one) { return !one.mesh; });
    if (meshes != item) {
      myPainter.Flush();
      DrawAll({std::exchange(item, meshes), meshes}, kColor, myWorldToPicture);
    } else {
      myPainter.Reset(item->place);
      Guard([&] { myPaints[item++->paint](myPainter); });
    }
  }
  myPainter.End();
  for (auto* items : {&mySolid, &myFronts, &myTransparent, &myCasters}) items->clear();
  myPaints.clear();
}

void SceneDrawer::DrawAll(std::span<const Item> items, uint32_t pass, const Matrix4& camera) {
  for (auto from = items.begin(); from != items.end();) {
    auto to = std::find_if(from, items.end(), [&](const Item& item) { return KindOf(item) != KindOf(*from); });
    Guard([&] { DrawAlike({from, to}, pass, camera); });
    from = to;
  }
}

void SceneDrawer::SetValues(const Item& item, uint32_t pass, const Matrix4& camera) {
  Shader& shader = *item.material->shader;
  auto valueOf = [&](const ShaderValues::Value& given) {
    const ShaderValues::Value* value = item.own ? item.own->Find(given.name) : nullptr;
    if (!value) value = item.material->Find(given.name);
    if (!value) value = Shader::Globals().Find(given.name);
    return value ? value : &given;
  };
  uint32_t variant = pass;
  for (auto& value : shader.defaults.All())
    if (value.kind == ShaderValues::Kind::Texture && valueOf(value)->texture) variant |= ShaderProgram::kTextures;
  if (pass == kColor && shader.lit) {
    if (myLight.shadowSize > 0 && (!shader.twoTone || shader.defaults.Find("_Shaded")))
      variant |= ShaderProgram::kShadows;
    auto* gloss = shader.defaults.Find("_Gloss");
    if (Detail() == 2 && gloss && valueOf(*gloss)->vector.r > 0) variant |= ShaderProgram::kHighlights;
  }

  auto& program = ShaderProgram::Use(shader, variant);
  Vector3 shine = myLight.direction.Normalized();
  Matrix4 toShadow = Matrix4::Transform({0.5f, 0.5f, 0.5f}, Quaternion::Identity(), {0.5f, 0.5f, 0.5f}) * mySun;
  glUniformMatrix4fv(program.camera, 1, false, camera.m.data());
  glUniform3fv(program.eye, 1, &myEye.x);
  glUniform1f(program.screenHeight, myScreenHeight);
  glUniform3fv(program.lightDirection, 1, &shine.x);
  glUniform3fv(program.lightColor, 1, &myLight.color.r);
  glUniform3fv(program.ambientColor, 1, &myLight.ambient.r);
  glUniform1i(program.shadowMap, kShadowUnit);
  glUniform1f(program.shadowStrength, myLight.shadowStrength);
  glUniformMatrix4fv(program.toShadow, 1, false, toShadow.m.data());
  Color far = Color::Lerp(myCamera.background, {}, 0.4f).WithAlpha(myLight.haze);
  glUniform4fv(program.haze, 1, &far.r);
  auto least = [](float a) { return std::min(a, 1.f); };
  Color dim{least(myLight.ambient.r * 1.8f), least(myLight.ambient.g * 1.8f), least(myLight.ambient.b * 1.8f), 1};
  glUniform3f(program.shadeColor, dim.r, dim.g, dim.b);
  glUniform3f(program.sunColor, least(myLight.ambient.r + myLight.color.r) - dim.r,
              least(myLight.ambient.g + myLight.color.g) - dim.g, least(myLight.ambient.b + myLight.color.b) - dim.b);
  int unit = 0;
  for (auto& [given, location] : program.uniforms) {
    auto* value = valueOf(given);
    switch (given.kind) {
      case ShaderValues::Kind::Float:
        glUniform1f(location, value->vector.r);
        break;
      case ShaderValues::Kind::Color:
        glUniform4fv(location, 1, &value->vector.r);
        break;
      case ShaderValues::Kind::Texture:
        Gpu::Bind(unit, value->texture.get());
        glUniform1i(location, unit++);
        break;
    }
  }
}

void SceneDrawer::DrawAlike(std::span<const Item> items, uint32_t pass, const Matrix4& camera) {
  const Item& first = items.front();
  const Shader& shader = *first.material->shader;
  Mesh& mesh = *first.mesh;
  bool outline = pass == ShaderProgram::kOutline, depth = pass == ShaderProgram::kDepth;
  // At the lowest level only those outlines stay that tell something: the ones with a colour of their own.
  if (outline && (!shader.outlined || (Detail() == 0 && !first.material->Find("_OutLineColor")))) return;
  size_t start = mesh.slotStarts[first.slot],
         end = first.slot + 1 < mesh.slotStarts.size() ? mesh.slotStarts[first.slot + 1] : mesh.indices.size();
  if (end <= start || end > mesh.indices.size()) return;

  static std::vector<std::array<Color, 4>> copies;  // three rows of the place, and the colour
  copies.clear();
  for (const Item& item : items) {
    auto row = [&m = item.place.m](int i) { return Color{m[i], m[i + 4], m[i + 8], m[i + 12]}; };
    if (!outline || item.outline) copies.push_back({row(0), row(1), row(2), item.color});
  }
  if (copies.empty()) return;

  SetValues(first, pass, camera);
  mesh.Bind();
  static uint32_t buffer = 0;
  if (!buffer) glGenBuffers(1, &buffer);
  glBindBuffer(GL_ARRAY_BUFFER, buffer);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(copies.size() * sizeof copies[0]), copies.data(), GL_STREAM_DRAW);
  for (uint32_t i = 0; i < 4; ++i) {
    uint32_t attribute = ShaderProgram::kFirstOfCopy + i;
    glVertexAttribPointer(attribute, 4, GL_FLOAT, false, sizeof copies[0], reinterpret_cast<void*>(i * sizeof(Color)));
    glVertexAttribDivisor(attribute, 1);
    glEnableVertexAttribArray(attribute);
  }

  bool solid = shader.blend == Blend::Opaque, bySun = &camera == &mySun;
  (solid ? glDisable : glEnable)(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  glDepthMask(solid || shader.frontOnly);
  glColorMask(!depth, !depth, !depth, !depth);
  (shader.bothSides && !outline ? glDisable : glEnable)(GL_CULL_FACE);
  // An outline is the far side of a body that has been blown up.
  glFrontFace(first.mirrored ^ (myCamera.mirrored && !bySun) ^ outline ? GL_CCW : GL_CW);
  glDrawElementsInstanced(GL_TRIANGLES, GLsizei(end - start), GL_UNSIGNED_INT, reinterpret_cast<void*>(start * 4),
                          GLsizei(copies.size()));
  glColorMask(true, true, true, true);
  glBindVertexArray(0);
  ++DrawQuality::drawCalls;
}
