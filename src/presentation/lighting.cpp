#include "presentation/lighting.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(LightWeightRoot)
REGISTER_COMPONENT(GlobalShaderSetting)
REGISTER_COMPONENT(UIGlobalShaderSetting)
REGISTER_COMPONENT(LightingCollection)
REGISTER_COMPONENT(GlobalLightManager)

// The light from all sides. When a scene begins, its main light may not be enabled yet. Light::Main() doesn't know it
// then, but the scene's LightWeightRoot does.
static Color Ambient() {
  auto root = LightWeightRoot::Instance();
  auto sun = root && root->myMainLight ? root->myMainLight : Light::Main();
  return (sun ? sun->ambient : Light().ambient).WithAlpha(1);
}

// ---- values for all shaders

void LightWeightRoot::Created() { SetInstance(); }

void LightWeightRoot::Enabled() {
  LogUtils::Debug("setup drsky");
  UpdateDRSky();
  UpdateGlossyEnvColor();
  UpdateLightColor();
  UpdateAdaptedLum();
  UpdateFinalColor();
}

void LightWeightRoot::Started() {
  if (!myMainLight) LogUtils::Error("没有指定主光源");  // "No main light is set."
}

void LightWeightRoot::UpdateDRSky() {
  if (myDRSkyMap) Shader::Globals().SetTexture("_DRSkyMap", myDRSkyMap);
}

void LightWeightRoot::UpdateGlossyEnvColor() { Shader::Globals().SetColor("_GlossyEnvironmentColor", Ambient()); }

void LightWeightRoot::UpdateLightColor() {
  if (!myMainLight) return;
  // Lights are authored as sRGB.
  auto linear = [](float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); };
  auto [r, g, b, a] = myMainLight->color;
  float intensity = myMainLight->intensity;
  Shader::Globals().SetColor("_LightLinearColor0",
                             {linear(r) * intensity, linear(g) * intensity, linear(b) * intensity, a * intensity});
}

void LightWeightRoot::UpdateAdaptedLum() {
  Shader::Globals().SetFloat("_AdaptedLum", myAdaptedLum);
  Shader::Globals().SetFloat("_AdaptedLumLow", myAdaptedLumLow);
}

void LightWeightRoot::UpdateFinalColor() {
  Shader::Globals().SetColor("_FinalColor", myFinalColor);
  Shader::Globals().SetColor("_FinalEnvColor", myFinalEnvColor);
}

void GlobalShaderSetting::Created() { SetInstance(); }

void GlobalShaderSetting::Enabled() {
  ApplyShadow();
  Shader::Globals().SetTexture("_SkyMap", mySkyMap);
}

Color GlobalShaderSetting::LightFactor(Vector3 direction) {
  if (std::abs(direction.y) < 1e-5f) return {0, 0, 0, 0};
  return {direction.x / direction.y, 0, direction.z / direction.y, 0};
}

void GlobalShaderSetting::ApplyShadow() {
  auto& globals = Shader::Globals();
  globals.SetFloat("_PlaneY", ShadowPlaneY);
  globals.SetColor("_ShadowColor", ShadowColor);
  globals.SetFloat("_ProbeScaler", ProbeScaler);
  globals.SetFloat("_LumLerp", LumLerp);
  globals.SetColor("_LmSceneParams", LmSceneParams);
  if (!ShadowLightTS) ShadowLightTS = node;  // The scene names no light, so this node looks the way that shadows fall.
  globals.SetColor("_LightFactor", LightFactor(ShadowLightTS->Forward()));
}

void UIGlobalShaderSetting::Enabled() { Apply(); }

void UIGlobalShaderSetting::Apply() {
  Shader::Globals().SetTexture("SpecCube0_", myCubeGlossSky);
  Shader::Globals().SetFloat("__SpecCube0_HDR_x", 2);  // how much brighter the sky is than its texture
  Shader::Globals().SetTexture("_SkyMapUI", _SkyMapUI);
}

// ---- light from all sides

// Sorts nine coefficients a colour as SHEvalLinearL0L1 and SHEvalLinearL2 multiply them. In `sh` they are those of 1,
// y, z, x, xy, yz, 3z² - 1, zx and x² - y². Number 6 thus stands in both.
LightWeightUtility::Harmonics LightWeightUtility::Pack(const float (&sh)[3][9]) {
  Harmonics packed;
  for (size_t c = 0; c < 3; ++c) {
    packed[SHAr + c] = {sh[c][3], sh[c][1], sh[c][2], sh[c][0] - sh[c][6]};
    packed[SHBr + c] = {sh[c][4], sh[c][5], 3 * sh[c][6], sh[c][7]};
  }
  packed[SHC] = {sh[0][8], sh[1][8], sh[2][8], 1};
  return packed;
}

LightWeightUtility::Harmonics LightWeightUtility::GetSHCoefficients() {
  Color ambient = Ambient();
  // It is the same from all sides, so each colour has only the first coefficient.
  return Pack({{ambient.r}, {ambient.g}, {ambient.b}});
}

void LightWeightUtility::SetSHCoefficients(ShaderValues& block, const Harmonics& shs) {
  constexpr std::string_view kNames[Count] = {"_SHAr", "_SHAg", "_SHAb", "_SHBr", "_SHBg", "_SHBb", "_SHC"};
  for (size_t i = 0; i < Count; ++i) block.SetColor(kNames[i], shs[i]);
}
void LightWeightUtility::SetSkyReflection(ShaderValues& block, const Ref<Texture>& texture) {
  block.SetTexture("_SpecCube0", texture);
}
void LightWeightUtility::SetAdaptedLum(ShaderValues& block, float value) { block.SetFloat("_AdaptedLum", value); }

// The products of three rows, from `first` on, with the same four numbers.
static Vector3 Products(const Color* first, Color by) {
  auto dot = [&](Color row) { return row.r * by.r + row.g * by.g + row.b * by.b + row.a * by.a; };
  return {dot(first[0]), dot(first[1]), dot(first[2])};
}

Vector3 LightWeightUtility::ShadeSH9(Color normal, const Harmonics& shs) {
  return SHEvalLinearL0L1(normal, shs) + SHEvalLinearL2(normal, shs);
}
Vector3 LightWeightUtility::SHEvalLinearL0L1(Color normal, const Harmonics& shs) {
  return Products(&shs[SHAr], normal);
}
// What the second degree of the spherical harmonics adds to the light from the direction `normal`.
Vector3 LightWeightUtility::SHEvalLinearL2(Color normal, const Harmonics& shs) {
  auto [x, y, z, w] = normal;
  return Products(&shs[SHBr], {x * y, y * z, z * z, z * x}) +
         Vector3{shs[SHC].r, shs[SHC].g, shs[SHC].b} * (x * x - y * y);
}

void LightingCollection::Started() {
  // "The lighting isn't set up."
  if (mySHs.size() < LightWeightUtility::Count || !mySkyBox) return LogUtils::Error("光照环境未配置!");
  auto renderer = node->Get<Renderer>();
  if (!renderer) return LogUtils::Error("无法获取渲染体");  // "There is no renderer."
  LightWeightUtility::Harmonics shs;
  std::copy_n(mySHs.begin(), shs.size(), shs.begin());
  renderer->shaderValues = {};
  auto& block = renderer->shaderValues;
  LightWeightUtility::SetSHCoefficients(block, shs);
  LightWeightUtility::SetSkyReflection(block, mySkyBox);
  LightWeightUtility::SetAdaptedLum(block, myAdaptedLum);
}

void GlobalLightManager::Created() { SetInstance(); }
void GlobalLightManager::Shutdown() {
  ++myShutdownCount;
  if (myShutdownCount == 1) Switch(false);
}
void GlobalLightManager::ShutdownEnd() {
  --myShutdownCount;
  if (myShutdownCount == 0) Switch(true);
}
void GlobalLightManager::Switch(bool on) {
  for (auto& light : myLights)
    if (light) light->SetEnabled(on);
}
