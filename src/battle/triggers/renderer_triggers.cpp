// Kinds that change how the source is drawn.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does. After EndBySource the effect ends at once when its source is destroyed.

#include "battle/objects/character_agents.h"
#include "battle/objects/items.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "engine/particles.h"
#include "presentation/shader_effect.h"

using Renderers = List<Weak<Renderer>>;

namespace {

// The renderers that the object lists as its own, if it is of one of these kinds. Below the node of a character, say,
// there is also what he carries, and that must not change with him. Null for other objects: with these, some effects
// take all that is below the node (RenderersOf), and others do nothing (Existing).
template <class... Kind>
const Renderers* OwnRenderers(const Node& object) {
  auto owner = object.Get<MyGameObject>();
  return (dynamic_cast<Kind*>(owner.get()) || ...) ? &owner->myRenderers : nullptr;
}

// The renderers of the list that still exist. `particles`: also those of particle systems.
Renderers Existing(const Renderers* listed, bool particles = true) {
  Renderers found;
  for (auto& renderer : listed ? *listed : Renderers())
    if (renderer && (particles || !renderer->node->Get<ParticleSystem>())) found.push_back(renderer);
  return found;
}

// All by which the object is drawn. If it is of one of these kinds, that is what it lists as its own; otherwise it is
// all below its node. `particles`: also those of particle systems.
template <class... Kind>
Renderers RenderersOf(const Node& object, bool particles) {
  if (auto* own = OwnRenderers<Kind...>(object)) return Existing(own, particles);
  auto below = object.GetAll<Renderer>();
  Renderers all(below.begin(), below.end());
  return Existing(&all, particles);
}

}  // namespace

// Lays shader effects on renderers, and takes them off at its end.
struct ShaderEffectTrigger : BaseTrigger {
  struct {
    std::vector<Ref<ShaderEffect>> effects;
    float seconds = 0;      // how long a HideEffectTrigger has run
    float fadeShare = 0;    // how much of its way to the full effect an AlphaTrigger has gone
    bool reversed = false;  // an AlphaTrigger goes back on that way
  } run;
  template <class Effect, class... A>
  void ApplyUntilEnd(const Renderers& renderers, const A&... args) {
    for (auto& renderer : renderers) run.effects.push_back(Effect::Create(renderer, args...));
  }
  template <class Effect, class... A>
  void SetAll(void (Effect::*set)(A...), std::type_identity_t<A>... args) {
    for (auto& effect : run.effects)
      if (effect) (static_cast<Effect&>(*effect).*set)(args...);
  }
  void OnTriggerEnd() override;
  TRIGGER(ShaderEffectTrigger, BaseTrigger)
};
REGISTER_COMPONENT(ShaderEffectTrigger)

void ShaderEffectTrigger::OnTriggerEnd() {
  auto effects = std::exchange(run.effects, {});
  for (auto& effect : effects) ShaderEffect::Destroy(effect);
}

// ---- transparency

// The base of kinds that make the source transparent. A fade can turn round anywhere.
struct AlphaTrigger : ShaderEffectTrigger {
  void OnTriggerStart() override;
  bool Fade(float from, float to, float seconds);
  COMPONENT(AlphaTrigger, ShaderEffectTrigger)
};
REGISTER_COMPONENT(AlphaTrigger)

void AlphaTrigger::OnTriggerStart() {
  ApplyUntilEnd<TransparentObject>(RenderersOf<MyCharacter>(*mySource(), /*particles=*/false));
}

// Fades by one frame's step from alpha `from` to `to` or, if run.reversed, back. True once the whole way is done.
bool AlphaTrigger::Fade(float from, float to, float seconds) {
  float goal = run.reversed ? 0 : 1;
  float step = seconds > 0 ? FrameTime::delta / seconds : 1;
  if (run.fadeShare == goal) return true;
  run.fadeShare += std::clamp(goal - run.fadeShare, -step, step);
  // The see-through material doubles all four values. So a colour of one half changes nothing, and an opacity of one
  // half is solid.
  SetAll(&TransparentObject::SetColor, {0.5f, 0.5f, 0.5f, std::lerp(from, to, run.fadeShare) / 2});
  return run.fadeShare == goal;
}

// Makes the source transparent, and fades back while the effect fades out.
struct TransparentTrigger : AlphaTrigger {
  float fromAlpha = 1, toAlpha = 0;
  float myFadeInTime = 0.3f, myFadeOutTime = 0.3f;  // seconds in which the source gets more visible, and less
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerFadeout(float) override { run.reversed = true; }
  COMPONENT(TransparentTrigger, AlphaTrigger, fromAlpha, toAlpha, myFadeInTime, myFadeOutTime)
};
REGISTER_COMPONENT(TransparentTrigger)

void TransparentTrigger::OnTriggerStart() {
  Info().EndBySource();
  AlphaTrigger::OnTriggerStart();
  EachFrame();  // The source is already see-through in the frame in which the effect starts.
}

void TransparentTrigger::EachFrame() {
  bool getsMoreVisible = run.reversed ? fromAlpha > toAlpha : toAlpha > fromAlpha;
  Fade(fromAlpha, toAlpha, getsMoreVisible ? myFadeInTime : myFadeOutTime);
}

// Fades the source when the message FadeOut comes, and ends once it is whole again after a FadeIn.
struct FadeInOutTrigger : AlphaTrigger {
  float minAlpha = 0, FadeTime = 0;
  RoutineSlot myFadeCoroutine;
  void OnTriggerStart() override;
  void FadeOut();
  void FadeIn();
  Routine DoFade();
  MESSAGES(FadeOut, FadeIn)
  COMPONENT(FadeInOutTrigger, AlphaTrigger, minAlpha, FadeTime)
};
REGISTER_COMPONENT(FadeInOutTrigger)

void FadeInOutTrigger::OnTriggerStart() {
  run.reversed = true;  // Nothing fades until FadeOut is sent.
  AlphaTrigger::OnTriggerStart();
}

// A message: begins to fade out, also in the middle of a fade-in.
void FadeInOutTrigger::FadeOut() {
  if (run.reversed) {
    run.reversed = false;
    Run(myFadeCoroutine, DoFade());
  }
}

// A message: fades in again, after which the effect ends.
void FadeInOutTrigger::FadeIn() {
  if (!run.reversed) {
    run.reversed = true;
    Run(myFadeCoroutine, DoFade());
  }
}

Routine FadeInOutTrigger::DoFade() {
  while (!Fade(1, minAlpha, FadeTime)) co_await NextFrame();
  if (!run.reversed) co_return;         // The source stays faded until the message FadeIn.
  ShaderEffectTrigger::OnTriggerEnd();  // at once, even if other parts of the effect still fade out
  EndAndDestroy();
}

// ---- other shader effects

// Forwards the source burns away, and stays so until the effect is ended. Backwards it appears, and the effect ends.
struct DissolveTrigger : ShaderEffectTrigger {
  bool isForward = true, myEndBySource = true;
  float myStartAmmount = 0;  // width of the burning edge, as a share of the whole way
  float myFadeTime = 0.3f;
  Color myFireColor{0, 0, 0, 1};
  int32_t myMaterialIndex = 0;
  AnimationCurve myAnimationCurve;
  void OnTriggerStart() override;
  Routine OnFade();
  COMPONENT(DissolveTrigger, ShaderEffectTrigger, isForward, myStartAmmount, myFireColor, myEndBySource, myFadeTime,
            myMaterialIndex, myAnimationCurve)
};
REGISTER_COMPONENT(DissolveTrigger)

void DissolveTrigger::OnTriggerStart() {
  if (myEndBySource) Info().EndBySource();
  auto renderers = RenderersOf<MyCharacter>(*mySource(), /*particles=*/false);
  // What is no character may say itself which of its renderers count.
  if (auto object = mySource()->Get<IRendererObject>(); object && !mySourceCharacter())
    renderers = Existing(&object->GetRenderers(), /*particles=*/false);
  float burntShare = isForward ? 0.f : 1.f;
  ApplyUntilEnd<DissolveObject>(renderers, burntShare, myStartAmmount, myFireColor, myMaterialIndex);
  Run(OnFade());
}

Routine DissolveTrigger::OnFade() {
  for (float left = myFadeTime; left > 0;) {
    left -= FrameTime::delta;
    float leftShare = std::max(0.f, left) / myFadeTime;
    float burntShare = isForward ? 1 - leftShare : leftShare;
    SetAll(&DissolveObject::SetParams, myAnimationCurve.Evaluate(burntShare), myStartAmmount, myFireColor);
    co_await NextFrame();
  }
  if (!isForward) EndAndDestroy();
}

struct GrayTrigger : ShaderEffectTrigger {
  void OnTriggerStart() override;
  COMPONENT(GrayTrigger, ShaderEffectTrigger)
};
REGISTER_COMPONENT(GrayTrigger)

void GrayTrigger::OnTriggerStart() {
  Info().EndBySource();
  if (KeepRunningIf(bool(mySourceCharacter()))) ApplyUntilEnd<GrayObject>(Existing(&mySourceCharacter()->myRenderers));
}

// Shows a shimmer in place of the source, as for a character or weapon that hides.
struct HideEffectTrigger : ShaderEffectTrigger {
  void OnTriggerStart() override;
  void EachFrame() override;
  COMPONENT(HideEffectTrigger, ShaderEffectTrigger)
};
REGISTER_COMPONENT(HideEffectTrigger)

void HideEffectTrigger::OnTriggerStart() {
  Info().EndBySource();
  ApplyUntilEnd<HideObject>(Existing(OwnRenderers<MyCharacter, Weapon>(*mySource()), /*particles=*/false));
}

void HideEffectTrigger::EachFrame() {
  run.seconds += FrameTime::delta;
  SetAll(&HideObject::SetParams, run.seconds);
}

// A character with his weapon, pressed flat away from the target.
struct FlatTrigger : ShaderEffectTrigger {
  void OnTriggerStart() override;
  COMPONENT(FlatTrigger, ShaderEffectTrigger)
};
REGISTER_COMPONENT(FlatTrigger)

void FlatTrigger::OnTriggerStart() {
  if (!mySourceCharacter()) return;  // Nothing is pressed flat, but the effect lasts as long as with a character.
  ApplyUntilEnd<FlatObject>(Existing(&mySourceCharacter()->myRenderers));
  if (auto* weapon = TriggerKit::WeaponInHand(mySourceCharacter()))
    ApplyUntilEnd<FlatObject>(Existing(&weapon->myRenderers));
  // The source is pressed flat away from the target and down.
  Vector3 dir =
      (myTarget() ? mySource()->Position() - myTarget()->Position() : Vector3()).Normalized() + Vector3{0, -1, 0};
  LogUtils::Debug("hitdir:({}, {}, {})", dir.x, dir.y, dir.z);
  SetAll(&FlatObject::SetDir, dir);
}

// Draws a line of one colour around the source.
struct OutlineTrigger : ShaderEffectTrigger {
  Color myColor{1, 0, 0, 1};
  float myWidth = 0.01f;
  void OnTriggerStart() override;
  COMPONENT(OutlineTrigger, ShaderEffectTrigger, myColor, myWidth)
};
REGISTER_COMPONENT(OutlineTrigger)

void OutlineTrigger::OnTriggerStart() {
  Info().EndBySource();
  for (auto& renderer : Existing(OwnRenderers<MyCharacter, Weapon, Accessory, Item>(*mySource())))
    // Particles and trails get no outline.
    if (dynamic_cast<MeshRenderer*>(renderer.get())) ApplyUntilEnd<OutlineObject>({renderer}, myWidth, myColor);
}

// ---- other materials

// Replaces materials of the source's first renderer.
struct ReplaceMaterialTrigger : ShaderEffectTrigger {
  List<int32_t> myMatId;  // indexes of the renderer's materials
  List<Ref<Material>> myMaterial;
  void OnTriggerStart() override;
  COMPONENT(ReplaceMaterialTrigger, ShaderEffectTrigger, myMatId, myMaterial)
};
REGISTER_COMPONENT(ReplaceMaterialTrigger)

void ReplaceMaterialTrigger::OnTriggerStart() {
  auto own = Existing(OwnRenderers<MyCharacter, Weapon>(*mySource()));
  // Any other source may be a node within a model, such as a bone. The model's renderer is at or above it then.
  if (auto renderer = own.empty() ? mySource()->GetAbove<Renderer>() : own.front())
    ApplyUntilEnd<ReplaceMatObject>({renderer}, myMatId, myMaterial);
}

// Replaces materials of all renderers of the source until the effect ends, or with myForever for good.
struct ChangeMaterialTrigger : ReplaceMaterialTrigger {
  bool myMutex = true, myForever = false;
  void OnTriggerStart() override;
  COMPONENT(ChangeMaterialTrigger, ReplaceMaterialTrigger, myMutex, myForever)
};
REGISTER_COMPONENT(ChangeMaterialTrigger)

void ChangeMaterialTrigger::OnTriggerStart() {
  if (myMutex) EndOthersOnSource(GetClass());  // An earlier effect gives the source its materials back now.
  auto renderers = RenderersOf<MyCharacter, Weapon>(*mySource(), /*particles=*/true);
  if (!myForever) return ApplyUntilEnd<ReplaceMatObject>(renderers, myMatId, myMaterial);
  // For good, the list takes the place of all materials, whatever myMatId says.
  for (auto& renderer : renderers) renderer->materials = myMaterial;
  EndAndDestroy();
}

// The source is a model in another effect, as the double of a character. It gets the "body" material of the character
// on whom that effect runs.
struct FollowSourceMatTrigger : BaseTrigger {
  struct {
    Weak<Renderer> renderer;
    Ref<Material> before;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(FollowSourceMatTrigger, BaseTrigger)
};
REGISTER_COMPONENT(FollowSourceMatTrigger)

// The material of a character or model that has "body" in its name; null if there is none.
static Ref<Material> BodyMaterial(const Node& owner) {
  auto bodies = owner.Get<BodyAgent>();
  Weak<Renderer> model = owner.GetBelow<ModelRenderer>();
  if (bodies && !bodies->myBodys.empty()) model = bodies->myBodys.front()->SkinnedRenderers.front();
  auto alike = [](unsigned char letter, char wanted) { return std::tolower(letter) == wanted; };
  for (auto& material : model ? model->materials : List<Ref<Material>>())
    if (material && !std::ranges::search(material->name, std::string_view("body"), alike).empty()) return material;
  return {};
}

// Gives the model, which is the source, the "body" material of a character: the one on whom the effect runs that shows
// the model. That effect's node is the parent object.
void FollowSourceMatTrigger::OnTriggerStart() {
  auto* parent = TriggerKit::Get<TriggerInfo>(myParentObject());
  auto renderer = mySource()->GetBelow<ModelRenderer>();
  auto body = parent && parent->mySource ? BodyMaterial(*parent->mySource) : nullptr;
  if (!KeepRunningIf(renderer && !renderer->materials.empty() && body)) return;
  run = {renderer, renderer->materials.front()};
  renderer->materials.front() = body->Copy();  // Later changes of the character's material don't show on the model.
}

void FollowSourceMatTrigger::OnTriggerEnd() {
  if (run.renderer) run.renderer->materials.front() = run.before;
}

struct DisableShadowTrigger : BaseTrigger {
  struct {
    Renderers renderers;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(DisableShadowTrigger, BaseTrigger)
};
REGISTER_COMPONENT(DisableShadowTrigger)

void DisableShadowTrigger::OnTriggerStart() {
  run.renderers = RenderersOf<MyCharacter, Weapon>(*mySource(), /*particles=*/true);
  for (auto& renderer : run.renderers) renderer->castShadows = false;
}

// All of them cast a shadow afterwards, even one that cast none before.
void DisableShadowTrigger::OnTriggerEnd() {
  for (auto& renderer : Existing(&run.renderers)) renderer->castShadows = true;
}

// A gleam passes over the source now and then: whenever the manager says that it is its turn.
struct FlashTrigger : BaseTrigger {
  struct {
    int32_t handle = -1;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(FlashTrigger, BaseTrigger)
};
REGISTER_COMPONENT(FlashTrigger)

void FlashTrigger::OnTriggerStart() {
  auto* renderers = OwnRenderers<MyCharacter, Weapon>(*mySource());
  if (!KeepRunningIf(renderers && FlashObjectManager::Instance())) return;
  Info().EndBySource();
  if (!renderers->empty()) run.handle = FlashObjectManager::Instance()->CreateNode(*renderers);
}

void FlashTrigger::OnTriggerEnd() {
  if (auto manager = FlashObjectManager::Instance(); manager && run.handle != -1) manager->DestroyNode(run.handle);
}

// ---- tints

ENUM(ECLayer, Default, Flash = 10)  // higher layers cover lower ones

// Tints the renderer of its node. Each layer fades to the newest colour that is asked of it.
struct EffectColor : Component {
  static constexpr size_t ECL_COUNT = 2;
  struct ECInfo {
    const void* Key;
    ::Color Color;
  };
  struct ECLayerInfo {
    double StartTime = 0;
    float FadeTime = 0;
    bool Fade = false;
    ::Color StartColor, Color;
    std::vector<ECInfo> InfoList;
    void BeginFade(float seconds) {
      Fade = true;
      StartTime = FrameTime::now;
      StartColor = Color;
      FadeTime = seconds;
    }
  };
  bool myUseAdditive = false;
  // The colour from which the lowest layer fades in. With myUseAdditive it also fades out to it, otherwise to white,
  // which changes nothing.
  Color myDefaultColor;
  Weak<Renderer> myRenderer;
  Ref<StateColorObject> mySco;
  std::optional<ECLayerInfo> myLayers[ECL_COUNT];  // the lowest layer first

  static size_t LayerIndex(ECLayer layer) { return layer == ECLayer::Default ? 0 : 1; }
  std::optional<Color> ColorBelow(size_t layer) const;
  void SetColor(Color color, float fadeTime, ECLayer layer, const void* key);
  void RemoveColor(float fadeTime, ECLayer layer, const void* key);
  void EachFrame() override;
  void Destroyed() override { ShaderEffect::Destroy(mySco); }
  COMPONENT(EffectColor, Component, myUseAdditive, myDefaultColor)
};
REGISTER_COMPONENT(EffectColor)

// The colour of the highest layer in use below the one with this index; none if there is no such layer.
std::optional<Color> EffectColor::ColorBelow(size_t layer) const {
  for (size_t below = layer; below > 0; --below)
    if (auto& info = myLayers[below - 1]) return info->Color;
  return std::nullopt;
}

// Fades the layer to a colour within `fadeTime` seconds. `key`: who asks for it, and takes it back by RemoveColor.
void EffectColor::SetColor(Color color, float fadeTime, ECLayer layer, const void* key) {
  if (!mySco) {
    if (myUseAdditive)
      mySco = StateColorObjectAdd::CreateStateColorAdd(myRenderer, myDefaultColor);
    else
      mySco = StateColorObject::Create(myRenderer, /*stateColor=*/Color());
  }
  SetEnabled(true);  // EachFrame has switched this off if no layer was left.
  auto& info = myLayers[LayerIndex(layer)];
  if (!info) info = ECLayerInfo{.Color = ColorBelow(LayerIndex(layer)).value_or(myDefaultColor)};
  info->BeginFade(fadeTime);
  info->InfoList.push_back({key, color});  // Of all who ask for a colour, the last one gets his.
}

void EffectColor::RemoveColor(float fadeTime, ECLayer layer, const void* key) {
  auto& info = myLayers[LayerIndex(layer)];
  if (!info) return;
  auto asked = std::ranges::find(info->InfoList, key, &ECInfo::Key);
  if (asked == info->InfoList.end()) return;
  // Only the newest colour of a layer is seen. Another one goes unnoticed.
  if (asked + 1 == info->InfoList.end()) info->BeginFade(fadeTime);
  info->InfoList.erase(asked);
}

void EffectColor::EachFrame() {
  for (size_t layer = 0; layer < ECL_COUNT; ++layer) {
    auto& info = myLayers[layer];
    if (!info || !info->Fade) continue;
    // A layer that nobody asks for anything fades to what lies below it, and is then dropped.
    Color target = info->InfoList.empty() ? ColorBelow(layer).value_or(myUseAdditive ? myDefaultColor : Color())
                                          : info->InfoList.back().Color;
    float share = info->FadeTime > 0 ? static_cast<float>(FrameTime::now - info->StartTime) / info->FadeTime : 1;
    info->Color = Color::Lerp(info->StartColor, target, std::min(1.f, share));
    info->Fade = share < 1;
  }

  if (auto shown = ColorBelow(ECL_COUNT)) mySco->SetParams(*shown);
  for (auto& info : myLayers)
    if (info && info->InfoList.empty() && !info->Fade) info.reset();
  if (ColorBelow(ECL_COUNT)) return;

  // No layer is left: the renderer is drawn as before, until the next SetColor.
  auto effect = std::exchange(mySco, nullptr);
  ShaderEffect::Destroy(effect);
  SetEnabled(false);
}

// Tints the source, or the object that assists the parent skill.
struct EffectColorTrigger : BaseTrigger {
  Color myColor, myDefaultColor;
  float myFactor = 1, myFadeInTime = 0, myFadeOutTime = 0;
  ECLayer myLayer = ECLayer::Default;
  Text myTargetString;  // empty for the source, or "assistant"
  bool myUseAdditive = false;
  struct {
    List<Weak<EffectColor>> tints;
  } run;
  Weak<Node> ObjectToTint() const;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(EffectColorTrigger, BaseTrigger, myColor, myFactor, myLayer, myFadeInTime, myFadeOutTime, myTargetString,
          myUseAdditive, myDefaultColor)
};
REGISTER_COMPONENT(EffectColorTrigger)

// The object that gets the colour: the source or, for the word "assistant", the object that assists the skill. Null for
// any other word.
Weak<Node> EffectColorTrigger::ObjectToTint() const {
  if (myTargetString != "assistant") return myTargetString.empty() ? mySource() : nullptr;
  if (!myParentSkill())
    LogUtils::Error("EffectColorTrigger.OnTriggerStart() myParentSkill == null");
  else if (!myParentSkill()->myAssistant)
    LogUtils::Error("EffectColorTrigger.OnTriggerStart() myParentSkill.myAssistant == null, skill = {}",
                    myParentClassID());
  return TriggerKit::Assistant(*this);
}

void EffectColorTrigger::OnTriggerStart() {
  auto object = ObjectToTint();
  if (!KeepRunningIf(bool(object))) return;
  for (auto& renderer : RenderersOf<MyCharacter, Weapon>(*object, /*particles=*/false)) {
    try {  // If one renderer fails, the others are still tinted.
      auto* tint = renderer->node->GetOrAdd<EffectColor>();
      if (!tint->mySco) {  // No other effect tints the renderer now, so this one decides how it is done.
        tint->myRenderer = renderer;
        tint->myUseAdditive = myUseAdditive;
        tint->myDefaultColor = myDefaultColor;
      }
      tint->SetColor(myColor * Color{myFactor, myFactor, myFactor, myFactor}, myFadeInTime, myLayer, this);
      run.tints.push_back(tint);
    } catch (const std::exception& error) {
      LogUtils::Error("{} exception, triggerName: {} , sourceName: {} rend: {}\n{}", GetClass().name, node->name,
                      mySource()->name, renderer->node->name, error.what());
    }
  }
}

void EffectColorTrigger::OnTriggerEnd() {
  for (auto& tint : run.tints)
    if (tint) tint->RemoveColor(myFadeOutTime, myLayer, this);
}
