#include "presentation/shader_effect.h"

#include "engine/particles.h"
#include "engine/register_component.h"
#include "presentation/lighting.h"
#include "startup/preload_manager.h"

REGISTER_COMPONENT(ShaderEffectHelper)
REGISTER_COMPONENT(FlashObjectManager)
REGISTER_COMPONENT(ModelSkin)

void ShaderEffect::NotifyCreated(const Ref<ShaderEffect>& se) {
  if (auto helper = ShaderEffectHelper::Instance()) return helper->NotifyCreated(se);
  LogUtils::Error("ShaderEffectHelper no Created!!!!{}", se->Kind());
}

void ShaderEffect::Destroy(const Ref<ShaderEffect>& se) {
  if (se && se->IsValid()) ShaderEffectHelper::Instance()->NotifyDestroy(Ref(se));  // The copy keeps it until the end.
}

void ShaderEffect::Recreate() {
  if (!myDestroyed) return LogUtils::Error("已经起效, 不许重建效果");     // "It is in effect already."
  if (!myRender) return LogUtils::Error("render is null, 不能重建效果");  // "It can't come back."
  myDestroyed = false;
  NotifyCreated(Ref(this));
}

void ShaderEffect::StayOnTop() {
  if (!IsValid() || ShaderEffectHelper::Instance()->IsSeen(*this)) return;
  Ref<ShaderEffect> kept(this);
  Destroy(kept);
  Recreate();
}

bool ShaderEffect::IsValid() const { return !myDestroyed && myRender && ShaderEffectHelper::Instance(); }

void ShaderEffect::NotifyParamsChanged() {
  if (IsValid()) ShaderEffectHelper::Instance()->NotifyParamsChanged(Ref(this));
}

void ShaderEffect::Apply(Materials&, size_t, const Ref<Material>&, bool) {
  LogUtils::Error("U cannot Process this!!!!{}", Kind());
}

Ref<Material> ShaderEffect::GetMaterial(int32_t idx) {
  return ShaderEffectHelper::Instance()->Materials[static_cast<size_t>(idx)];
}
Ref<Shader> ShaderEffect::GetShader(int32_t idx) {
  return ShaderEffectHelper::Instance()->Shaders[static_cast<size_t>(idx)];
}
Ref<Texture> ShaderEffect::GetTexture(int32_t idx) {
  return ShaderEffectHelper::Instance()->Textures[static_cast<size_t>(idx)];
}

// ---- the effects of each renderer

static bool HasRenderer(const Ref<ShaderEffect>& se) {
  if (!se || !se->myRender) LogUtils::Error("{}", se ? "se myRenderer is null!!!" : "se is null!!!!");
  return se && se->myRender;
}

void ShaderEffectHelper::Created() {
  SetInstance();
  PreloadManager::OnFreeMemory.Add(this, &ShaderEffectHelper::CleanCache);
  World::OnSceneUnloaded.Add(this, [this](const std::string&) { CleanCache(); });
}

void ShaderEffectHelper::CleanCache() {
  std::erase_if(myData, [](auto& data) { return !data.renderer; });
}

ShaderEffectHelper::RendererData* ShaderEffectHelper::Find(const ShaderEffect& se) {
  auto found = std::ranges::find_if(myData, [&](auto& data) { return data.renderer == se.myRender; });
  return found == myData.end() ? nullptr : &*found;
}

bool ShaderEffectHelper::IsSeen(const ShaderEffect& se) {
  auto* data = Find(se);
  return data && !data->ses.empty() && data->ses.back().get() == &se;
}

ShaderEffect::Materials* ShaderEffectHelper::FindOwnMaterials(const Renderer& renderer) {
  auto found = std::ranges::find_if(myData, [&](auto& data) { return data.renderer == &renderer; });
  return found == myData.end() ? nullptr : &found->mySrcMats;
}

// Lets the newest effect draw the renderer. `switchShader`: another kind of effect, or none, was there before, so the
// materials must be made anew.
void ShaderEffectHelper::Apply(RendererData& data, bool switchShader) {
  auto& shown = data.renderer->materials;
  for (size_t i = 0; i < std::min(shown.size(), data.mySrcMats.size()); ++i) {
    if (!data.mySrcMats[i]) continue;
    // What others have put there meanwhile may be shared, and must not be written to.
    if (!switchShader && !(shown[i] == data.shown[i])) shown[i] = (shown[i] ? shown[i] : data.shown[i])->Copy();
    data.ses.back()->Apply(shown, i, data.mySrcMats[i], switchShader);
    data.shown[i] = shown[i];
  }
}

void ShaderEffectHelper::NotifyCreated(const Ref<ShaderEffect>& se) {
  if (!HasRenderer(se)) return;
  auto* data = Find(*se);
  if (!data) data = &myData.emplace_back(RendererData{se->myRender});
  if (data->mySrcMats.empty()) data->mySrcMats = data->shown = se->myRender->materials;
  bool switchShader = data->ses.empty() || data->ses.back()->Kind() != se->Kind();
  // Within a group the newest effect of a kind replaces the older ones. Those without a group lie on each other.
  if (se->myGroupID != -1) {
    auto isReplaced = [&](auto& older) { return older->Kind() == se->Kind() && older->myGroupID == se->myGroupID; };
    for (auto& older : data->ses)
      if (isReplaced(older)) older->myDestroyed = true;
    std::erase_if(data->ses, isReplaced);
  }
  data->ses.push_back(se);
  Apply(*data, switchShader);
}

void ShaderEffectHelper::NotifyDestroy(const Ref<ShaderEffect>& se) {
  if (!HasRenderer(se)) return;
  auto* data = Find(*se);
  if (!data) return LogUtils::Error("Destroy, SE in data error!!!!{}", se->Kind());
  bool top = !data->ses.empty() && data->ses.back() == se;
  if (!std::erase(data->ses, se)) return LogUtils::Error("remove se failed!!!{}", se->Kind());
  se->myDestroyed = true;
  if (!top) return;
  bool switchShader = data->ses.empty() || data->ses.back()->Kind() != se->Kind();
  // Restores all slots first, as the next effect may leave some alone.
  if (switchShader) data->renderer->materials = data->mySrcMats;
  if (!data->ses.empty()) Apply(*data, switchShader);
}

void ShaderEffectHelper::NotifyParamsChanged(const Ref<ShaderEffect>& se) {
  if (!HasRenderer(se)) return;
  auto* data = Find(*se);
  if (!data || data->ses.empty()) return LogUtils::Error("se in data error!!!{}", se->Kind());
  // Only the newest effect is seen. An older one shows its new values when those above it have ended.
  if (data->ses.back() == se) Apply(*data, /*switchShader=*/false);
}

// ---- the kinds

namespace {

enum TemplateIndex { kFade = 2, kFlash = 3, kGray = 5, kHide = 6, kFlat = 7, kTransparent = 9, kOutline = 10 };

template <class T, class F = void (*)(T&)>
Ref<T> Make(const Weak<Renderer>& renderer, F fill = [](T&) {}) {
  auto effect = New<T>(renderer);
  fill(*effect);
  ShaderEffect::NotifyCreated(effect);
  return effect;
}

// A copy of the effect's material `shape`, with the colour, the outline and these textures of the model's `own` one.
Ref<Material> Dressed(const Ref<Material>& shape, const Material& own,
                      std::initializer_list<const char*> textures = {}) {
  auto copy = shape->Copy();
  copy->SetColor("_OwnColor", own.GetColor("_Color"));
  copy->SetFloat("_Outline", own.GetFloat("_Outline"));
  if (auto* line = own.Find("_OutLineColor")) copy->SetColor("_OutLineColor", line->vector);
  for (auto* name : textures)
    if (own.HasProperty(name)) copy->SetTexture(name, own.GetTexture(name));
  return copy;
}

// A copy as from Dressed, with the model's main texture. The model's shader may call that its albedo map.
Ref<Material> WithMainTexture(const Ref<Material>& shape, const Material& own) {
  auto copy = Dressed(shape, own);
  if (auto texture = own.GetTexture(own.HasProperty("_MainTex") ? "_MainTex" : "_AlbedoMap"))
    copy->SetTexture("_MainTex", texture);
  return copy;
}

Ref<Material> WithModelTextures(const Ref<Material>& shape, const Material& own) {
  return Dressed(shape, own, {"_MainTex", "_SpecGlossMap"});
}

}  // namespace

// Each Apply changes `retMats[matID]`: what the renderer shows in one slot. `srcMat` is the material that the model
// itself has there, and stays as it is. Without `switchShader` the slot has the material of another effect of the same
// kind. Kinds that have no values to set leave it alone then, and so look like that one.

Ref<StateColorObject> StateColorObject::Create(const Weak<Renderer>& renderer, Color stateColor) {
  return Make<StateColorObject>(renderer, [&](auto& effect) { effect.myStateColor = stateColor; });
}
Ref<StateColorObjectAdd> StateColorObjectAdd::CreateStateColorAdd(const Weak<Renderer>& renderer, Color stateColor) {
  return Make<StateColorObjectAdd>(renderer, [&](auto& effect) { effect.myStateColor = stateColor; });
}
void StateColorObject::SetParams(Color stateColor) {
  myStateColor = stateColor;
  NotifyParamsChanged();
}
void StateColorObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (!srcMat->shader->ofModels) return;  // Only heroes and their things take it.
  // In spite of its name, GetShader tells which of the effects' materials is copied into the slot.
  if (switchShader) retMats[matID] = WithModelTextures(GetMaterial(GetShader()), *srcMat);
  retMats[matID]->SetColor("_StateColor", myStateColor);
}

Ref<HideObject> HideObject::Create(const Weak<Renderer>& renderer) { return Make<HideObject>(renderer); }
void HideObject::SetParams(float time) {
  myTime = time;
  NotifyParamsChanged();
}
void HideObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (switchShader) retMats[matID] = Dressed(GetMaterial(kHide), *srcMat);
  retMats[matID]->SetFloat("_TimeFlow", myTime);
}

Ref<GrayObject> GrayObject::Create(const Weak<Renderer>& renderer) { return Make<GrayObject>(renderer); }
void GrayObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (switchShader) retMats[matID] = WithMainTexture(GetMaterial(kGray), *srcMat);
}

Ref<DissolveObject> DissolveObject::Create(const Weak<Renderer>& renderer, float amount, float startAmount,
                                           Color fireColor, int32_t material) {
  return Make<DissolveObject>(renderer, [&](auto& effect) {
    effect.myGroupID = 0;  // A new dissolving ends the last one.
    effect.myAmount = amount;
    effect.myStartAmount = startAmount;
    effect.myFireColor = fireColor;
    effect.myMaterial = material;
  });
}
void DissolveObject::SetParams(float amount, float startAmount, Color fireColor) {
  myAmount = amount;
  myStartAmount = startAmount;
  myFireColor = fireColor;
  NotifyParamsChanged();
}
void DissolveObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (switchShader) retMats[matID] = WithMainTexture(GetMaterial(myMaterial), *srcMat);
  retMats[matID]->SetFloat("_Amount", myAmount);
  retMats[matID]->SetFloat("_StartAmount", myStartAmount);
  retMats[matID]->SetColor("_DissolveColor", myFireColor);
}

Ref<FadeObject> FadeObject::Create(const Weak<Renderer>& renderer) { return Make<FadeObject>(renderer); }
void FadeObject::SetColor(Color c) {
  myColor = c;
  NotifyParamsChanged();
}
void FadeObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (!srcMat->shader->ofModels) return;  // Only heroes and their things take it.
  if (switchShader) retMats[matID] = Dressed(GetMaterial(kFade), *srcMat);
  retMats[matID]->SetColor("_RimColor", myColor);
}

Ref<FlashObject> FlashObject::Create(const Weak<Renderer>& renderer) { return Make<FlashObject>(renderer); }
void FlashObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (!switchShader || !srcMat->shader->ofModels) return;  // Only heroes and their things take it.
  myCloneMats.resize(retMats.size());
  // The same copies serve each later flash.
  if (!myCloneMats[matID]) myCloneMats[matID] = WithModelTextures(GetMaterial(kFlash), *srcMat);
  retMats[matID] = myCloneMats[matID];
}

Ref<FlatObject> FlatObject::Create(const Weak<Renderer>& renderer) { return Make<FlatObject>(renderer); }
void FlatObject::SetDir(Vector3 dir) {
  myDir = dir;
  NotifyParamsChanged();
}
void FlatObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (switchShader) retMats[matID] = Dressed(GetMaterial(kFlat), *srcMat, {"_AlbedoMap"});
  auto scene = GlobalShaderSetting::Instance();
  // The shader presses the model down to the height _PlaneY. _LightFactor is how far a point moves sideways for
  // each unit of its height above that.
  retMats[matID]->SetFloat("_PlaneY", scene ? scene->ShadowPlaneY : 0);
  retMats[matID]->SetColor("_LightFactor", GlobalShaderSetting::LightFactor(myDir));
}

Ref<TransparentObject> TransparentObject::Create(const Weak<Renderer>& renderer) {
  return Make<TransparentObject>(renderer);
}
void TransparentObject::SetColor(Color c) {
  myColor = c;
  NotifyParamsChanged();
}
void TransparentObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (switchShader) retMats[matID] = WithMainTexture(GetMaterial(kTransparent), *srcMat);
  retMats[matID]->SetColor("_Color", myColor);
}

Ref<ReplaceMatObject> ReplaceMatObject::Create(const Weak<Renderer>& renderer, const List<int32_t>& matId,
                                               const Materials& material) {
  return Make<ReplaceMatObject>(renderer, [&](auto& effect) {
    effect.myMatId = matId;
    effect.myMaterial = material;
  });
}
// A second replacement on a renderer doesn't show: the materials of the first one stay until both have ended.
void ReplaceMatObject::Apply(Materials& retMats, size_t matID, const Ref<Material>&, bool switchShader) {
  auto index = static_cast<size_t>(std::ranges::find(myMatId, static_cast<int32_t>(matID)) - myMatId.begin());
  if (switchShader && index < std::min(myMatId.size(), myMaterial.size())) retMats[matID] = myMaterial[index];
}

Ref<OutlineObject> OutlineObject::Create(const Weak<Renderer>& renderer, float width, Color color) {
  return Make<OutlineObject>(renderer, [&](auto& effect) {
    effect.myWidth = width;
    effect.myColor = color;
  });
}
void OutlineObject::SetParams(float width, Color color) {
  myWidth = width;
  myColor = color;
  NotifyParamsChanged();
}
void OutlineObject::Apply(Materials& retMats, size_t matID, const Ref<Material>& srcMat, bool switchShader) {
  if (!srcMat->shader->ofModels) return;  // Only heroes and their things take it.
  if (switchShader) retMats[matID] = WithModelTextures(GetMaterial(kOutline), *srcMat);
  retMats[matID]->SetFloat("_Outline", myWidth);
  retMats[matID]->SetColor("_OutLineColor", myColor);
}

// ---- flashes in turn

// Adds a group of renderers that flash together, and gives its handle.
int32_t FlashObjectManager::CreateNode(const List<Weak<Renderer>>& renderers) {
  ++myHandleST;
  myNodes.Add(myHandleST, {renderers});
  myHandles.push_back(myHandleST);
  return myHandleST;
}

void FlashObjectManager::DestroyNode(int32_t handle) {
  auto* group = myNodes.Find(handle);
  if (!group) return;
  for (auto& [flash, animator] : group->flashes) {
    ShaderEffect::Destroy(flash);
    if (animator) animator->Destroy();
  }
  myNodes.erase(handle);  // `myHandles` still has the handle: Rotate drops it when its turn comes.
}

// A gleam passes over one group after the other. Those whose first renderer no camera sees are left out.
Routine FlashObjectManager::Rotate() {
  while (true) {
    while (myHandles.empty()) co_await Seconds(1);
    int32_t handle = myHandles.front();
    myHandles.erase(myHandles.begin());
    auto* group = myNodes.Find(handle);
    if (group) myHandles.push_back(handle);
    auto first = group && !group->renders.empty() ? group->renders[0] : nullptr;
    if (first && first->IsSeen()) {
      Flash(*group);
      co_await Seconds(myInterTime);
      group = myNodes.Find(handle);  // The group may be gone by now.
      if (group) UnFlash(*group);
    }
    co_await NextFrame();
  }
}

void FlashObjectManager::Flash(RenderNode& group) {
  bool isFirstTurn = group.flashes.empty();
  if (isFirstTurn) {
    for (auto& renderer : group.renders)
      if (renderer && !renderer->GetClass().IsKindOf(ClassOf<ParticleRenderer>()))
        group.flashes.emplace_back(FlashObject::Create(renderer), renderer->node->Add<Animator>());
  } else {
    // UnFlash has ended the effects of the last turn. They start again.
    for (auto& [flash, animator] : group.flashes)
      if (flash->myRender) flash->Recreate();
  }

  for (auto& [flash, animator] : group.flashes) {
    if (!animator) continue;
    animator->table = myAnimatorController;
    animator->SetEnabled(true);
    animator->Play(ANI_NAME_PLAY);
  }
}

void FlashObjectManager::UnFlash(RenderNode& group) {
  for (auto& [flash, animator] : group.flashes) {
    ShaderEffect::Destroy(flash);  // It stays in the list, and Flash starts it again at the group's next turn.
    if (animator) animator->SetEnabled(false);
  }
}
