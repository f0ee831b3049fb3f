// What the script of the training match can wait for.
//
// An event starts anew each time that the event before it fires. It then listens once more, beside its earlier
// listeners (AddWithoutReplacing), and so it fires as often as it was started. Unless a kind says otherwise it goes on
// listening after it has fired; with `myTriggerOnce` only the first time counts.

#include "battle/actions/action_agent.h"
#include "battle/actions/base_action.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/my_game.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle/skills/indicate_manager.h"
#include "battle_ui/hud/skill_panel.h"
#include "guides/script/guide_script.h"
#include "net/local_event_manager.h"

// ---- the start

class StartEvent : public GuideEventBase {
 public:
  COMPONENT(StartEvent, GuideEventBase)

 private:
  void StartImpl() override { Fire(); }
};
REGISTER_COMPONENT(StartEvent)

class GameStartEvent : public GuideEventBase {
 public:
  COMPONENT(GameStartEvent, GuideEventBase)

 private:
  void StartImpl() override {
    auto game = MyGame::Instance();
    if (game->myInited)
      Fire();
    else
      game->OnInit.AddWithoutReplacing(this, &GuideEventBase::Fire);
  }
};
REGISTER_COMPONENT(GameStartEvent)

// ---- characters

class CharacterDieEvent : public GuideEventBase {
 public:
  COMPONENT(CharacterDieEvent, GuideEventBase, mySourcePath)

 private:
  void StartImpl() override {
    CharacterAt(mySourcePath).OnDie.AddWithoutReplacing(this, [this](auto*, auto*) { Fire(); });
  }
  Text mySourcePath;
};
REGISTER_COMPONENT(CharacterDieEvent)

// Any of the monsters that are there when this event starts to listen dies. Later monsters don't count.
class MonsterDieEvent : public GuideEventBase {
 public:
  COMPONENT(MonsterDieEvent, GuideEventBase, myMonsterClassId)

 private:
  void StartImpl() override {
    for (auto& monster : CharactersOf(myMonsterClassId))
      monster->OnDie.AddWithoutReplacing(this, [this](auto*, auto*) { Fire(); });
  }
  int32_t myMonsterClassId = 0;
};
REGISTER_COMPONENT(MonsterDieEvent)

// The character's walk has ended, and the character stands still.
class CharacterMoveEndEvent : public GuideEventBase {
 public:
  COMPONENT(CharacterMoveEndEvent, GuideEventBase, mySourcePath)

 private:
  virtual bool IsAwaitedAction(MyActionType type) const {
    return type == MyActionType::Move || type == MyActionType::NavMove;
  }
  void StartImpl() override {
    myCharacter = &CharacterAt(mySourcePath);
    myCharacter->myActionAgent->OnActionEnd.AddWithoutReplacing(
        this, [this](Node*, BaseAction& action, bool /*isBreak*/) {
          if (IsAwaitedAction(action.myType()) && myCharacter && !myCharacter->myMoveAgent->myMoving) Fire();
        });
  }
  Text mySourcePath;
  Weak<MyCharacter> myCharacter;
};
REGISTER_COMPONENT(CharacterMoveEndEvent)

class CharacterTurnEndEvent : public CharacterMoveEndEvent {
 public:
  COMPONENT(CharacterTurnEndEvent, CharacterMoveEndEvent)

 private:
  bool IsAwaitedAction(MyActionType type) const override { return type == MyActionType::Turn; }
};
REGISTER_COMPONENT(CharacterTurnEndEvent)

// Fires at the first change that leaves the character with `myHp` or more, or with `myLess`, with `myHp` or less.
class CheckCharacterHpEvent : public GuideEventBase {
 public:
  COMPONENT(CheckCharacterHpEvent, GuideEventBase, mySourcePath, myHp, myLess)

 private:
  void StartImpl() override {
    CharacterAt(mySourcePath).myCharacterEntity()->OnHpUpdated.AddWithoutReplacing(this, &CheckCharacterHpEvent::Check);
  }
  void Check(CharacterEntity& entity, int32_t /*change*/) {
    if (myLess ? entity.Hp() > myHp : entity.Hp() < myHp) return;
    entity.OnHpUpdated.Remove(this, &CheckCharacterHpEvent::Check);
    Fire();
  }
  Text mySourcePath;
  int32_t myHp = 0;
  bool myLess = false;
};
REGISTER_COMPONENT(CheckCharacterHpEvent)

// ---- the buttons

// Takes the buttons over from the game until A is released, and then sends the release to the server itself.
class ControlPickEvent : public GuideEventBase {
 public:
  COMPONENT(ControlPickEvent, GuideEventBase)

 private:
  void StartImpl() override {
    MyControlManager::Instance()->RemoveBtnEvent();
    MyControlManager::Instance()->OnBtnAUp.AddWithoutReplacing(this, &ControlPickEvent::OnAReleased);
  }
  void OnAReleased(const PointerEvent*, bool canceled) {
    // The game's own listeners are back, but they hear only the next press. So this release is sent to the server here.
    MyControlManager::Instance()->AddBtnEvent();
    MyControlManager::Instance()->OnBtnAUp.Remove(this, &ControlPickEvent::OnAReleased);
    MeManager::Instance()->DoThrowBtnUp(MeManager::MainCharacter()->node->Rotation(), /*drag=*/false, canceled);
    Fire();
  }
};
REGISTER_COMPONENT(ControlPickEvent)

// A throw that isn't aimed at the target counts as cancelled.
class ControlThrowEvent : public GuideEventBase {
 public:
  COMPONENT(ControlThrowEvent, GuideEventBase, mySourcePath, myTargetPath, myAngleRange)

 private:
  static float Heading(Vector3 dir) { return std::atan2(dir.x, dir.z) * 180 / std::numbers::pi_v<float>; }
  static void SetCanceled(bool canceled) {
    IndicateManager::Instance()->myAlwaysShowCancel = canceled;
    SkillPanel::Instance()->mySkillCanceled = canceled;
  }
  void StartImpl() override {
    float wanted = Heading(ObjectAt(myTargetPath)->Position() - ObjectAt(mySourcePath)->Position());
    auto& panel = *SkillPanel::Instance();
    myListening.Add(panel.OnBtnADown, this, [this] {
      canThrow = false;  // The event may have been started before, and have ended with an aimed throw.
      SetCanceled(true);
    });
    myListening.Add(panel.OnBtnAMove, this, [=, this](Node*, PointerEvent& drag) {
      float aimed = Heading(MyControlManager::Instance()->GetCurRotation(&drag, /*isDrag=*/true) * Vector3{0, 0, 1});
      canThrow = std::abs(std::remainder(aimed - wanted, 360.f)) <= myAngleRange;
      SetCanceled(!canThrow);
    });
    // The panel has read mySkillCanceled before it raises this event. What is set here counts for the next throw only.
    myListening.Add(panel.OnBtnAUp, this, [this] {
      if (!canThrow) return;  // not aimed at the target: the player must try again
      SetCanceled(false);
      myListening.Clear();
      Fire();
    });
    // A throw is shown as cancelled until the player aims at the target. The panel's own flag is set by the press.
    IndicateManager::Instance()->myAlwaysShowCancel = true;
  }
  Text mySourcePath, myTargetPath;
  float myAngleRange = 0;  // degrees to either side
  bool canThrow = false;
  Subscriptions myListening;
};
REGISTER_COMPONENT(ControlThrowEvent)

// Fires when the attack button (B) is pressed. After its first release this event no longer listens.
class LongAttackEvent : public GuideEventBase {
 public:
  COMPONENT(LongAttackEvent, GuideEventBase)

 private:
  void StartImpl() override {
    myListening.Add(SkillPanel::Instance()->OnBtnBDown, this, [this] { Fire(); });
    myListening.Add(SkillPanel::Instance()->OnBtnBUp, this, [this] { myListening.Clear(); });
  }
  Subscriptions myListening;
};
REGISTER_COMPONENT(LongAttackEvent)

// Fires when the attack button (B) has been released ClickCount times, and with each further release. Cancelled presses
// count, too.
class WaitAttackButtonClickEvent : public GuideEventBase {
 public:
  COMPONENT(WaitAttackButtonClickEvent, GuideEventBase, ClickCount)

 private:
  // Fire lets the script go on with what waits for this event. An event that is started again listens once more.
  void StartImpl() override {
    SkillPanel::Instance()->OnBtnBUp.AddWithoutReplacing(this, [this](PointerEvent&, bool /*canceled*/) {
      if (++myClickCount >= ClickCount) Fire();
    });
  }
  int32_t ClickCount = 0, myClickCount = 0;
};
REGISTER_COMPONENT(WaitAttackButtonClickEvent)

// ---- speech

// A character speaks. Fires when the speech bubble has gone.
class SpeekEvent : public GuideEventBase {
 public:
  COMPONENT(SpeekEvent, GuideEventBase, myPath, myEmoji, myMsg, myOffset, mySkipTime, myDisappearTime)

 private:
  void StartImpl() override {
    if (auto events = LocalEventManager::Instance()) {
      events->OnSpeekEmoji({.go = &*ObjectAt(myPath),
                            .emoji = myEmoji,
                            .msg = LanguageManager::TextOrItself(myMsg),
                            .offset = myOffset,
                            .skipTime = mySkipTime,
                            .disappearTime = myDisappearTime,
                            .destroyCallback = {this, [this] { Fire(); }}});
    }
  }
  Text myPath, myMsg;
  Ref<Sprite> myEmoji;
  Vector3 myOffset{0, 1.1f, 0};
  float mySkipTime = 0.5f;    // seconds until the player can close the bubble
  float myDisappearTime = 3;  // seconds until it goes by itself
};
REGISTER_COMPONENT(SpeekEvent)

// ---- what is checked in each frame, the first time at once

class PollingEvent : public GuideEventBase {
 public:
  COMPONENT(PollingEvent, GuideEventBase)

 protected:
  virtual bool CheckAndFire() { return true; }  // True ends the checks.
  void StartImpl() override { Run(Poll()); }

 private:
  Routine Poll() {
    while (!CheckAndFire()) co_await NextFrame();
  }
};

REGISTER_COMPONENT(PollingEvent)

// Fires as soon as the player's hero has a weapon, or a certain one.
class WaitWeaponEvent : public PollingEvent {
 public:
  COMPONENT(WaitWeaponEvent, PollingEvent, mySpareWeapon, myWeaponClassId)

 protected:
  bool CheckAndFire() override {
    auto hero = MeManager::MainCharacter();
    if (!hero) return false;
    auto& hands = *hero->myEquipAgent;
    // With `mySpareWeapon` the hero must have a spare weapon and none in his hands.
    Weak<Weapon> weapon = hands.mySpareWeapon;
    if (!mySpareWeapon)
      weapon = hands.myWeapon;
    else if (hands.myWeapon)
      weapon = nullptr;
    if (!weapon || (myWeaponClassId > 0 && weapon->myClassId() != myWeaponClassId)) return false;
    Fire();
    return true;
  }

 private:
  bool mySpareWeapon = false;   // Only a spare weapon counts, and only while the hero holds nothing.
  int32_t myWeaponClassId = 0;  // 0 is any weapon.
};
REGISTER_COMPONENT(WaitWeaponEvent)

// Checks the hero's weapon only once, when the event starts.
class CheckWeaponEvent : public WaitWeaponEvent {
 public:
  COMPONENT(CheckWeaponEvent, WaitWeaponEvent)

 private:
  void StartImpl() override { CheckAndFire(); }
};
REGISTER_COMPONENT(CheckWeaponEvent)

// Fires as soon as there is something at the path, or with `myDissappear` nothing any more.
class WaitObjEvent : public PollingEvent {
 public:
  COMPONENT(WaitObjEvent, PollingEvent, myPath, myDissappear)

 private:
  bool CheckAndFire() override {
    if (bool(ObjectAt(myPath)) == myDissappear) return false;
    Fire();
    return true;
  }
  Text myPath;
  bool myDissappear = false;
};
REGISTER_COMPONENT(WaitObjEvent)

// Fires each time that another character comes within range of the player's.
class MoveInNearestMonsterEvent : public PollingEvent {
 public:
  COMPONENT(MoveInNearestMonsterEvent, PollingEvent, myTargetRange, myLive)

 private:
  virtual bool FiresOnEntering() const { return true; }
  void StartImpl() override {
    // Begins with the opposite of what the event waits for. If that holds already, the first check finds a change and
    // fires at once.
    myTouchTarget = !FiresOnEntering();
    PollingEvent::StartImpl();
  }
  bool CheckAndFire() override {
    auto other = NearestOtherCharacter(/*onlyLiving=*/myLive);
    bool touch = other && Vector3::Distance(other->node->Position(), MeManager::MainCharacter()->node->Position()) <
                              myTargetRange;
    if (touch == myTouchTarget) return false;
    myTouchTarget = touch;
    if (touch == FiresOnEntering()) Fire();
    return false;  // It goes on watching, and may fire again.
  }
  float myTargetRange = 0;
  bool myLive = true;          // Only living characters count.
  bool myTouchTarget = false;  // whether one was within range at the last check
};
REGISTER_COMPONENT(MoveInNearestMonsterEvent)

class MoveOutNearestMonsterEvent : public MoveInNearestMonsterEvent {
 public:
  COMPONENT(MoveOutNearestMonsterEvent, MoveInNearestMonsterEvent)

 private:
  bool FiresOnEntering() const override { return false; }
};
REGISTER_COMPONENT(MoveOutNearestMonsterEvent)

// The source, or else the player's character, enters the target's range; with `myOut` it has entered and leaves it.
class MoveInOutTargetEvent : public PollingEvent {
 public:
  COMPONENT(MoveInOutTargetEvent, PollingEvent, mySourcePath, myTargetPath, myTargetRange, myOut, Optional, myTarget)

 private:
  void StartImpl() override {
    mySource = ObjectAt(mySourcePath);
    if (!mySource) mySource = MeManager::MainCharacter()->node;
    if (!myTarget) myTarget = ObjectAt(myTargetPath);  // The scene names either the node or its path.
    PollingEvent::StartImpl();
  }
  // When the event is started again, `myTouchTarget` goes on from what the last check has found. A target that is gone
  // is a fault of the scene: this throws then, which ends the checks and is logged.
  bool CheckAndFire() override {
    if (!mySource) return true;  // It is gone, and nothing is left to check.
    Vector3 offset = myTarget->Position() - mySource->Position();
    bool touch = std::hypot(offset.x, offset.z) < myTargetRange;
    if (touch == myTouchTarget) return false;
    myTouchTarget = touch;
    if (touch == myOut) return false;  // `myOut` waits for the leaving, otherwise for the entering.
    Fire();
    return true;
  }
  Text mySourcePath, myTargetPath;
  float myTargetRange = 0;
  Weak<Node> myTarget, mySource;
  bool myOut = false, myTouchTarget = false;
};
REGISTER_COMPONENT(MoveInOutTargetEvent)
