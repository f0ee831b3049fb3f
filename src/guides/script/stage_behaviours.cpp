// Steps of the training match that stage it: controls and their hints, things of the scene, speech and pauses.

#include "battle/control/drag_skill_button.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/my_character.h"
#include "battle/triggers/base_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud/bubbles.h"
#include "battle_ui/hud/skill_panel.h"
#include "engine/animator.h"
#include "engine/frame_time.h"
#include "guides/script/guide_script.h"
#include "net/local_event_manager.h"
#include "ui/windows/global_ui_manager.h"

// ---- controls

class ActiveControlEventBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(ActiveControlEventBehaviour, GuideBehaviourBase, myActive)

 private:
  void DoBehaviourImpl() override {
    // Only while these events are added do the buttons A, B and C give their commands.
    if (myActive)
      MyControlManager::Instance()->AddBtnEvent();
    else
      MyControlManager::Instance()->RemoveBtnEvent();
  }
  bool myActive = false;
};
REGISTER_COMPONENT(ActiveControlEventBehaviour)

// Decides whether the buttons A, B and C on the screen react to a finger. The keys for the same commands don't depend
// on this.
class ActiveSkillEventBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(ActiveSkillEventBehaviour, GuideBehaviourBase, myActive)

 private:
  void DoBehaviourImpl() override {
    if (myActive)
      SkillPanel::Instance()->AddBtnEvent();
    else
      SkillPanel::Instance()->RemoveBtnEvent();
  }
  bool myActive = false;
};
REGISTER_COMPONENT(ActiveSkillEventBehaviour)

// An "interrupt key" is one that the game ignores.
static void AllowKeys(const List<KeyCode>& keys, bool allowed) {
  auto control = MyControlManager::Instance();
  for (auto key : keys) {
    if (allowed)
      control->RemoveInterruptKey(key);
    else
      control->AddInterrputKey(key);
  }
}

// Shows or hides things, and frees or locks the keys that belong to them. One that is missing doesn't keep the others
// from following.
class ActiveObjBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(ActiveObjBehaviour, GuideBehaviourBase, myPaths, myInterruptKeys, myActive, Optional, myObjects)

 private:
  void DoBehaviourImpl() override {
    for (auto& object : myObjects)
      if (object) object->SetActive(myActive);
    for (auto& path : myPaths) {
      auto object = ObjectAt(path);
      if (object)
        object->SetActive(myActive);
      else
        LogUtils::Error("go is null at path: {}", path);
    }
    AllowKeys(myInterruptKeys, myActive);
  }
  List<Weak<Node>> myObjects;
  List<Text> myPaths;
  List<KeyCode> myInterruptKeys;
  bool myActive = false;
};
REGISTER_COMPONENT(ActiveObjBehaviour)

// Greys controls out and locks them, or frees them again.
class ActiveUIBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(ActiveUIBehaviour, GuideBehaviourBase, myPaths, myInterruptKeys, myActive)

 private:
  void DoBehaviourImpl() override {
    for (auto& path : myPaths) SetControlActive(*ObjectAt(path));
    AllowKeys(myInterruptKeys, myActive);
  }
  void SetControlActive(Node& control) const {
    // A locked control gets the grey materials of all screens here, and a free one loses them. Where one was given, the
    // script's own takes its place, if it has any.
    GlobalUIManager::Instance()->SetUIGray(control, !myActive);
    for (auto* graphic : control.GetAll<Graphic>(/*includeInactive=*/true)) {
      auto& own =
          dynamic_cast<Label*>(graphic) ? GuideManager::Instance()->myGrayFontMat : GuideManager::Instance()->myGrayMat;
      if (own && graphic->material) graphic->material = own;
    }
    for (auto* area : control.GetAll<NoDrawingRayCast>(/*includeInactive=*/true)) area->touchable = myActive;
    if (auto stick = control.Get<JoyStick>()) stick->SetEnabled(myActive);
    if (auto button = control.GetBelow<DragSkillButton>()) button->SetEnabled(myActive);
  }
  List<Text> myPaths;
  List<KeyCode> myInterruptKeys;
  bool myActive = false;
};
REGISTER_COMPONENT(ActiveUIBehaviour)

// Lifts a control above a mask that dims all around it, or puts it back.
class FocusUIBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(FocusUIBehaviour, GuideBehaviourBase, myPath, myFocus)

 private:
  void DoBehaviourImpl() override {
    auto looks = GlobalUIManager::Instance();
    if (myFocus)
      looks->FocusUI(*ObjectAt(myPath));
    else
      looks->UnfocusUI(*ObjectAt(myPath));
  }
  Text myPath;
  bool myFocus = false;
};
REGISTER_COMPONENT(FocusUIBehaviour)

// Hangs a bubble with a hint onto a button.
class AttachBtnMessageBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(AttachBtnMessageBehaviour, GuideBehaviourBase, myPath, myPrefab, myMsg, myDisappearTime)

 private:
  void DoBehaviourImpl() override {
    auto button = ObjectAt(myPath);
    // A hint that the button has already only gets the new text.
    auto shown = button ? button->Child(myPrefab->name) : nullptr;
    Ptr hint = (shown ? shown : myPrefab->Copy(button.get()))->Get<AttachBtnMessageUI>();
    hint->myDelayDestroyTime = myDisappearTime;
    hint->Init(LanguageManager::TextOrItself(myMsg));
  }
  Text myPath, myMsg;
  Weak<Node> myPrefab;
  float myDisappearTime = 0;  // seconds; with 0 the hint stays until a DestroyBtnMessageBehaviour removes it
};
REGISTER_COMPONENT(AttachBtnMessageBehaviour)

// Removes the hint at the path, unless its time has run out before.
class DestroyBtnMessageBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(DestroyBtnMessageBehaviour, GuideBehaviourBase, myPath)

 private:
  void DoBehaviourImpl() override {
    if (auto hint = ObjectAt(myPath)) hint->Get<AttachBtnMessageUI>()->DestroyUI();
  }
  Text myPath;
};
REGISTER_COMPONENT(DestroyBtnMessageBehaviour)

// ---- things of the scene

// Puts a copy of a template onto a thing of the scene, or plays an effect there (`myIsTrigger`). With `myWaitParent`
// the step waits until that thing is there.
class CreateObjBehaviour : public GuideBehaviourBase {
 public:
  void Destroyed() override {
    if (!myDestroyObjectWhenDestroy) return;
    // The step has made only one of these: an effect that runs, or a copy of its template.
    myRun.End();
    if (myObject) myObject->Destroy();
  }
  COMPONENT(CreateObjBehaviour, GuideBehaviourBase, myPrefab, mySourcePath, myIsTrigger, myWaitParent, myOnlyOne,
            myDestroyObjectWhenDestroy, Optional, mySourceObj)

 private:
  void DoBehaviourImpl() override {
    if (!myPrefab) return;
    if (!mySourceObj) mySourceObj = ObjectAt(mySourcePath);
    if (myWaitParent)
      Run(WaitForSource());
    else
      Attach();
  }
  Routine WaitForSource() {
    while (!mySourceObj) {
      mySourceObj = ObjectAt(mySourcePath);
      co_await NextFrame();  // Also when it is found: a thing that has only just appeared starts its components first.
    }
    Attach();
  }
  // If the source is missing, no effect begins, and a copy stands in the scene by itself.
  void Attach() {
    if (myIsTrigger) {
      myRun = TriggerManager::ExecuteTrigger(myPrefab, mySourceObj);
      return;
    }
    // With `myOnlyOne` a new copy replaces the one that an earlier step has made there.
    auto earlierCopy = mySourceObj ? mySourceObj->Child(myPrefab->name) : nullptr;
    if (myOnlyOne && earlierCopy) earlierCopy->Destroy();
    myObject = myPrefab->Copy(mySourceObj.get());
  }
  Weak<Node> myPrefab, mySourceObj, myObject;
  TriggerRun myRun;
  Text mySourcePath;
  bool myIsTrigger = false, myWaitParent = false, myOnlyOne = false, myDestroyObjectWhenDestroy = false;
};
REGISTER_COMPONENT(CreateObjBehaviour)

// Removes what lies at the path. With `myWaitSource` it watches the path instead, and removes whatever shows up there
// for as long as `myLoop` is set.
class DestroyObjBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(DestroyObjBehaviour, GuideBehaviourBase, mySourcePath, myIsTrigger, myWaitSource, myLoop)

 private:
  void DoBehaviourImpl() override {
    if (myWaitSource)
      Run(Watch());
    else
      Remove(ObjectAt(mySourcePath), /*immediate=*/false);
  }
  Routine Watch() {
    while (myLoop) {
      auto source = ObjectAt(mySourcePath);
      co_await NextFrame();
      // The thing may have gone by itself in this frame. `myPreSource` was removed before.
      if (!source || source == myPreSource) continue;
      myPreSource = source;
      Remove(source, /*immediate=*/true);
    }
  }
  // `immediate`: an effect doesn't fade out.
  void Remove(const Weak<Node>& object, bool immediate) const {
    if (!object) return;
    if (myIsTrigger)
      object->Get<BaseTrigger>()->EndAndDestroy(immediate);
    else
      object->Destroy();
  }
  Text mySourcePath;
  bool myIsTrigger = false, myWaitSource = false, myLoop = false;
  Weak<Node> myPreSource;
};
REGISTER_COMPONENT(DestroyObjBehaviour)

// From now on the camera follows this thing instead of the player.
class CameraObserveBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(CameraObserveBehaviour, GuideBehaviourBase, myPath, Optional, myObject)

 private:
  void DoBehaviourImpl() override {
    if (!myObject) myObject = ObjectAt(myPath);
    FollowCameraController::Instance()->Observe(myObject);
  }
  Text myPath;
  Weak<Node> myObject;
};
REGISTER_COMPONENT(CameraObserveBehaviour)

// ---- speech

class SpeekBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(SpeekBehaviour, GuideBehaviourBase, myPath, myEmoji, myMsg, myDisappearTime, myOffset)

 private:
  void DoBehaviourImpl() override {
    if (auto events = LocalEventManager::Instance())
      events->OnSpeekEmoji({.go = &*ObjectAt(myPath),
                            .emoji = myEmoji,
                            .msg = LanguageManager::TextOrItself(myMsg),
                            .offset = myOffset,
                            .skipTime = -1,  // The player can't close it.
                            .disappearTime = myDisappearTime});
  }
  Text myPath, myMsg;
  Ref<Sprite> myEmoji;
  float myDisappearTime = 0;  // below 0 it stays
  Vector3 myOffset{0, 1.1f, 0};
};
REGISTER_COMPONENT(SpeekBehaviour)

// The monsters of a class are marked one after the other, while the first of them says its lines. A blow breaks off the
// line that a monster is saying; the next one follows all the same.
class MonsterBubbleBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(MonsterBubbleBehaviour, GuideBehaviourBase, myMonsterClassId, myContent, myAttackTriggerPrefab)

 private:
  void DoBehaviourImpl() override {
    for (auto& monster : CharactersOf(myMonsterClassId)) myList.push_back(monster);
    Run(Mark());
    Run(Chatter());
  }
  Routine Mark() {
    for (int i = 0; i < myList.Count(); ++i) {
      if (auto monster = myList[i]; monster && monster->myCharacterEntity()) {
        monster->myCharacterEntity()->OnHpUpdated.Add(this, &MonsterBubbleBehaviour::BreakOffLine);
        TriggerManager::ExecuteTrigger(myAttackTriggerPrefab, monster->node);
      }
      co_await Seconds(5);
    }
  }
  Routine Chatter() {
    for (auto& key : myContent) {
      if (auto events = LocalEventManager::Instance(); events && !myList.empty() && myList[0])
        events->OnSpeek(myList[0]->node, LanguageManager::GetText(key), /*seconds=*/2);
      co_await Seconds(2.5);  // The next line comes half a second after this one has gone.
    }
  }
  void BreakOffLine(CharacterEntity& monster, int32_t change) {
    if (change >= 0) return;  // It wasn't hurt.
    monster.OnHpUpdated.RemoveAll(this);
    if (auto* object = dynamic_cast<MyCharacter*>(monster.GameObject.get()))
      BubbleDialogManager::Instance()->RemoveBubble(*object->node);
  }
  int32_t myMonsterClassId = 0;
  List<Text> myContent;
  Weak<Node> myAttackTriggerPrefab;
  List<Weak<MyCharacter>> myList;
};
REGISTER_COMPONENT(MonsterBubbleBehaviour)

// ---- pauses and poses

class PauseBehaviour : public GuideBehaviourBase {
 public:
  void Destroyed() override {
    if (myHasPaused) FrameTime::scale = 1;  // the match may be left at any moment
  }
  COMPONENT(PauseBehaviour, GuideBehaviourBase, myPause)

 private:
  void DoBehaviourImpl() override {
    FrameTime::scale = myPause ? 0 : 1;
    myHasPaused = myPause;
  }
  bool myPause = false, myHasPaused = false;
};
REGISTER_COMPONENT(PauseBehaviour)

// Slows an object down, and holds it in a pose that a parameter of its animator marks.
class PauseAnimatorBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(PauseAnimatorBehaviour, GuideBehaviourBase, mySourcePath, myAnimSpeed, myAnim, myAnimParam)

 private:
  void DoBehaviourImpl() override {
    Node& object = *ObjectAt(mySourcePath);
    if (auto character = object.Get<MyCharacter>())
      myAnimator = character->myAnimationController->myAnimator;
    else if (auto animated = object.Get<IAnimatorObject>())
      myAnimator = animated->GetAnimator();
    else
      myAnimator = object.Get<Animator>();
    if (!myAnimator) return;
    myAnimator->speed = myAnimSpeed;
    // The parameter is 1 while the object is held in the pose `myAnim`. As soon as it isn't, Hold brings it there.
    if (myAnimSpeed < 1 && !myAnimParam.empty()) Run(Hold());
  }
  Routine Hold() {
    constexpr float kFadeShare = 0.15f;      // of the present state's length
    constexpr float kSecondsToHold = 0.15f;  // from the fade's beginning
    while (myAnimator && myAnimator->GetParameter(myAnimParam) != 0) co_await NextFrame();
    if (!myAnimator) co_return;
    myAnimator->CrossFadeNormalized(myAnim, kFadeShare);
    myAnimator->SetParameter(myAnimParam, 1);
    co_await Seconds(kSecondsToHold);
    if (myAnimator) myAnimator->speed = myAnimSpeed;  // An effect may have changed it meanwhile.
  }
  Text mySourcePath, myAnim, myAnimParam;
  float myAnimSpeed = 0;
  Weak<Animator> myAnimator;
};
REGISTER_COMPONENT(PauseAnimatorBehaviour)

// Sets the chance, as a share, that the character's death looks like an explosion though nothing has exploded.
class ChangeAnimationControllerBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(ChangeAnimationControllerBehaviour, GuideBehaviourBase, mySourcePath, myExplosiveDiePercent)

 private:
  void DoBehaviourImpl() override {
    if (auto character = ObjectAt(mySourcePath)->Get<MyCharacter>())
      character->myAnimationController->myExplosiveDieLocalPercent = myExplosiveDiePercent;
  }
  Text mySourcePath;
  float myExplosiveDiePercent = 0.2f;
};
REGISTER_COMPONENT(ChangeAnimationControllerBehaviour)
