#include "engine/draw/scene_drawer.h"

#include "core/log.h"
#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"
#include "engine/draw/shader_program.h"

namespace {

constexpr int kShadowUnit = 7;  // the texture unit of the shadow map; materials have those below it
constexpr uint32_t kColorPass = 0;

enum Detail { Low, Medium, High };
// The quality settings (QualityAdjust) tell it by one of the numbers 100, 250 and 400.
Detail DetailOfQuality() {
  if (DrawQuality::maximumShaderLod >= 400) return High;
  return DrawQuality::maximumShaderLod >= 200 ? Medium : Low;
}

// The coarsest mesh that still looks round when it is so many pixels wide on the screen.
Mesh* FineEnough(Mesh* mesh, float pixels) {
  while (mesh->coarser && pixels < mesh->coarserBelow) mesh = mesh->coarser.get();
  return mesh;
}

// That of a body which has only a colour and a texture.
const std::string& PlainSurface() {
  static const std::string& plain = Shader::Find("Toon")->surface;
  return plain;
}

// See KeptScene. They are never destroyed, as the context may end before them.
struct KeptPictures {
  Ref<Texture> drawn;   // as the bodies were drawn, with stairs at their edges
  Ref<Texture> smooth;  // the same with smooth edges; empty for a camera without CameraLens::smoothEdges
};
KeptPictures& Kept() {
  static auto& pictures = *new KeptPictures;
  return pictures;
}

// What the shadow map shows, for TakeLastShadows.
struct LastShadows {
  Lighting light;
  Matrix4 sun;             // from the world to the map
  Matrix4 worldToPicture;  // of the camera for which it was drawn
  bool isWhole = false;    // Otherwise it has only what casts shadows on the changed parts of a picture.
} ourLastShadows;

// Bodies in two tones have their own shade, and take shadows only when their shader asks for it.
bool TakesShadows(const Shader& shader) { return shader.lit && (!shader.twoTone || shader.defaults.Find("_Shaded")); }

// Items of the same kind can be drawn at once.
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
  myScreenHeight = 2 / camera.ProjectionMatrix().At(1, 1);  // in units, at a distance of 1
  if (myLight.shadowStrength <= 0) myLight.shadowSize = 0;
  if (Screen::IsSoftware()) myLight.shadowSize /= 2;  // a quarter of the work, and hardly to be seen
  if (myLight.shadowSize > 0) AimSun();
  for (auto* items : {&mySolid, &myFronts, &myTransparent, &myCasters}) items->clear();
  myPaints.clear();
  // Only such a picture can be kept, so that the next frames draw no more than what has changed.
  bool fillsScreen = !camera.target && camera.viewport == Rect{0, 0, 1, 1} && camera.clear == ClearFlags::Color;
  myMayBeKept = fillsScreen && Gpu::TakesBackground();
  if (!myMayBeKept) return;
  myKeptScene.Begin(camera, light, /*shadowBlur=*/2 * myShadowPixel);
  StartPainter();  // Paint needs it at once, to find out what has changed.
}

// Aims the sun's view at a ball around what the camera sees. A ball stays as large when the camera turns, and it is
// moved by whole pixels of the shadow map, or else the edges of the shadows would tremble.
void SceneDrawer::AimSun() {
  constexpr float kAbove = 100;  // What stands so far towards the sun still casts a shadow.
  float far = std::min(myCamera.far, DrawQuality::shadowDistance), radius = 0;
  // What the camera sees widens with the distance, so that the middle of the ball lies nearer to the far end.
  Vector3 center = myCamera.ViewportToWorld({0.5f, 0.5f, myCamera.near + (far - myCamera.near) * 0.75f});
  for (float distance : {myCamera.near, far})
    radius = std::max(radius, Vector3::Distance(center, myCamera.ViewportToWorld({0, 0, distance})));
  // With some room, as the outermost pixels of the map stay empty. Rounding errors, which change as the camera turns,
  // don't change a whole number.
  radius = std::ceil(radius * 1.2f);

  CameraView sun;
  sun.rotation = Quaternion::LookRotation(myLight.direction);
  Vector3 position = sun.rotation.Inverse() * center;  // along the sun's own axes
  myShadowPixel = 2 * radius / static_cast<float>(myLight.shadowSize);
  position.x = std::round(position.x / myShadowPixel) * myShadowPixel;
  position.y = std::round(position.y / myShadowPixel) * myShadowPixel;
  position.z -= radius + kAbove;
  sun.position = sun.rotation * position;
  mySun = Matrix4::Orthographic({-radius, -radius, 2 * radius, 2 * radius}, 0, 2 * radius + kAbove) * sun.ViewMatrix();
}

bool SceneDrawer::CanAffectPicture(const Bounds& bounds) const {
  if (CameraView::IsInPicture(myWorldToPicture, bounds)) return true;
  if (myLight.shadowSize <= 0) return false;
  // The shadow ends where the light has come down by the height of the body and one unit more. All that lies between
  // the body and that place may be in its shadow.
  float down = std::max(-myLight.direction.y, 0.1f);  // A low sun would make endless shadows.
  Vector3 halfOfShadow = myLight.direction * ((bounds.extents.y + 0.5f) / down);
  Vector3 extents =
      bounds.extents + Vector3{std::abs(halfOfShadow.x), std::abs(halfOfShadow.y), std::abs(halfOfShadow.z)};
  return CameraView::IsInPicture(myWorldToPicture, {bounds.center + halfOfShadow, extents});
}

void SceneDrawer::Draw(const Ref<Mesh>& mesh, const Matrix4& toWorld, std::span<const Ref<Material>> materials,
                       const ShaderValues* own, const MeshLook& look) {
  if (!Screen::IsDrawing() || !mesh) return;
  const Bounds &local = mesh->GetBounds(), bounds = local.Transformed(toWorld);
  Vector3 x = toWorld.TransformDirection({1, 0, 0});
  Vector3 y = toWorld.TransformDirection({0, 1, 0});
  Vector3 z = toWorld.TransformDirection({0, 0, 1});
  bool isMirrored = Vector3::Dot(Vector3::Cross(x, y), z) < 0;
  bool isFlat = bounds.extents.y <= 0.001f;  // as the ground, which casts no shadow
  bool casts = look.castsShadow && myLight.shadowSize > 0 && !isFlat;
  if (own && own->All().empty()) own = nullptr;  // so that it can be drawn at once with others

  // How wide it is on the screen decides how round it has to be.
  constexpr float kFineness[] = {0.5f, 1.3f, 2};  // by Detail
  float distance = myView.TransformPoint(bounds.center).z;
  float width = 2 * std::max(x.Length() * local.extents.x, z.Length() * local.extents.z);
  float pixels = width * myCamera.PixelArea().height / myScreenHeight * kFineness[DetailOfQuality()];
  if (!myCamera.orthographic) pixels /= std::max(distance, myCamera.near);
  // Without a graphics card bodies have fewer corners while all of the picture moves, as nobody can count them then.
  if (myMayBeKept && myKeptScene.IsCameraMoving()) pixels /= 2;

  for (uint32_t slot = 0; slot < std::min(mesh->slotStarts.size(), materials.size()); ++slot) {
    const Ref<Material>& material = materials[slot];
    if (!material) continue;
    const Shader& shader = *material->shader;
    Item item{.order = material->order,
              .distance = distance,
              .mesh = Ref(FineEnough(mesh.get(), pixels)),
              .slot = slot,
              .material = material,
              .own = own,
              .mirrored = isMirrored,
              .outline = look.outline,
              .color = look.color,
              .toWorld = toWorld};
    bool isSolid = shader.blend == Blend::Opaque, isCaster = casts && isSolid;
    bool keepsShape = shader.shape.empty();  // Otherwise it may reach out of its bounds.
    bool isInPicture = !keepsShape || CameraView::IsInPicture(myWorldToPicture, bounds);
    if (!isInPicture && !isCaster) continue;
    Ref<Mesh> casting(FineEnough(mesh.get(), pixels / 4));  // A shadow may be coarser.
    if (myMayBeKept) {
      bool isNew = isInPicture ? item.mesh->myChanged : casting->myChanged;
      KeptScene::Shadows shadows{.casts = isCaster, .takes = isInPicture && TakesShadows(shader)};
      item.body = myKeptScene.AddBody(*mesh, isNew, toWorld, material, own, look.color, shadows);
    }
    // What has faded away would cost as much as what is seen. It is skipped only if it surely leaves no trace: a body
    // that is `frontOnly` still hides what lies behind it, and another surface may have an opacity of its own.
    // KeptScene got it above nevertheless, as it compares the bodies of two frames one by one.
    bool isUnseen = !isSolid && !shader.frontOnly && look.color.a <= 0 && shader.surface == PlainSurface();
    if (isUnseen) continue;
    if (isCaster) myCasters.emplace_back(item).mesh = casting;
    if (!isInPicture) continue;
    auto& seeThrough = shader.frontOnly ? myFronts : myTransparent;
    (isSolid ? mySolid : seeThrough).push_back(std::move(item));
  }
}

void SceneDrawer::Paint(const Matrix4& toWorld, std::function<void(Painter&)> paint, int order) {
  if (!Screen::IsDrawing()) return;
  size_t body = 0;
  if (myMayBeKept) {  // Only what is painted tells whether it has changed. It is painted again when its turn comes.
    myPainter.Reset(toWorld);
    Guard([&] { paint(myPainter); });
    body = myKeptScene.AddPainted(myPainter.mySheet);
    myPainter.mySheet.Clear();
  }
  myTransparent.push_back({.order = order,
                           .distance = myView.TransformPoint(toWorld.Position()).z,
                           .toWorld = toWorld,
                           .paint = myPaints.size(),
                           .body = body});
  myPaints.push_back(std::move(paint));
}

// Without a graphics card the shadows are drawn in every second frame only while the camera moves. In between this
// takes those of the last frame, where everything was nearly at the same place. False when they must be drawn.
bool SceneDrawer::TakeLastShadows() {
  constexpr float kNear = 0.05f;  // of half the width of the map
  bool isMoving = !myCamera.target && !(ourLastShadows.worldToPicture == myWorldToPicture);
  bool isTheirTurn = Gpu::drawsSlow;  // true in every second frame, and in each one with a graphics card
  if (!isMoving || isTheirTurn || !ourLastShadows.isWhole || !(ourLastShadows.light == myLight)) return false;
  for (size_t i = 0; i < mySun.m.size(); ++i)
    if (std::abs(mySun.m[i] - ourLastShadows.sun.m[i]) > kNear) return false;  // Another camera looks elsewhere.
  mySun = ourLastShadows.sun;
  return true;
}

// Draws the shadow map: how far the sun sees. What lies behind that is in the shadow. `isWhole` says that all of the
// picture is drawn, and not only its changed parts.
void SceneDrawer::CastShadows(bool isWhole) {
  ourLastShadows = {myLight, mySun, myWorldToPicture, isWhole};
  static uint32_t frame = 0, map = 0;  // names of the frame buffer and of its texture
  static int size = 0;
  if (!frame) {
    glGenFramebuffers(1, &frame);
    glGenTextures(1, &map);
  }
  glActiveTexture(GL_TEXTURE0 + kShadowUnit);
  glBindTexture(GL_TEXTURE_2D, map);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  if (size != myLight.shadowSize) {
    size = myLight.shadowSize;
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT16, size, size, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, map, 0);
  }
  glBindTexture(GL_TEXTURE_2D, 0);  // It can't be read while it is drawn into.
  glDepthMask(true);
  glClear(GL_DEPTH_BUFFER_BIT);
  // The outermost pixels stay empty, so that there is no shadow beyond the map either.
  glViewport(1, 1, size - 2, size - 2);
  glEnable(GL_SCISSOR_TEST);
  glScissor(1, 1, size - 2, size - 2);
  DrawAll(myCasters, ShaderProgram::kDepth, mySun);
  glDisable(GL_SCISSOR_TEST);
  glActiveTexture(GL_TEXTURE0 + kShadowUnit);
  glBindTexture(GL_TEXTURE_2D, map);
}

void SceneDrawer::End() {
  if (!Screen::IsDrawing()) return;
  std::optional<ChangedParts> changed;  // nothing: the picture isn't kept, and all of it is drawn
  if (myMayBeKept) {
    KeptPictures& kept = Kept();
    changed = myKeptScene.FindChanges(/*hasPicture=*/bool(kept.drawn));
    if (!changed) kept = {};
    // New pictures are empty. FindChanges has been told that there were none, and has given all of them.
    if (changed && !kept.drawn) {
      kept.drawn = Texture::Target(Screen::Width(), Screen::Height(), /*samples=*/0);
      if (myCamera.smoothEdges) {
        kept.smooth = Texture::Target(Screen::Width(), Screen::Height(), /*samples=*/0);
        Gpu::DropDepth(*kept.smooth);
      }
    }
  }
  bool isSame = changed && changed->IsEmpty();
  if (!isSame) {
    // Solid bodies of one kind stand side by side. What lets light through goes from far to near.
    for (auto* items : {&mySolid, &myFronts, &myCasters})
      std::ranges::sort(*items, {}, [](const Item& item) { return std::pair(KindOf(item), item.distance); });
    std::ranges::stable_sort(myTransparent, {}, [](const Item& item) { return std::pair(item.order, -item.distance); });
    if (changed) {  // Only shadows on the changed parts are drawn.
      auto isUnseen = [&, parts = changed->Rects()](const Item& caster) {
        return !ChangedParts::Touch(parts, myKeptScene.ShadowOf(caster.body));
      };
      std::erase_if(myCasters, isUnseen);
    }
    if (myCasters.empty()) myLight.shadowSize = 0;  // Then no body looks for shadows, which takes time.
    bool isWhole = !changed;
    bool needsNewShadows = myLight.shadowSize > 0 && !(isWhole && TakeLastShadows());
    if (needsNewShadows) CastShadows(isWhole);
  }

  if (changed) {
    DrawKept(*changed);
  } else {
    Rect part = myCamera.PixelArea();
    Gpu::SetTarget(myCamera.target.get(), part);
    Gpu::NeedDepth();
    if (myCamera.clear != ClearFlags::Nothing) {
      glEnable(GL_SCISSOR_TEST);
      Gpu::Clear(part, myCamera.clear == ClearFlags::Color ? std::optional(myCamera.background) : std::nullopt);
      glDisable(GL_SCISSOR_TEST);
    }
    DrawPicture();
  }
  for (auto* items : {&mySolid, &myFronts, &myTransparent, &myCasters}) items->clear();
  myPaints.clear();
}

// Draws the changed parts of the picture that is kept, and shows it behind the user interface.
void SceneDrawer::DrawKept(const ChangedParts& changed) {
  const KeptPictures& kept = Kept();
  if (!changed.IsEmpty()) {
    myCamera.target = kept.drawn;  // The next Begin sets another camera.
    Gpu::Point(kept.drawn.get(), myCamera.PixelArea());
    glEnable(GL_SCISSOR_TEST);
    const std::vector<Rect> parts = changed.Rects();
    for (const Rect& part : parts) {
      myPart = &part;
      Gpu::Clear(part, myCamera.background);
      DrawPicture();
    }
    glDisable(GL_SCISSOR_TEST);
    myPart = nullptr;
    if (kept.smooth) {
      for (const Rect& part : parts) Gpu::CopySmoothed(*kept.drawn, part, *kept.smooth);
    }
  }
  Gpu::SetBackground(kept.smooth ? kept.smooth : kept.drawn, changed);
}

// Draws what the camera sees into the target that is set.
void SceneDrawer::DrawPicture() {
  DrawAll(mySolid, kColorPass, myWorldToPicture);
  // FinishPart frees the memory that a software driver needs for all triangles that wait to be drawn. The changed parts
  // of a kept picture have only few.
  bool isWhole = !myPart;
  if (isWhole) Gpu::FinishPart();
  DrawAll(mySolid, ShaderProgram::kOutline, myWorldToPicture);
  // Fronts let light through, but only their nearest surface is seen. Their depth comes first, so that afterwards no
  // other one passes the test.
  for (uint32_t pass :
       {static_cast<uint32_t>(ShaderProgram::kDepth), kColorPass, static_cast<uint32_t>(ShaderProgram::kOutline)})
    DrawAll(myFronts, pass, myWorldToPicture);

  StartPainter();
  for (auto item = myTransparent.begin(); item != myTransparent.end();) {
    auto endOfMeshes = std::find_if(item, myTransparent.end(), [](const Item& one) { return !one.mesh; });
    if (endOfMeshes != item) {
      myPainter.Flush();  // What was painted so far lies behind them.
      DrawAll({item, endOfMeshes}, kColorPass, myWorldToPicture);
      item = endOfMeshes;
    } else {
      myPainter.Reset(item->toWorld);
      if (IsInPart(*item)) Guard([&] { myPaints[item->paint](myPainter); });
      ++item;
    }
  }
  myPainter.End();
}

bool SceneDrawer::IsInPart(const Item& item) const {
  if (!myPart) return true;  // All of the picture is being drawn.
  return ChangedParts::Touch({myPart, 1}, myKeptScene.AreaOf(item.body));
}

void SceneDrawer::StartPainter() {
  myPainter.Start(myWorldToPicture, myCamera.target, myCamera.PixelArea(), /*inWorld=*/true);
  // The rows of this matrix are the directions of the camera.
  myPainter.myRight = {myView.At(0, 0), myView.At(0, 1), myView.At(0, 2)};
  myPainter.myUp = {myView.At(1, 0), myView.At(1, 1), myView.At(1, 2)};
}

// Items of one kind stand side by side, and are drawn by a single call.
void SceneDrawer::DrawAll(std::span<const Item> items, uint32_t pass, const Matrix4& camera) {
  for (auto first = items.begin(); first != items.end();) {
    auto isOther = [&](const Item& item) { return KindOf(item) != KindOf(*first); };
    auto end = std::find_if(first, items.end(), isOther);
    Guard([&] { DrawAlike({first, end}, pass, camera); });
    first = end;
  }
}

// Chooses the program for an item, and gives it all values that don't differ among the items that are drawn at once.
void SceneDrawer::SetValues(const Item& item, uint32_t pass, const Matrix4& camera) {
  Shader& shader = *item.material->shader;
  auto valueOf = [&](const ShaderValues::Value& byDefault) {
    const ShaderValues::Value* value = item.own ? item.own->Find(byDefault.name) : nullptr;
    if (!value) value = item.material->Find(byDefault.name);
    if (!value) value = Shader::Globals().Find(byDefault.name);
    return value ? value : &byDefault;
  };

  // A program does no more than what this item needs.
  uint32_t variant = pass;
  for (auto& value : shader.defaults.All()) {
    bool hasTexture = value.kind == ShaderValues::Kind::Texture && valueOf(value)->texture;
    if (hasTexture) variant |= ShaderProgram::kTextures;
  }
  if (pass == kColorPass && shader.lit) {
    bool takesShadows = TakesShadows(shader);
    if (myLight.shadowSize > 0 && takesShadows) variant |= ShaderProgram::kShadows;
    auto* gloss = shader.defaults.Find("_Gloss");
    bool isGlossy = gloss && valueOf(*gloss)->vector.r > 0;
    if (isGlossy && DetailOfQuality() == High) variant |= ShaderProgram::kHighlights;
    // Most bodies have a plain surface. Its colours in the light and in the shade hardly differ from one corner of a
    // triangle to the next, so that a pixel only has to mix them.
    bool isPlain =
        shader.surface == PlainSurface() && !(variant & (ShaderProgram::kTextures | ShaderProgram::kHighlights));
    if (shader.twoTone && isPlain && shader.blend == Blend::Opaque) variant |= ShaderProgram::kByCorner;
  }
  auto& program = ShaderProgram::Use(shader, variant);

  glUniformMatrix4fv(program.camera, 1, false, camera.m.data());
  glUniform3fv(program.eye, 1, &myEye.x);
  glUniform1f(program.screenHeight, myScreenHeight);

  Vector3 direction = myLight.direction.Normalized();
  glUniform3fv(program.lightDirection, 1, &direction.x);
  glUniform3fv(program.lightColor, 1, &myLight.color.r);
  glUniform3fv(program.ambientColor, 1, &myLight.ambient.r);

  // From the world to the texture of the shadow map, where all counts from 0 to 1. Its outermost pixels stay empty.
  float half = 0.5f - 1 / static_cast<float>(std::max(myLight.shadowSize, 1));
  Matrix4 toTexture = Matrix4::Transform({0.5f, 0.5f, 0.5f}, Quaternion::Identity(), {half, half, 0.5f});
  Matrix4 toShadow = toTexture * mySun;
  glUniform1i(program.shadowMap, kShadowUnit);
  glUniform1f(program.shadowStrength, myLight.shadowStrength);
  glUniformMatrix4fv(program.toShadow, 1, false, toShadow.m.data());

  // The haze has the colour of the background, but paler: mixed with white.
  Color hazeColor = Color::Lerp(myCamera.background, {}, 0.4f).WithAlpha(myLight.haze);
  glUniform4fv(program.haze, 1, &hazeColor.r);

  // For bodies in two tones: the light in the shade, and what the sun adds to it. Together they are never above 1.
  auto upTo1 = [](float value) { return std::min(value, 1.f); };
  const Color &ambient = myLight.ambient, &sun = myLight.color;
  Color shade{upTo1(ambient.r * 1.8f), upTo1(ambient.g * 1.8f), upTo1(ambient.b * 1.8f), 1};
  glUniform3f(program.shadeColor, shade.r, shade.g, shade.b);
  glUniform3f(program.sunColor, upTo1(ambient.r + sun.r) - shade.r, upTo1(ambient.g + sun.g) - shade.g,
              upTo1(ambient.b + sun.b) - shade.b);

  int textureUnit = 0;
  for (auto& [byDefault, location] : program.uniforms) {
    auto* value = valueOf(byDefault);
    switch (byDefault.kind) {
      case ShaderValues::Kind::Float:
        glUniform1f(location, value->vector.r);
        break;
      case ShaderValues::Kind::Color:
        glUniform4fv(location, 1, &value->vector.r);
        break;
      case ShaderValues::Kind::Texture:
        Gpu::Bind(textureUnit, value->texture.get());
        glUniform1i(location, textureUnit);
        ++textureUnit;
        break;
    }
  }
}

// What differs among items that are drawn at once: three rows of the matrix, and the colour.
using ItemCopy = std::array<Color, 4>;

// Hands them to the graphics processor, for the mesh that was bound last.
static void BindCopies(const std::vector<ItemCopy>& copies) {
  static uint32_t buffer = 0;
  if (!buffer) glGenBuffers(1, &buffer);
  glBindBuffer(GL_ARRAY_BUFFER, buffer);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(copies.size() * sizeof(ItemCopy)), copies.data(), GL_STREAM_DRAW);
  for (uint32_t i = 0; i < 4; ++i) {
    uint32_t attribute = ShaderProgram::kFirstOfCopy + i;
    glVertexAttribPointer(attribute, 4, GL_FLOAT, false, sizeof(ItemCopy), reinterpret_cast<void*>(i * sizeof(Color)));
    glVertexAttribDivisor(attribute, 1);  // It changes with each copy, not with each vertex.
    glEnableVertexAttribArray(attribute);
  }
}

// Draws items of one kind by a single call. `pass` says what of them: their colours, outlines, or only their depth.
void SceneDrawer::DrawAlike(std::span<const Item> items, uint32_t pass, const Matrix4& camera) {
  const Item& first = items.front();
  const Shader& shader = *first.material->shader;
  Mesh& mesh = *first.mesh;
  bool isOutline = pass == ShaderProgram::kOutline, isDepth = pass == ShaderProgram::kDepth;
  if (isOutline) {
    // At the lowest level only outlines with a colour of their own stay, as they tell something.
    bool isSpecial = first.material->Find("_OutLineColor");
    if (!shader.outlined || (DetailOfQuality() == Low && !isSpecial)) return;
  }
  bool isLastSlot = first.slot + 1 == mesh.slotStarts.size();
  size_t start = mesh.slotStarts[first.slot];
  size_t end = isLastSlot ? mesh.indices.size() : mesh.slotStarts[first.slot + 1];
  if (end <= start || end > mesh.indices.size()) return;  // The slot is empty.

  static std::vector<ItemCopy> copies;  // keeps its memory for the next call
  copies.clear();
  for (const Item& item : items) {
    auto row = [&m = item.toWorld.m](int i) { return Color{m[i], m[i + 4], m[i + 8], m[i + 12]}; };
    if ((!isOutline || item.outline) && IsInPart(item)) copies.push_back({row(0), row(1), row(2), item.color});
  }
  if (copies.empty()) return;

  SetValues(first, pass, camera);
  mesh.Bind();
  BindCopies(copies);

  bool isSolid = shader.blend == Blend::Opaque;
  (isSolid ? glDisable : glEnable)(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LEQUAL);
  glDepthMask(isSolid || shader.frontOnly);
  glColorMask(!isDepth, !isDepth, !isDepth, !isDepth);
  (shader.bothSides && !isOutline ? glDisable : glEnable)(GL_CULL_FACE);
  // An outline is the far side of a body that has been blown up. Each mirror turns the triangles the other way round.
  bool isForSun = &camera == &mySun;  // The pass doesn't tell, as the camera, too, draws the depth of some bodies.
  bool isCameraMirrored = myCamera.mirrored && !isForSun;
  bool turnsRound = first.mirrored ^ isCameraMirrored ^ isOutline;
  glFrontFace(turnsRound ? GL_CCW : GL_CW);
  glDrawElementsInstanced(GL_TRIANGLES, static_cast<GLsizei>(end - start), GL_UNSIGNED_INT,
                          reinterpret_cast<void*>(start * 4), static_cast<GLsizei>(copies.size()));
  glColorMask(true, true, true, true);
  glBindVertexArray(0);
  ++DrawQuality::drawCalls;
  Gpu::NoteTriangles((end - start) / 3 * copies.size());
}
