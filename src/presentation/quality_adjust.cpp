#include "presentation/quality_adjust.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <thread>

#include "engine/app.h"
#include "engine/camera.h"
#include "engine/draw/quality.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"
#include "presentation/effect_budget.h"
#include "presentation/lighting.h"
#include "ui/ui_hooks.h"

REGISTER_COMPONENT(QualityAdjust)
REGISTER_COMPONENT(QualityLevelJudge)
REGISTER_COMPONENT(ForceRenderRate)

namespace {

// For each quality level, from the lowest on.
constexpr std::array<QualityAdjust::LevelConfigData, 4> kQuality{{
    {.resolutionScale = 1, .shaderLod = 100, .effectRenderLevel = 2},
    {.resolutionScale = 1, .shaderLod = 250, .effectRenderLevel = 1},
    {.resolutionScale = 1, .shaderLod = 400, .effectRenderLevel = 0},
    {.resolutionScale = 1, .shaderLod = 400, .effectRenderLevel = 0},
}};
// For each shadow level, from the lowest on.
constexpr std::array<QualityAdjust::ShadowConfigData, 3> kShadows{{
    {.lightShadow = false, .nisShadow = false, .niaShadow = false, .useLowRes = false},
    {.lightShadow = true, .nisShadow = false, .niaShadow = false, .useLowRes = true},
    {.lightShadow = true, .nisShadow = true, .niaShadow = true, .useLowRes = false},
}};

// Sets a level within its bounds; true if it has changed.
template <class E>
bool SetClamped(E& level, E wanted, E last) {
  E old = level;
  level = std::clamp(wanted, E{}, last);
  return level != old;
}

const bool sStarts = App::OnStart(App::FirstScene, [] {
  UiHooks::RaiseFrameRate = [](int32_t id) {
    if (auto quality = QualityAdjust::Instance()) quality->RequestDynamicFramerate(id);
  };
  UiHooks::RestoreFrameRate = [](int32_t id) {
    if (auto quality = QualityAdjust::Instance()) quality->RemoveDynamicFramerate(id);
  };
});

}  // namespace

void QualityAdjust::Created() {
  SetInstance();
  World::OnSceneLoaded.Add(this, &QualityAdjust::OnSceneLoaded);
  // Whoever has asked for a higher frame rate goes with the scene.
  World::OnSceneUnloaded.Add(this, [this](const std::string&) { myDynamicFramerateIds.clear(); });
}

const QualityAdjust::ShadowConfigData& QualityAdjust::ShadowConfig() const {
  return kShadows[static_cast<size_t>(myCurShadowLevel)];
}

void QualityAdjust::SetQualityLevel(QualityLevelEnum level) {
  if (SetClamped(myCurLevel, level, QualityLevelEnum::Highest)) OnLevelApply();
}
void QualityAdjust::SetColorLevel(ColorLevelEnum level) {
  SetClamped(myCurColorLevel, level, ColorLevelEnum::YanLi);
  DrawQuality::saturation = myCurColorLevel == ColorLevelEnum::YanLi ? 1.35f : 1;
}
void QualityAdjust::SetShadowLevel(ShadowLevelEnum level) {
  if (SetClamped(myCurShadowLevel, level, ShadowLevelEnum::High)) ApplyShadow();
}
void QualityAdjust::SetFramerateLevel(FramerateLevelEnum level) {
  if (SetClamped(myCurFramerateLevel, level, FramerateLevelEnum::High)) ApplyFrameRate();
}

void QualityAdjust::OnLevelApply() {
  auto& config = kQuality[static_cast<size_t>(myCurLevel)];
  if (auto camera = Camera::Main()) camera->viewport = {0, 0, config.resolutionScale, config.resolutionScale};
  DrawQuality::maximumShaderLod = config.shaderLod;
  // To draw each pixel several times costs the processor three times the picture, so without a graphics card only the
  // last level does it. On the others the lobby's cameras smooth the edges afterwards (CameraLens::smoothEdges).
  auto firstSmoothLevel = Screen::IsSoftware() ? QualityLevelEnum::Highest : QualityLevelEnum::Mid;
  Screen::SetSamples(myCurLevel >= firstSmoothLevel ? 4 : 0);
  ApplyFrameRate();
  ApplyShadow();
  ERenderLimiter::Instance().Level = config.effectRenderLevel;
}

void QualityAdjust::ApplyShadow() {
  auto root = LightWeightRoot::Instance();
  if (!root || !root->myMainLight) return;
  root->myMainLight->shadows = Shadow();
  root->myMainLight->shadowSize = ShadowConfig().useLowRes ? 1024 : 2048;  // pixels to each side of the shadow map
}

void QualityAdjust::ApplyFrameRate() {
  bool lobby = myFrameRateMode == FRAMERATE_MODE::LOBBY_MODE;
  // In a match, Mid lies between 30 and 60 frames a second: ForceRenderRate slows down the 60.
  bool paced = !lobby && myCurFramerateLevel == FramerateLevelEnum::Mid;
  node->GetOrAdd<ForceRenderRate>()->SetEnabled(paced);
  bool fast = lobby ? !myDynamicFramerateIds.empty() : myCurFramerateLevel != FramerateLevelEnum::Low;
  App::targetFrameRate = fast ? 60 : 30;
}

void QualityAdjust::RequestDynamicFramerate(int32_t id) {
  if (myFrameRateMode != FRAMERATE_MODE::LOBBY_MODE) return;  // In a match only the player's setting counts.
  bool isNew = myDynamicFramerateIds.Add(id);
  if (isNew && myDynamicFramerateIds.size() == 1) ApplyFrameRate();
}

void QualityAdjust::RemoveDynamicFramerate(int32_t id) {
  if (myFrameRateMode != FRAMERATE_MODE::LOBBY_MODE) return;  // In a match only the player's setting counts.
  bool wasThere = myDynamicFramerateIds.erase(id) > 0;
  if (wasThere && myDynamicFramerateIds.empty()) ApplyFrameRate();
}

void QualityAdjust::OnSceneLoaded(const std::string& scene) {
  // "Somebody still wants the pace of the last scene."
  if (!myDynamicFramerateIds.empty()) LogUtils::Error("场景加载后, 动态帧率对象非空");
  myFrameRateMode = scene == "NewLobby" ? FRAMERATE_MODE::LOBBY_MODE : FRAMERATE_MODE::GAME_MODE;
  // OnLevelApply switches the pace on again if it is wanted. It then counts from now, without the time of loading.
  if (auto pace = node->Get<ForceRenderRate>()) pace->SetEnabled(false);
  OnLevelApply();
}

void QualityLevelJudge::Started() {
  if (ProcessOnce) return;  // The saved settings are applied only once while the program runs.
  auto& quality = *QualityAdjust::Instance();
  quality.SetFramerateLevel(SettingManager::FramerateLevel());
  quality.SetColorLevel(SettingManager::ColorLevel());
  quality.SetShadowLevel(SettingManager::ShadowLevel());
  quality.SetQualityLevel(SettingManager::QualityLevel());
  ProcessOnce = true;
}

// ---- a rate of its own

static double Now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void ForceRenderRate::Enabled() {
  currentFrameTime = Now();
  // Frames that were missed while the player was elsewhere aren't made up for. While this is switched off, the time
  // that is noted here has no effect.
  App::OnFocus.Add(this, [this](bool) { currentFrameTime = Now(); });
  Run(WaitForNextFrame());  // It ends when this is switched off.
}

Routine ForceRenderRate::WaitForNextFrame() {
  while (true) {
    co_await FrameDrawn();
    // Time that slow frames have lost is made up for: the next ones then wait less, or not at all.
    currentFrameTime += 1 / Rate;
    auto wait = static_cast<int64_t>((currentFrameTime - Now()) * 1000);
    // Without a window, as in tests, nobody sees the pace.
    if (wait > 0 && Screen::Window()) std::this_thread::sleep_for(std::chrono::milliseconds(wait));
  }
}
