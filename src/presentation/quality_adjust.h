#pragma once
// Graphics and frame rate as the player's levels in the settings ask for them.

#include "core/containers.h"
#include "device/setting_manager.h"
#include "engine/world.h"

class QualityAdjust : public SceneInstance<QualityAdjust> {
 public:
  struct LevelConfigData {
    float resolutionScale = 1;
    int32_t shaderLod = 0, effectRenderLevel = 0;
  };
  struct ShadowConfigData {
    bool lightShadow, nisShadow, niaShadow, useLowRes;
  };

  // A level beyond the last one counts as the last. Nothing happens if the level is set already.
  void SetQualityLevel(QualityLevelEnum level);
  void SetColorLevel(ColorLevelEnum level);
  void SetShadowLevel(ShadowLevelEnum level);
  void SetFramerateLevel(FramerateLevelEnum level);
  bool Shadow() const { return ShadowConfig().lightShadow; }
  bool NISShadow() const { return ShadowConfig().nisShadow; }
  bool NIAShadow() const { return ShadowConfig().niaShadow; }

  // What moves in the lobby, such as a window that opens, asks for more frames as long as it moves. `id` is its own.
  void RequestDynamicFramerate(int32_t id);
  void RemoveDynamicFramerate(int32_t id);

  void Created() override;
  COMPONENT(QualityAdjust, Component)

 private:
  ENUM(FRAMERATE_MODE, GAME_MODE, LOBBY_MODE)
  const ShadowConfigData& ShadowConfig() const;
  void OnSceneLoaded(const std::string& scene);
  void OnLevelApply();
  void ApplyShadow();
  void ApplyFrameRate();
  Set<int32_t> myDynamicFramerateIds;
  FRAMERATE_MODE myFrameRateMode = FRAMERATE_MODE::GAME_MODE;
  QualityLevelEnum myCurLevel = QualityLevelEnum::High;
  ColorLevelEnum myCurColorLevel{};
  ShadowLevelEnum myCurShadowLevel{};
  FramerateLevelEnum myCurFramerateLevel{};
};

// Applies the levels of the settings once in each run of the program.
class QualityLevelJudge : public Component {
 public:
  static inline bool ProcessOnce = false;
  void Started() override;
  COMPONENT(QualityLevelJudge, Component)
};

// Slows the frames down to a rate between those that App::targetFrameRate is set to.
class ForceRenderRate : public Component {
 public:
  float Rate = 45;  // frames a second
  void Enabled() override;
  COMPONENT(ForceRenderRate, Component, Rate)

 private:
  Routine WaitForNextFrame();
  double currentFrameTime = 0;  // when the present frame was due
};
