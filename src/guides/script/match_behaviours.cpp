// Steps of the training match that act on its characters: on this client alone, or by asking the game server.

#include "battle/control/my_control_manager.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/my_character.h"
#include "battle/objects/stores.h"
#include "battle/objects/weapon.h"
#include "battle/skills/indicate_manager.h"
#include "battle_ui/hud/skill_panel.h"
#include "guides/guide_requests.h"
#include "guides/script/guide_script.h"
#include "model/game.h"
#include "model/records.h"

// ---- on this client

// Gives a character other properties, such as his speed, as long as the script lasts. `Cookie` is the name of this
// layer of properties, by which it is taken off again.
class CharacterPropBehaviour : public GuideBehaviourBase {
 public:
  void Destroyed() override {
    if (myCharacter && myCharacter->myCharacterEntity()) myCharacter->myCharacterEntity()->RemoveActionProp(Cookie);
  }
  COMPONENT(CharacterPropBehaviour, GuideBehaviourBase, myPath, Cookie, PropTypes, PropValues)

 private:
  void DoBehaviourImpl() override {
    auto& character = CharacterAt(myPath);
    PropMap props;
    for (int i = 0; i < PropTypes.Count(); ++i) props.Add(PropTypes[i], PropValues[i]);
    character.myCharacterEntity()->AddActionProp(Cookie, props);
    myCharacter = &character;
  }
  Text myPath;
  int32_t Cookie = 0;
  List<PropType> PropTypes;
  List<int32_t> PropValues;
  Weak<MyCharacter> myCharacter;
};
REGISTER_COMPONENT(CharacterPropBehaviour)

// Slides the character straight ahead from the start, as far as the square of the way to the target.
class CharacterMoveBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(CharacterMoveBehaviour, GuideBehaviourBase, myPath, myStart, myTarget)

 private:
  void DoBehaviourImpl() override {
    auto& character = CharacterAt(myPath);
    float distance = Vector3::Distance(myStart->Position(), myTarget->Position());
    if (distance < 0.00001f) return character.SetPosition(myStart->Position());  // Both lie in the same place.
    // That he slides to where he faces, and as far as the square of the way, may look like mistakes. But the scripts
    // were made for both. The character turns at its own speed.
    character.myMoveAgent->Move(myStart->Position(), character.node->Forward(), distance * distance,
                                TimeManager::GetTime(), /*turnSpeed=*/-1);
  }
  Text myPath;
  Weak<Node> myStart, myTarget;
};
REGISTER_COMPONENT(CharacterMoveBehaviour)

// Turns the player's character to where the target faces. Without a target it ends such a turn.
class MeTurnBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(MeTurnBehaviour, GuideBehaviourBase, Optional, myTarget)

 private:
  void DoBehaviourImpl() override {
    if (myTarget)
      MeManager::Instance()->TryTurn(myTarget->Forward());
    else
      MeManager::Instance()->StopTurn();
  }
  Weak<Node> myTarget;
};
REGISTER_COMPONENT(MeTurnBehaviour)

// Button A turns the player to the nearest character.
class AutoTurnBehaviour : public GuideBehaviourBase {
 public:
  void Disable() { MyControlManager::Instance()->OnBtnADown.RemoveAll(this); }
  COMPONENT(AutoTurnBehaviour, GuideBehaviourBase)

 private:
  void DoBehaviourImpl() override { MyControlManager::Instance()->OnBtnADown.Add(this, &AutoTurnBehaviour::Turn); }
  void Turn(const PointerEvent*) {
    auto other = NearestOtherCharacter(/*onlyLiving=*/false);
    if (!other) return;
    Vector3 dir = other->node->Position() - MeManager::MainCharacter()->node->Position();
    LogUtils::Debug("turn:({}, {}, {})", dir.x, dir.y, dir.z);
    MeManager::Instance()->TryTurn(dir);
    MeManager::Instance()->StopTurn();  // as if the stick had been pushed there and let go
  }
};
REGISTER_COMPONENT(AutoTurnBehaviour)

class DisableAutoTurnBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(DisableAutoTurnBehaviour, GuideBehaviourBase, myBehaviour)

 private:
  void DoBehaviourImpl() override {
    if (myBehaviour) myBehaviour->Disable();
  }
  Weak<AutoTurnBehaviour> myBehaviour;
};
REGISTER_COMPONENT(DisableAutoTurnBehaviour)

// Until its end event, a press on button B shows how a skill aims. Button B only brings up the marks: the player then
// moves them by dragging button A.
// `mySourcePath` and `myTargetPath` can stand in scenes, but have no effect.
class LongAttackBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(LongAttackBehaviour, GuideBehaviourBase, mySourcePath, myTargetPath, mySkillId, myEndEvent)

 private:
  void DoBehaviourImpl() override {
    SkillPanel::Instance()->OnBtnBDown.Add(this, [this](PointerEvent&) {
      auto panel = SkillPanel::Instance();
      // Without `force` there would be no marks for a skill that is cast by the press itself.
      IndicateManager::Instance()->ShowIndicate(mySkillId, panel->myBtnA, panel->myCancelRegion, /*force=*/true);
    });
    myEndEvent->OnFire.Add(this, [this] { SkillPanel::Instance()->OnBtnBDown.RemoveAll(this); });
  }
  Text mySourcePath, myTargetPath;
  int32_t mySkillId = 0;
  Weak<GuideEventBase> myEndEvent;
};
REGISTER_COMPONENT(LongAttackBehaviour)

// Names the characters of a class by the weapons that they hold.
class RenameEnemyBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(RenameEnemyBehaviour, GuideBehaviourBase, myClassId, myWeaponClassId, myNames)

 private:
  void DoBehaviourImpl() override {
    for (auto& enemy : CharactersOf(myClassId)) {
      // The script knows each enemy by a name that goes with his weapon. It must list the weapons of all of them.
      int index = myWeaponClassId.IndexOf(enemy->myEquipAgent->myWeapon->myClassId());
      GuideManager::Instance()->AddObject(myNames[index], *enemy->node);
    }
  }
  int32_t myClassId = 0;
  List<int32_t> myWeaponClassId;
  List<Text> myNames;
};
REGISTER_COMPONENT(RenameEnemyBehaviour)

class ClearRobotBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(ClearRobotBehaviour, GuideBehaviourBase)

 private:
  void DoBehaviourImpl() override {
    for (auto& [id, entity] : MeManager::MainGame()->EntityDict()) {
      if (auto other = entity.As<CharacterEntity>(); other && id != MeManager::MainCharacterEntity()->Id)
        other->IsRobot = false;  // Members of the staff would else see "robot" before their names.
    }
  }
};
REGISTER_COMPONENT(ClearRobotBehaviour)

// ---- by the game server

// -1 for a node that isn't there, or is no entity.
static int32_t EntityIdOf(const Weak<Node>& node) {
  auto object = node ? node->Get<MyGameObject>() : nullptr;
  return object && object->myEntity ? object->myEntity->Id : -1;
}
static Vector3 PositionOf(const Weak<Node>& place) { return place ? place->Position() : Vector3{}; }
static Quaternion RotationOf(const Weak<Node>& place) { return place ? place->Rotation() : Quaternion::Identity(); }

// Gives an order to a character whom the server plays. By `myType` he follows somebody, walks to a place, turns, throws
// or strikes.
class DriveAiBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(DriveAiBehaviour, GuideBehaviourBase, mySourcePath, myFollowPath, myLookFollower, myType, myOffset,
            myShouldRotate, myFixedRot, mySpeedScale, myFreedom, Optional, myTarget)

 private:
  void DoBehaviourImpl() override {
    auto order = New<DriveAiRequest>();
    order->Type = myType;
    order->CharacterId = EntityIdOf(ObjectAt(mySourcePath));
    order->FollowEntityId = EntityIdOf(ObjectAt(myFollowPath));
    order->LookFollower = myLookFollower;
    order->Offset = myOffset;
    order->TargetPos = PositionOf(myTarget);
    order->TargetRot = RotationOf(myTarget);
    order->ShouldRotate = myShouldRotate;
    order->FixedRot = myFixedRot;
    order->SpeedScale = mySpeedScale;
    order->Freedom = myFreedom;
    OperGuideDriveAi::DoOperation(order);
  }
  Text mySourcePath, myFollowPath;
  AiStrategyType myType{};
  Vector3 myOffset;             // his place beside the one whom he follows
  Weak<Node> myTarget;          // where he walks, looks or throws; null when he follows somebody
  bool myLookFollower = false;  // He looks at the one whom he follows.
  bool myShouldRotate = true;   // After the walk he turns to where the target faces.
  bool myFixedRot = false;      // He turns or throws to where the target faces, and not towards the target.
  bool myFreedom = false;       // only for the real servers
  float mySpeedScale = 1;       // times his usual speed
};
REGISTER_COMPONENT(DriveAiBehaviour)

// Walks the character away from the target, or with `myNear` up to it, to the distance `myMaxDist`, and at least
// `myMoveMinDist` far.
class CharacterMoveAroundBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(CharacterMoveAroundBehaviour, GuideBehaviourBase, mySourcePath, myTargetPath, mySpeedScale, myMaxDist,
            myMoveMinDist, myNear)

 private:
  void DoBehaviourImpl() override {
    auto source = ObjectAt(mySourcePath);
    // The way to walk: up to the target with `myNear`, otherwise away from it.
    Vector3 offset = (source->Position() - ObjectAt(myTargetPath)->Position()) * (myNear ? -1.f : 1.f);
    offset.y = 0;
    float missing = myNear ? offset.Length() - myMaxDist : myMaxDist - offset.Length();
    auto order = New<DriveAiRequest>();
    order->Type = AiStrategyType::GuideMove;
    order->CharacterId = EntityIdOf(source);
    order->FollowEntityId = -1;  // nobody
    order->TargetPos = source->Position() + offset.Normalized() * std::max(myMoveMinDist, missing);
    order->TargetRot = Quaternion::LookRotation(offset);
    order->ShouldRotate = true;
    order->SpeedScale = mySpeedScale;
    OperGuideDriveAi::DoOperation(order);
  }
  Text mySourcePath, myTargetPath;
  float mySpeedScale = 1, myMaxDist = 0, myMoveMinDist = 0;
  bool myNear = false;
};
REGISTER_COMPONENT(CharacterMoveAroundBehaviour)

// Brings a thing into the match: to a place, or with `myArm` into the hands of the character at `mySourcePath`.
class SpawnEntityBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(SpawnEntityBehaviour, GuideBehaviourBase, mySourcePath, myEntityClassId, myTransfrom, myDrop, myArm)

 private:
  void DoBehaviourImpl() override {
    OperGuideSpawnEntity::DoOperation(EntityIdOf(ObjectAt(mySourcePath)), myEntityClassId, PositionOf(myTransfrom),
                                      RotationOf(myTransfrom), myDrop, myArm);
  }
  Text mySourcePath;
  int32_t myEntityClassId = 0;
  Weak<Node> myTransfrom;
  bool myDrop = false, myArm = false;
};
REGISTER_COMPONENT(SpawnEntityBehaviour)

// The place where the weapon appears stands in the step's template, or comes with the match and is named by its path.
class SpawnWeaponBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(SpawnWeaponBehaviour, GuideBehaviourBase, myWeapon, mySpawnPath, Optional, mySpawnObj)

 private:
  void DoBehaviourImpl() override {
    Weak<WeaponSpawnObject> spawnPoint = mySpawnObj;
    if (!spawnPoint) spawnPoint = ObjectAt(mySpawnPath)->Get<WeaponSpawnObject>();
    OperForceSpawnWeapon::DoOperation(myWeapon, spawnPoint->myEntity->Id);
  }
  int32_t myWeapon = 0;
  Text mySpawnPath;
  Weak<WeaponSpawnObject> mySpawnObj;
};
REGISTER_COMPONENT(SpawnWeaponBehaviour)

class DestroyEntityBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(DestroyEntityBehaviour, GuideBehaviourBase, mySourcePath, Immediate)

 private:
  void DoBehaviourImpl() override {
    OperGuideDestroyEntity::DoOperation(EntityIdOf(ObjectAt(mySourcePath)), Immediate);
  }
  Text mySourcePath;
  bool Immediate = false;
};
REGISTER_COMPONENT(DestroyEntityBehaviour)

class AppearEnemyBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(AppearEnemyBehaviour, GuideBehaviourBase)

 private:
  void DoBehaviourImpl() override { OperGuideAppearEnemy::DoOperation(); }
};
REGISTER_COMPONENT(AppearEnemyBehaviour)

class RecordProgressBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(RecordProgressBehaviour, GuideBehaviourBase, myProgress)

 private:
  void DoBehaviourImpl() override { OperGuideRecordProgress::DoOperation(myProgress); }
  GuideGameProgressType myProgress{};
};
REGISTER_COMPONENT(RecordProgressBehaviour)

class EndGameBehaviour : public GuideBehaviourBase {
 public:
  COMPONENT(EndGameBehaviour, GuideBehaviourBase)

 private:
  void DoBehaviourImpl() override {
    MyControlManager::Instance()->ClearInterruptKey();  // frees the keys that the script has locked
    OperGuideEndGame::DoOperation();
  }
};
REGISTER_COMPONENT(EndGameBehaviour)
