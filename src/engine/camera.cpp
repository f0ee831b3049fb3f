#include "engine/camera.h"

#include <algorithm>

#include "engine/draw/scene_drawer.h"
#include "engine/draw/screen.h"
#include "engine/layers.h"
#include "engine/register.h"
#include "engine/renderer.h"
#include "engine/ui/canvas.h"

REGISTER_COMPONENT(Camera)
REGISTER_COMPONENT(Light)

static std::vector<Camera*> sCameras;  // the active ones
static std::vector<Light*> sLights;

void Camera::Enabled() { sCameras.push_back(this); }
void Camera::Disabled() { std::erase(sCameras, this); }

Weak<Camera> Camera::Main() {
  for (auto* one : sCameras)
    if (one->node->tag == "MainCamera") return one;
  return {};
}

static uint32_t MaskOf(const List<Text>& layers) {
  uint32_t mask = layers.IsAbsent() ? ~0u : 0;
  for (auto& name : layers) mask |= Layers::Bit(Layers::NumberOf(name));
  return mask;
}

static Lighting LightFor(uint32_t layers) {
  for (auto* sun : sLights) {
    if (!(MaskOf(sun->layers) & layers)) continue;
    Color strength{sun->intensity, sun->intensity, sun->intensity, 1};
    return {sun->node->Forward(), sun->color * strength,
            sun->ambient,         sun->shadows ? sun->shadowSize : 0,
            sun->shadowStrength,  sun->haze};
  }
  return {};
}

CameraView Camera::View() const {
  CameraView view{*this, node->Position(), node->Rotation()};
  if (Canvas::camera != this) return view;
  view.position = {0, 0, -view.far / 2};
  view.rotation = Quaternion::Identity();
  view.orthographic = true;
  view.orthographicSize = Canvas::Size().y / 2;
  view.clear = ClearFlags::Depth;
  return view;
}

// One whose picture is hidden only finds what it sees.
void Camera::Draw(bool hidden) {
  static SceneDrawer stage;
  uint32_t mask = MaskOf(layers);
  Lighting light = LightFor(mask);
  if (hidden || Canvas::camera == this) light.shadowSize = 0;
  CameraView view = View();
  auto seen = Renderer::CollectForCamera(view.ProjectionMatrix() * view.ViewMatrix(), mask, light.shadowSize > 0);
  if (hidden) return;
  auto draw = [&](auto from, auto to) {
    stage.Begin(view, light);
    for (; from != to; ++from) {
      if (light.shadowSize > 0 && !stage.CanAffectPicture((*from)->WorldBounds())) continue;
      (*from)->OnWillDraw(*this);
      (*from)->Draw(stage);
    }
    stage.End();
  };
  if (Canvas::camera != this) return draw(seen.begin(), seen.end());
  if (!mask) return;
  // Each order has its turn: first the canvases, then the things of the world.
  auto order = [](auto* one) { return one->sortingOrder; };
  std::ranges::stable_sort(seen, {}, order);
  int32_t next = INT32_MIN;
  for (auto one = seen.begin(); one != seen.end();) {
    auto end = std::ranges::upper_bound(one, seen.end(), order(*one), {}, order);
    Canvas::Draw(next, order(*one));
    next = order(*one) + 1;
    draw(std::exchange(one, end), end);
  }
  Canvas::Draw(next);
}

void Camera::DrawAll() {
  // Pictures for others come first.
  std::ranges::stable_sort(sCameras, {}, [](auto* one) { return std::pair(!one->target, one->depth); });
  bool covered = Screen::IsDrawing() && Canvas::CoversScreen();  // for all that draw before the user interface
  for (auto& one : std::vector<Weak<Camera>>(sCameras.begin(), sCameras.end())) {
    if (Canvas::camera == one) covered = false;
    Guard([&] { one->Draw(!Screen::IsDrawing() || (covered && !one->target)); });
    if (one) one->OnDrawn();
  }
  Renderer::RaiseSeenEvents();
  if (!Canvas::camera) Canvas::Draw();
}

void Light::Enabled() { sLights.push_back(this); }
void Light::Disabled() { std::erase(sLights, this); }
Weak<Light> Light::Main() { return sLights.empty() ? Weak<Light>() : sLights.front(); }
