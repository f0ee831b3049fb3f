#pragma once
// Heroes, weapons and toys as screens show them. The short way into a window is "Bundles/Prefabs/UI/Common/ModelView":
//
//   auto model = myModelView->Show(classId, "complete");   // Weak<ModelView> myModelView; none without a template
//   myEffect = CompleteActionManager::PlayCompleteAction(*model, player.WinActionId);

#include "battle/triggers/effect_handle.h"
#include "core/callback.h"
#include "core/table.h"
#include "engine/ui/pointer.h"
#include "engine/world.h"

class Animator;
class Camera;
class RawImage;
class SoundAgent;
class Template;
class UGUITweener;

// Stands on the root of each model's template. Whoever makes a copy of the template also places, hides and destroys it.
class UIModel : public Component {
 public:
  int32_t myClassId = 0;
  Vector3 myPosition, myRotation, myScale{1, 1, 1};  // within its slot
  Weak<SoundAgent> mySoundAgent;

  // Puts the model below `go`. Its lights move to the root of the scene, so they don't turn with it.
  void Attach(Node& go);
  void AttachIgnoreLight(Node& go);
  void UpdateLight();
  void PlayAction();  // what a tap makes it do
  virtual Weak<Animator> GetAnimator() const { return myAnimator; }
  // True: the scene's lights stay. False: the model's own lights replace them.
  void SetForceUseGlobalLight(bool value);

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void Destroyed() override;
  COMPONENT(UIModel, Component, myClassId, myPosition, myRotation, myScale, myForceUseGlobalLight, Optional, myAnimator,
            myActionTrigger, myStartTriggerPrefab, myLights)

 private:
  void UpdateLights(bool shown);
  void EndTriggers();
  Weak<Animator> myAnimator;
  Weak<Node> myActionTrigger, myStartTriggerPrefab;
  TriggerRun myTrigger, myStartTrigger;
  List<Weak<Node>> myLights;
  bool myForceUseGlobalLight = false, mySceneIsDark = false;
};

// Finds and keeps the templates of models by the class id of their entity. `postfix` names a variant, such as
// "complete"; where there is no such variant, the plain model is given.
class UIModelManager : public SceneInstance<UIModelManager> {
 public:
  using Loaded = Callback<void(const Ref<Template>&)>;
  Weak<UIModel> InstantiateModel(int32_t classId, const Text& postfix = {});
  void InstantiateModelAsync(int32_t classId, Callback<void(const Weak<UIModel>&)> callback, const Text& postfix = {});
  Ref<Template> GetRawObject(int32_t classID, const Text& postfix = {});
  void GetRawObjectAsync(int32_t classID, Loaded callback, const Text& postfix = {});
  static Text GetPath(int32_t classID, const Text& postfix);  // absent for what has no model
  static Text GetKey(int32_t classId, const Text& postfix);
  void RemovePrefab(int32_t classId);
  void ClearPrefab() { myObjectPrefabMap.clear(); }

  void Created() override;
  COMPONENT(UIModelManager, Component)

 private:
  Routine DoLoadAsync(int32_t classID, Text postfix, Loaded callback);
  Map<Text, Ref<Template>> myObjectPrefabMap;  // null for models that are known to have no template
};

// Which variant of a model a screen shows.
struct UIModelPostfixManger {
  static void Init();
  static Text GetPostfix(int32_t id, std::string_view scene);  // may be absent
};

// Lets the player turn a model by dragging, and plays its action at a tap.
class ModelViewer : public Component, public IPressHandler, public IDragHandler {
 public:
  Event<Vector3> DragEvent;  // the slot's angles in the world
  bool myPlayWhileClick = true, myPlayWhileInit = true;
  void Init(Node& model, Node* slot);
  void Show();
  void Hide();
  void PlayClick();

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  COMPONENT(ModelViewer, Component, myPlayWhileClick, myPlayWhileInit, myRotateSpeed, Optional, myAnimation)

 private:
  Weak<UGUITweener> myAnimation;  // moves the model by itself, but not while the player holds it
  Weak<Node> myModel, mySlot;
  Weak<UIModel> myUIModel;
  float myRotateSpeed = 1;
  Quaternion mySlotRotation = Quaternion::Identity();
};

// A picture within a window of what stands on a small stage far from the scene. A ModelViewer beside it turns it.
class ModelView : public Component {
 public:
  // Replaces the model shown before. May give null. `postfix` names a variant of the model: "complete" is the one that
  // heroes have on result screens.
  Weak<UIModel> Show(int32_t classId, const Text& postfix = {});
  void Clear();
  const Weak<UIModel>& Model() const { return myModel; }
  Node& Slot();  // for other things to stand on, facing the player

  void Enabled() override;
  void Disabled() override;
  void Resized() override;
  void Destroyed() override;
  COMPONENT(ModelView, Component, myHeight, myCenter)

 private:
  float myHeight = 2.6f;   // how much of the stage the picture shows from top to bottom, in units of the world
  float myCenter = 1.05f;  // the height above the stage that lies in the middle of the picture
  Weak<Node> myStage, mySlot;
  Weak<Camera> myCamera;
  Weak<UIModel> myModel;
};

// The poses that heroes strike at the end of a match. Whoever plays another one on the same model ends the run before.
struct CompleteActionInfo {
  int32_t myTriggerId = 0;
  Map<int32_t, int32_t> myIndividualTrigger;  // by the hero's class id
  // The pose waits for the moment that the animation of the result panel names (see PosingCompletePanel). If false, it
  // begins when the panel opens.
  bool myHasTransition = false;
  DESCRIBE(CompleteActionInfo, myTriggerId, myIndividualTrigger, myHasTransition)
  OPTIONAL_COLUMNS(myIndividualTrigger)
  COLUMN_NAMES(myTriggerId = trigger, myIndividualTrigger = individual_trigger, myHasTransition = has_transition)
};
struct CompleteActionManager {
  static void Init();
  static Ptr<const CompleteActionInfo> GetInfo(int32_t id);
  static TriggerRun PlayCompleteAction(Node& go, int32_t id);
  static TriggerRun PlayCompleteAction(UIModel& model, int32_t id);
  static TriggerRun PlayCompleteActionTransition(UIModel& model, int32_t id, bool delayed);
};
