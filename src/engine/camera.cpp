#include "engine/camera.h"

#include <algorithm>

#include "engine/draw/scene_drawer.h"
#include "engine/draw/screen.h"
#include "engine/layers.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "engine/ui/canvas.h"

REGISTER_COMPONENT(Camera)
REGISTER_COMPONENT(Light)

static std::vector<Camera*> sCameras;  // the active ones
static std::vector<Light*> sLights;

void Camera::Enabled() { sCameras.push_back(this); }
void Camera::Disabled() { std::erase(sCameras, this); }

Weak<Camera> Camera::Main() {
  for (auto* active : sCameras)
    if (active->node->tag == "MainCamera") return active;  // Of several it is the one that draws first.
  return {};
}

static uint32_t MaskOf(const List<Text>& layers) {  // one bit for each layer
  uint32_t mask = layers.IsAbsent() ? ~0u : 0;      // No list stands for all layers.
  for (auto& name : layers) mask |= Layers::Bit(Layers::NumberOf(name));
  return mask;
}

// The first light that shines on any of these layers.
static Lighting LightFor(uint32_t layers) {
  for (auto* sun : sLights) {
    if (!(MaskOf(sun->layers) & layers)) continue;
    Color strength{sun->intensity, sun->intensity, sun->intensity, 1};
    return {.direction = sun->node->Forward(),
            .color = sun->color * strength,
            .ambient = sun->ambient,
            .shadowSize = sun->shadows ? sun->shadowSize : 0,  // 0 for no shadows
            .shadowStrength = sun->shadowStrength,
            .haze = sun->haze};
  }
  return {};  // an ordinary day
}

CameraView Camera::View() const {
  CameraView view{*this, node->Position(), node->Rotation()};
  if (Canvas::camera != this) return view;
  // The camera of the user interface looks at the world of canvases from the front, whatever its node and lens say.
  view.position = {0, 0, -view.far / 2};  // so that it sees as far before the canvases as behind them
  view.rotation = Quaternion::Identity();
  view.orthographic = true;
  view.orthographicSize = Canvas::Size().y / 2;
  view.clear = ClearFlags::Depth;
  return view;
}

// A camera whose picture is hidden only notes which renderers it would see.
void Camera::Draw(bool isHidden) {
  static SceneDrawer drawer;
  uint32_t layerMask = MaskOf(layers);
  bool drawsInterface = Canvas::camera == this;
  Lighting light = LightFor(layerMask);
  // What stands among the canvases is drawn in groups, of which each would need shadows of its own.
  if (isHidden || drawsInterface) light.shadowSize = 0;
  bool hasShadows = light.shadowSize > 0;
  CameraView view = View();
  // What stands outside of the picture may cast a shadow into it.
  auto renderers = Renderer::CollectForCamera(view.ProjectionMatrix() * view.ViewMatrix(), layerMask,
                                              /*includeUnseen=*/hasShadows);
  if (isHidden) return;

  auto draw = [&](std::span<Renderer*> some) {
    drawer.Begin(view, light);
    for (auto* renderer : some) {
      if (hasShadows && !drawer.CanAffectPicture(renderer->WorldBounds())) continue;
      renderer->Draw(drawer);
    }
    drawer.End();
  };
  if (!drawsInterface) return draw(renderers);
  // A camera without layers shows nothing at all, no canvases either.
  if (!layerMask) return;

  // Order by order, first the canvases are drawn, and then the things of the world that have the same order.
  auto orderOf = [](auto* renderer) { return renderer->sortingOrder; };
  std::ranges::stable_sort(renderers, {}, orderOf);
  int32_t nextOrder = INT32_MIN;
  for (auto first = renderers.begin(); first != renderers.end();) {
    int32_t order = orderOf(*first);
    auto end = std::ranges::upper_bound(first, renderers.end(), order, {}, orderOf);
    Canvas::Draw(nextOrder, order);
    nextOrder = order + 1;
    draw({first, end});
    first = end;
  }
  Canvas::Draw(nextOrder);  // the canvases above all things of the world
}

void Camera::DrawAll() {
  // Those that draw into textures come first, as others may show these.
  std::ranges::stable_sort(sCameras, {}, [](auto* camera) { return std::pair(!camera->target, camera->depth); });
  // Whether the user interface hides what is drawn on the screen before it.
  bool isCovered = Screen::IsDrawing() && Canvas::CoversScreen();
  // Listeners of OnDrawn may switch cameras on and off, so the loop goes over a copy.
  for (auto& camera : std::vector<Weak<Camera>>(sCameras.begin(), sCameras.end())) {
    // This one draws the user interface, and those after it draw over that.
    if (Canvas::camera == camera) isCovered = false;
    Guard([&] { camera->Draw(/*isHidden=*/!Screen::IsDrawing() || (isCovered && !camera->target)); });
    if (camera) camera->OnDrawn();
  }
  Renderer::RaiseSeenEvents();
  if (!Canvas::camera) Canvas::Draw();  // The user interface has no camera of its own, and so comes last.
}

void Light::Enabled() { sLights.push_back(this); }
void Light::Disabled() { std::erase(sLights, this); }
Weak<Light> Light::Main() { return sLights.empty() ? Weak<Light>() : sLights.front(); }
