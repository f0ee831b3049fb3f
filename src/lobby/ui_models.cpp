#include "lobby/ui_models.h"

#include <numbers>

#include "battle/objects/character_voice.h"
#include "battle/triggers/trigger_manager.h"
#include "core/config_steps.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"
#include "model/entity_info.h"
#include "model/game_entity_manager.h"
#include "presentation/lighting.h"
#include "ui/effects/ugui_tweener.h"

REGISTER_COMPONENT(UIModel)
REGISTER_COMPONENT(UIModelManager)
REGISTER_COMPONENT(ModelViewer)
REGISTER_COMPONENT(ModelView)
CONFIG_STEP(UIModelPostfixManger)
CONFIG_STEP(CompleteActionManager)

// ---- a model

void UIModel::Created() {
  if (!myAnimator) myAnimator = node->GetBelow<Animator>(/*includeInactive=*/true);
  mySoundAgent = node->GetBelow<SoundAgent>(/*includeInactive=*/true);
}

void UIModel::Attach(Node& go) {
  AttachIgnoreLight(go);
  UpdateLight();
}

// Only places the model. Attach also takes its lights off it, so that they don't turn with it.
void UIModel::AttachIgnoreLight(Node& go) {
  node->SetParent(&go, /*keepWorld=*/false);
  node->SetLocalPosition(myPosition);
  node->SetLocalRotation(Quaternion::Euler(myRotation));
  node->SetLocalScale(myScale);
}

void UIModel::UpdateLight() {
  for (auto& light : myLights) light->SetParent(nullptr);
}

void UIModel::PlayAction() {
  EndTriggers();
  if (myActionTrigger) myTrigger = TriggerManager::ExecuteTrigger(myActionTrigger, /*source=*/node, /*target=*/node);
}

void UIModel::EndTriggers() {
  std::exchange(myStartTrigger, {}).End(/*immediate=*/true);
  std::exchange(myTrigger, {}).End(/*immediate=*/true);
}

void UIModel::SetForceUseGlobalLight(bool value) {
  myForceUseGlobalLight = value;
  UpdateLights(IsActive());
}

// While a model with lights of its own is shown, those of the scene are off.
void UIModel::UpdateLights(bool shown) {
  bool usesOwnLights = shown && !myLights.empty() && !myForceUseGlobalLight;
  for (auto& light : myLights)
    if (light) light->SetActive(usesOwnLights);

  // The scene counts the models that want it dark, so each of them says so only once, and takes it back only once.
  auto scene = GlobalLightManager::Instance();
  if (!scene || mySceneIsDark == usesOwnLights) return;
  mySceneIsDark = usesOwnLights;
  if (usesOwnLights)
    scene->Shutdown();
  else
    scene->ShutdownEnd();
}

void UIModel::Enabled() {
  if (!myStartTrigger && myStartTriggerPrefab)
    myStartTrigger = TriggerManager::ExecuteTrigger(myStartTriggerPrefab, /*source=*/node, /*target=*/node);
  UpdateLights(/*shown=*/true);
}

void UIModel::Disabled() {
  EndTriggers();
  UpdateLights(/*shown=*/false);
}

void UIModel::Destroyed() {
  for (auto& light : myLights)
    if (light) light->Destroy();
}

// ---- their templates

void UIModelManager::Created() { SetInstance(); }

static Weak<UIModel> Instantiate(const Ref<Template>& shape) { return shape ? shape->Copy()->Get<UIModel>() : nullptr; }

Weak<UIModel> UIModelManager::InstantiateModel(int32_t classId, const Text& postfix) {
  return Instantiate(GetRawObject(classId, postfix));
}

void UIModelManager::InstantiateModelAsync(int32_t classId, Callback<void(const Weak<UIModel>&)> callback,
                                           const Text& postfix) {
  auto make = [callback](const Ref<Template>& shape) {
    auto model = Instantiate(shape);
    callback(model);  // It puts the model below a node, unless whoever asked for it has gone.
    if (model && !model->node->Parent()) model->node->Destroy();
  };
  GetRawObjectAsync(classId, make, postfix);
}

Text UIModelManager::GetKey(int32_t classId, const Text& postfix) { return Format("{0}_{1}", classId, postfix); }

Text UIModelManager::GetPath(int32_t classID, const Text& postfix) {
  auto info = GameEntityManager::GetEntityInfo(classID);
  if (!info) return {};
  auto in = [&](std::string_view folder) {
    return Format("Bundles/Prefabs/{0}/{1}_model{2}", folder, classID, postfix);
  };
  switch (info->EntityType) {
    using enum EntityType;
    case Character:
      return in("UICharacter");
    case Weapon:
    case WeaponBreakable:
    case WeaponClaw:
    case WeaponGun:
    case WeaponCover:
    case WeaponAim:
    case WeaponShield:
    case WeaponSyringe:
    case WeaponLink:
    case WeaponCharge:
    case WeaponCombo:
    case WeaponCatch:
    case WeaponBall:
      return in("UIWeapon");
    case GameToy:
      return in("UIGameToy");
    case WeaponSkin:
      return in("UIWeaponSkin");
    default:
      LogUtils::Error("Un supported entityType: {}", NameOf(info->EntityType));
      return Text();
  }
}

// A model needn't have each variant, so one that is missing is no error.
static bool Exists(const Text& path) { return !path.empty() && !ResourcesManager::Instance().PathsBelow(path).empty(); }

Ref<Template> UIModelManager::GetRawObject(int32_t classID, const Text& postfix) {
  Text key = GetKey(classID, postfix);
  if (auto* known = myObjectPrefabMap.Find(key)) return *known;
  Text path = GetPath(classID, postfix);
  auto shape = Exists(path) ? Template::Find(path) : nullptr;
  // Without this variant, the model's plain template serves.
  if (!shape && !postfix.empty() && !path.empty()) shape = GetRawObject(classID);
  myObjectPrefabMap[key] = shape;
  return shape;
}

void UIModelManager::GetRawObjectAsync(int32_t classID, Loaded callback, const Text& postfix) {
  if (auto* known = myObjectPrefabMap.Find(GetKey(classID, postfix))) return callback(Ref(*known));
  Run(DoLoadAsync(classID, postfix, std::move(callback)));
}

Routine UIModelManager::DoLoadAsync(int32_t classID, Text postfix, Loaded callback) {
  Text key = GetKey(classID, postfix), path = GetPath(classID, postfix);
  Ref<Template> shape;
  if (Exists(path)) shape = co_await ResourcesManager::Instance().Load2Async<Template>(path);

  // Another call may have found the template while this one was loading. Then both give that one, whether or not this
  // call has found it, too.
  auto finish = [this, key, callback](const Ref<Template>& found) {
    if (!myObjectPrefabMap.contains(key)) myObjectPrefabMap[key] = found;
    callback(myObjectPrefabMap.Get(key));
  };
  bool isFound = shape || myObjectPrefabMap.contains(key);
  bool hasPlainModel = !postfix.empty() && !path.empty();
  if (!isFound && hasPlainModel)
    GetRawObjectAsync(classID, {this, finish});  // Without this variant, the model's plain template serves.
  else
    finish(shape);
}

void UIModelManager::RemovePrefab(int32_t classId) {
  Text start = GetKey(classId, /*postfix=*/{});  // such as "312_", with which the keys of all its variants begin
  for (auto& [key, shape] : Map(myObjectPrefabMap))
    if (key.starts_with(start)) myObjectPrefabMap.erase(key);
}

static Map<int32_t, Map<Text, Text>> sPostfixes;  // by model and screen

// The table has a row for each model and a column for each screen: it names the variant that the screen shows.
void UIModelPostfixManger::Init() {
  sPostfixes.clear();
  for (auto& cells : CsvUtils::OpenCSVList("AssetBundles/Config/ui_model.csv")) {
    // A row that can't be read is logged and left out.
    CsvUtils::GuardRow(cells, [&] {
      Map<Text, Text> byScreen;
      for (auto column : cells.AllColumns())
        if (column != "id" && cells.Has(column)) byScreen[Text(column)] = cells.At<Text>(column);
      sPostfixes[cells.At<int32_t>("id")] = std::move(byScreen);
    });
  }
}

Text UIModelPostfixManger::GetPostfix(int32_t id, std::string_view scene) {
  auto* byScreen = sPostfixes.Find(id);
  return byScreen ? byScreen->Get(scene) : Text();
}

// ---- turning it

// Shows another model from now on. A drag turns the slot on which the model stands, or without one the model itself.
void ModelViewer::Init(Node& model, Node* slot) {
  myModel = &model;
  mySlot = slot;
  myUIModel = model.Get<UIModel>();
  if (slot) mySlotRotation = slot->LocalRotation();  // It shows the model from the front; Show turns back to it.
  if (myPlayWhileInit) PlayClick();
  if (myAnimation) {
    myAnimation->ResetToStart();
    myAnimation->PlayForward();
  }
}

// Shows the model from the front again, however far the player has turned it.
void ModelViewer::Show() {
  myModel->SetActive(true);
  if (!mySlot) return myModel->SetLocalRotation(Quaternion::Identity());
  mySlot->SetLocalRotation(mySlotRotation);
  DragEvent(mySlot->Rotation().EulerAngles());  // The background turns with the model.
}

void ModelViewer::Hide() { myModel->SetActive(false); }

// What a tap does: the model turns to the front again and plays its action.
void ModelViewer::PlayClick() {
  if (!myModel) return;
  Show();
  if (myUIModel) myUIModel->PlayAction();
}

void ModelViewer::OnPointerDown(PointerEvent&) {
  if (myAnimation) myAnimation->SetEnabled(false);
}

void ModelViewer::OnPointerUp(PointerEvent& event) {
  constexpr float kTap = 30;                       // pixels
  if (myAnimation) myAnimation->SetEnabled(true);  // It has stood still while the player held the model.
  Vector2 moved = event.position - event.pressPosition;
  if (myPlayWhileClick && moved.x * moved.x + moved.y * moved.y <= kTap * kTap) PlayClick();
}

void ModelViewer::OnDrag(PointerEvent& event) {
  auto target = mySlot ? mySlot : myModel;
  if (!target) return;
  target->SetRotation(target->Rotation() * Quaternion::Euler({0, -event.delta.x * myRotateSpeed, 0}));
  if (mySlot) DragEvent(mySlot->Rotation().EulerAngles());
}

// ---- in a window

// Where the model stands: far below the scene, apart from the models of other windows, with a camera of its own. The
// first call makes that stage.
Node& ModelView::Slot() {
  // in units of the world
  constexpr float kDistance = 9;  // of the camera from the model
  constexpr float kApart = 40;    // between two stages
  constexpr float kBelow = -300;
  constexpr int kPlaces = 64;  // After so many stages the first place is used again: its window is closed by then.
  static int sMade = 0;
  if (myStage) return *mySlot;

  myStage = new Node("ModelStage");
  myStage->SetActive(false);  // until Resized has given the camera a picture to draw into
  myStage->SetLocalPosition({kApart * static_cast<float>(sMade % kPlaces), kBelow, 0});
  ++sMade;

  mySlot = new Node("Slot", myStage.get());
  mySlot->SetLocalRotation(Quaternion::Euler({0, 180, 0}));  // faces the camera

  auto* eye = new Node("Camera", myStage.get());
  eye->SetLocalRotation(Quaternion::Euler({8, 0, 0}));  // looks down a little
  eye->SetLocalPosition(Vector3{0, myCenter, 0} - eye->Forward() * kDistance);
  myCamera = eye->Add<Camera>();
  myCamera->fieldOfView = 2 * std::atan(myHeight / 2 / kDistance) * 180 / std::numbers::pi_v<float>;
  myCamera->far = 2 * kDistance;
  myCamera->depth = -10;  // It draws before other cameras, as these may show its picture.
  myCamera->background = {0, 0, 0, 0};
  Resized();
  return *mySlot;
}

Weak<UIModel> ModelView::Show(int32_t classId, const Text& postfix) {
  Clear();
  // Scenes outside of the lobby and the match have no UIModelManager, and so show nothing.
  if (auto models = UIModelManager::Instance()) myModel = models->InstantiateModel(classId, postfix);
  if (!myModel) return nullptr;
  Slot().SetLocalRotation(Quaternion::Euler({0, 180, 0}));  // The player may have turned the last model.
  myModel->Attach(Slot());
  if (auto viewer = node->Get<ModelViewer>()) viewer->Init(*myModel->node, &Slot());
  return myModel;
}

void ModelView::Clear() {
  if (myModel) {
    myModel->node->SetActive(false);  // Destroy takes effect after the frame, and the model would still be drawn.
    myModel->node->Destroy();
  }
  myModel = nullptr;
}

void ModelView::Enabled() {
  node->Get<RawImage>()->SetEnabled(bool(myStage));
  Resized();
}

// Gives the camera a picture of the node's size to draw into. Only then can the stage be shown, so Slot and Enabled
// call this, too.
void ModelView::Resized() {
  // More would take too much memory. The picture of a larger view is made smaller, and stretched.
  constexpr float kMostPixels = 2'250'000;
  if (!myStage || !IsActive()) return;

  Vector2 size = node->rect->Size() * Canvas::PixelsPerUnit();
  size = size * std::min(1.f, std::sqrt(kMostPixels / std::max(size.x * size.y, 1.f)));
  int width = std::max(1, static_cast<int>(size.x));
  int height = std::max(1, static_cast<int>(size.y));

  auto image = node->Get<RawImage>();
  auto& target = myCamera->target;
  if (!target || target->Width() != width || target->Height() != height) {
    target = Texture::Target(width, height);
    image->texture = target;
  }
  image->SetEnabled(true);
  myStage->SetActive(true);
}

// Gives the picture free that the camera draws into. Resized makes a new one when the view is shown again.
void ModelView::Disabled() {
  if (!myStage) return;
  myStage->SetActive(false);
  node->Get<RawImage>()->texture = nullptr;
  myCamera->target = nullptr;
}

void ModelView::Destroyed() {
  if (myStage) myStage->Destroy();
}

// ---- poses

static Table<int32_t, CompleteActionInfo> sCompleteActions;

void CompleteActionManager::Init() { sCompleteActions.Load("AssetBundles/Config/complete_action.csv", "id"); }

Ptr<const CompleteActionInfo> CompleteActionManager::GetInfo(int32_t id) { return sCompleteActions.Find(id); }

TriggerRun CompleteActionManager::PlayCompleteAction(Node& go, int32_t id) {
  auto info = GetInfo(id);
  return info ? TriggerManager::ExecuteTrigger(info->myTriggerId, /*source=*/&go, /*target=*/&go) : nullptr;
}

TriggerRun CompleteActionManager::PlayCompleteAction(UIModel& model, int32_t id) {
  auto info = GetInfo(id);
  if (!info) return nullptr;
  // Some heroes strike this pose in a way of their own.
  int32_t trigger = info->myIndividualTrigger.Get(model.myClassId, info->myTriggerId);
  return TriggerManager::ExecuteTrigger(trigger, /*source=*/model.node, /*target=*/model.node);
}

// Plays the pose only if it is of the wanted kind: one that waits for the panel's animation, or one that doesn't.
TriggerRun CompleteActionManager::PlayCompleteActionTransition(UIModel& model, int32_t id, bool delayed) {
  auto info = GetInfo(id);
  return info && info->myHasTransition == delayed ? PlayCompleteAction(model, id) : nullptr;
}
