/*
 * Declares the scene objects at which characters get things: automatic and walk-in stores, and the
 * stands where weapons appear. A shared base gives each family its common calls, and subclasses
 * override just the steps in which they differ. The concrete classes read their match record
 * through typed views of the inherited myEntity, and keep weak pointers to their settings beside
 * it.
 */
#pragma once
// Stands that offer something: stores, and the points where weapons appear.

#include "battle/objects/my_game_object.h"
#include "model/spawn_entities.h"

class Material;
class MeshRenderer;
class MyAutoStoreInTypeInfo;
class MyAutoStoreInfo;
class MyManualStoreInfo;
class MyWeaponSpawnCatalogInfo;
class MyWeaponSpawnInTypeInfo;
class MyWeaponSpawnInfo;
class StringSetter;
class UVAnimation;

class Store : public MyGameObject {
 public:
  // Does nothing here, so a ManualStore, which has no override, ignores the call.
  virtual void Buy(MyCharacter* /*character*/, int32_t /*goodsId*/) {}  // called when somebody has bought something
  COMPONENT(Store, MyGameObject)
};

// Shows one thing at a time, with its price.
class AutoStore : public Store {
 public:
  Weak<MyAutoStoreInfo> myStoreInfo;
  Ref<AutoStoreEntity> myStoreEntity() const { return myEntity.As<AutoStoreEntity>(); }
  virtual int32_t Faction() const;  // side that may buy; -1: all
  bool CanBuy() const;              // whether the player's character can pay for what is shown
  void ShowGoods() override;
  void Buy(MyCharacter* character, int32_t goodsId) override;
  virtual void HandleOnCharacterUpdated(const Weak<MyCharacter>& preChar, const Weak<MyCharacter>& postChar);
  void Created() override;
  void Started() override;
  void Destroyed() override;
  COMPONENT(AutoStore, Store, myStorePrefab, myEnableColor, myDisableColor, Optional, myStoreInfo, myStoreObj,
            myRenderer, myUVAnimation)

 protected:
  void PutGoods(int32_t classId);
  void RemoveGoods();
  void StartProgress(float seconds);

 private:
  // Empty means that there is no price, which is not the same as 0. Test for a value before
  // comparing: an empty optional counts as less than any number, so Price() <= 0 would hold
  // without a price.
  std::optional<int32_t> Price() const;
  void UpdateCanBuy();
  void HandleOnMoneyUpdated(CharacterEntity& entity);
  // Weak pointers don't keep these nodes alive, so each has to be tested before use.
  Weak<Node> myStorePrefab, myStoreObj, myGo;
  Color myEnableColor, myDisableColor;
  List<Weak<MeshRenderer>> myRenderer;
  Weak<StringSetter> myText;
  Weak<UVAnimation> myUVAnimation;
  EffectHandle myTrigger;
};

// Only the faction and the showing of goods differ; Buy and CanBuy remain those of AutoStore.
class AutoStoreInType : public AutoStore {
 public:
  Weak<MyAutoStoreInTypeInfo> myStoreInTypeInfo;
  Ref<AutoStoreInTypeEntity> myStoreInTypeEntity() const { return myEntity.As<AutoStoreInTypeEntity>(); }
  int32_t Faction() const override;
  void ShowGoods() override;
  COMPONENT(AutoStoreInType, AutoStore, Optional, myStoreInTypeInfo)
};

// A shop that a character walks into.
class ManualStore : public Store {
 public:
  Weak<MyManualStoreInfo> myStoreInfo;
  Ref<ManualStoreEntity> myStoreEntity() const { return myEntity.As<ManualStoreEntity>(); }
  void EnterStore();
  void LeaveStore();
  void StartFollow(Weak<Node> target);  // keeps the store turned to the target until StopFollow
  void StopFollow();
  void DoStart() override;
  COMPONENT(ManualStore, Store, myFollowRot, mySpeek, myRobotSpeekPrefix, myRobotSpeekStartIndex, myRobotSpeekMaxIndex,
            myRobotSpeekPercent, myEnterTrigger, myRenderer, myFriendMats, myEnermyMats, Optional, myStoreInfo)

 private:
  // The target is passed by value because a coroutine outlives the call that starts it, and a
  // reference could dangle after the first wait. Being weak, it may also become null between two
  // frames.
  Routine Follow(Weak<Node> target);
  bool myFollowRot = false, mySpeek = false;
  Text myRobotSpeekPrefix = "weapon_robot_";
  int32_t myRobotSpeekStartIndex = 2, myRobotSpeekMaxIndex = 21;
  float myRobotSpeekPercent = 0.4f;
  Weak<Node> myEnterTrigger;
  Weak<Renderer> myRenderer;
  List<Ref<Material>> myFriendMats, myEnermyMats;
  RoutineSlot myFollow;
};

// ---- weapon spawns: a progress fills until the weapon comes, then an effect shows that it is there

class SpawnStand : public MyGameObject {
 public:
  void StartWait();
  virtual void Spawn();
  // A hook for subclasses, whose records differ in type; a plain SpawnStand sets up nothing here.
  virtual void GameInit() {}
  void DoStart() override;
  COMPONENT(SpawnStand, MyGameObject, myEffectPrefab, Optional, myEffect, myUVAnimation)

 protected:
  // Swapped arguments would still compile, as both types convert silently. Subtract times as
  // integers before turning them into float, which can't hold every whole number above 16777216:
  // 16777217 becomes 16777216.
  void InitProgress(float interval, int64_t spawnTime);
  Weak<Node> myEffectPrefab, myEffect;
  Weak<UVAnimation> myUVAnimation;
  float mySpeed = 0;
};

class WeaponSpawnObject : public SpawnStand {
 public:
  Weak<MyWeaponSpawnInfo> myWeaponSpawnInfo;
  Ref<WeaponSpawnEntity> myWeaponSpawnEntity() const { return myEntity.As<WeaponSpawnEntity>(); }
  void GameInit() override;
  COMPONENT(WeaponSpawnObject, SpawnStand, Optional, myWeaponSpawnInfo)
};

// Overrides nothing, so changes to WeaponSpawnObject::GameInit or SpawnStand::Spawn take effect
// here too.
class WeaponSpawnInTypeObject : public WeaponSpawnObject {
 public:
  Weak<MyWeaponSpawnInTypeInfo> myWeaponSpawnInTypeInfo;
  Ref<WeaponSpawnInTypeEntity> myWeaponSpawnInTypeEntity() const { return myEntity.As<WeaponSpawnInTypeEntity>(); }
  COMPONENT(WeaponSpawnInTypeObject, WeaponSpawnObject, Optional, myWeaponSpawnInTypeInfo)
};

// May belong to a faction.
class WeaponSpawnCatalogObject : public SpawnStand {
 public:
  // Same name as in WeaponSpawnObject but another type. The two classes are siblings, so code
  // written for one can't take the other.
  Weak<MyWeaponSpawnCatalogInfo> myWeaponSpawnInfo;
  Ref<WeaponSpawnCatalogEntity> myWeaponSpawnEntity() const { return myEntity.As<WeaponSpawnCatalogEntity>(); }
  void Spawn() override;
  void GameInit() override;
  virtual void HandleOnCharacterUpdated(const Weak<MyCharacter>& preChar, const Weak<MyCharacter>& postChar);
  void Destroyed() override;
  COMPONENT(WeaponSpawnCatalogObject, SpawnStand, myEnemyColor, myRenderer, myFactionObj, Optional, myWeaponSpawnInfo)

 private:
  List<Color> myEnemyColor;
  List<Weak<MeshRenderer>> myRenderer;
  Weak<Node> myFactionObj;
};
