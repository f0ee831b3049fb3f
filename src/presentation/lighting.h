#pragma once
// What a scene tells all shaders about its light. They read these values by name; those of the sample content need
// hardly any.

#include <array>

#include "engine/camera.h"
#include "engine/renderer.h"
#include "engine/world.h"

// Names the sun, whose shadows follow the player's settings.
class LightWeightRoot : public SceneInstance<LightWeightRoot> {
 public:
  Ref<Texture> myDRSkyMap;
  Weak<Light> myMainLight;
  float myAdaptedLum = 0.5f, myAdaptedLumLow = 1;
  Color myFinalColor{0, 0, 0, 0}, myFinalEnvColor{0, 0, 0, 0};

  void UpdateDRSky();
  void UpdateGlossyEnvColor();
  void UpdateLightColor();
  void UpdateAdaptedLum();
  void UpdateFinalColor();

  void Created() override;
  void Enabled() override;
  void Started() override;
  COMPONENT(LightWeightRoot, Component, myDRSkyMap, myMainLight, myAdaptedLum, myFinalColor, myFinalEnvColor,
            myAdaptedLumLow)
};

class GlobalShaderSetting : public SceneInstance<GlobalShaderSetting> {
 public:
  Weak<Node> ShadowLightTS;  // looks the way that shadows fall; none is its own node
  float ShadowPlaneY = 0;
  Color ShadowColor{0, 0, 0, 0};
  Ref<Texture> mySkyMap;
  // Only handed on: no shader of the sample content reads them.
  float ProbeScaler = 1.2f, LumLerp = 0;
  Color LmSceneParams{0.1f, 1.3f, 0, 0};

  void ApplyShadow();                           // hands all of these but the sky to the shaders
  static Color LightFactor(Vector3 direction);  // how far it goes sideways for each unit of height; 0 for a level one

  void Created() override;
  void Enabled() override;
  COMPONENT(GlobalShaderSetting, Component, ShadowLightTS, ShadowPlaneY, ShadowColor, mySkyMap, ProbeScaler, LumLerp,
            LmSceneParams)
};

class UIGlobalShaderSetting : public Component {
 public:
  void Apply();
  void Enabled() override;
  COMPONENT(UIGlobalShaderSetting, Component, myCubeGlossSky, _SkyMapUI)

 private:
  Ref<Texture> myCubeGlossSky, _SkyMapUI;
};

// Light from all sides as spherical harmonics, packed into seven times four numbers.
struct LightWeightUtility {
  enum { SHAr, SHAg, SHAb, SHBr, SHBg, SHBb, SHC, Count };
  using Harmonics = std::array<Color, Count>;
  static Harmonics Pack(const float (&sh)[3][9]);  // by colour and coefficient
  static Harmonics GetSHCoefficients();            // of the scene's ambient light

  static void SetSHCoefficients(ShaderValues& block, const Harmonics& shs);
  static void SetSkyReflection(ShaderValues& block, const Ref<Texture>& texture);
  static void SetAdaptedLum(ShaderValues& block, float value);

  static Vector3 ShadeSH9(Color normal, const Harmonics& shs);  // the normal's fourth number is 1
  static Vector3 SHEvalLinearL0L1(Color normal, const Harmonics& shs);
  static Vector3 SHEvalLinearL2(Color normal, const Harmonics& shs);
};

// Gives the renderer beside it a light of its own.
class LightingCollection : public Component {
 public:
  void Started() override;
  COMPONENT(LightingCollection, Component, mySHs, mySkyBox, myAdaptedLum)

 private:
  List<Color> mySHs;
  Ref<Texture> mySkyBox;
  float myAdaptedLum = 0.5f;
};

// The scene's lights are off while somebody shows a model with lights of its own.
class GlobalLightManager : public SceneInstance<GlobalLightManager> {
 public:
  void Shutdown();
  void ShutdownEnd();  // one for each Shutdown
  void Created() override;
  COMPONENT(GlobalLightManager, Component, myLights)

 private:
  void Switch(bool on);
  List<Weak<Light>> myLights;
  int32_t myShutdownCount = 0;
};
