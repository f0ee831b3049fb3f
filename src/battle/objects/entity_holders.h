/*
 * Gives each kind of entity and shape a component that stores its configuration record under its
 * exact class, while callers that know only the root class read it through GetInfo. GetInfo calls
 * the virtual GetRecord, which RecordHolder answers from its typed field, and SetRecord fills the
 * same field. GameObjectManager::GetRawObject calls UseClassInfo on a template before it stores
 * it, so the copies made later come from a holder that knows its class. Entity holders also tell
 * which shapes belong to them, by name or as a list, and the macro lists group the kinds that
 * answer alike.
 */
#pragma once
// Components that only hold a record: those of entities, on the root of an object's template, and their shapes.
//
//   "MyFixtureInfo": {}                       // takes the configuration of the class that the template is loaded for
//   "MyFixtureInfo": {"myClassId": 700}       // the same for an object that is placed in a scene
//   "MyFixtureInfo": {"myInfo": {"ClassId": 700, "Price": 3}}   // a record of its own

#include "battle/objects/weapon_skin.h"
#include "model/character_info.h"
#include "model/item_info.h"
#include "model/scenery_info.h"
#include "model/skill_info.h"
#include "model/store_info.h"
#include "model/weapon_info.h"

class MyAIInfo;
class MySkillTriggerInfo;

// A base of holders names the root of their records as Record, and hands out what Held gives.
template <class Base, class Kind>
class RecordHolder : public Base {
 public:
  // RecordHolder has no COMPONENT of its own, so each class that derives directly from it must
  // list myInfo in its own.
  Ref<Kind> myInfo;

 protected:
  // The conversion to the root's Ref needs Kind to be a complete class derived from Base::Record,
  // so the model headers must be included above.
  Ref<typename Base::Record> GetRecord() const override { return myInfo; }
  // The word "template" is required because the type of record depends on Base; without it "<"
  // would be parsed as less-than.
  void SetRecord(const Ref<typename Base::Record>& record) override { myInfo = record.template As<Kind>(); }
};
#define RECORD_HOLDER(Name, Base, Kind)          \
  class Name : public RecordHolder<Base, Kind> { \
   public:                                       \
    COMPONENT(Name, Base, myInfo)                \
  };

// Record lets RecordHolder write its overrides without knowing the root: PhyInfo for shapes,
// EntityInfo for entities.
template <class Root>
class HolderOf : public Component {
 public:
  using Record = Root;
  Ref<Root> GetInfo() const { return GetRecord(); }  // null for a holder of the base class alone

 protected:
  virtual Ref<Root> GetRecord() const { return nullptr; }
  // A holder that does not override this ignores the record it is given, and its GetInfo stays
  // null.
  virtual void SetRecord(const Ref<Root>&) {}
};

// ---- shapes

class MyPhyInfo : public HolderOf<PhyInfo> {
 public:
  bool myDrawGizmos = true;
  COMPONENT(MyPhyInfo, Component, myDrawGizmos)
};
RECORD_HOLDER(MyPhyCircleInfo, MyPhyInfo, PhyCircleInfo)
RECORD_HOLDER(MyPhyPolygonInfo, MyPhyInfo, PhyPolygonInfo)
RECORD_HOLDER(MyPhyRectInfo, MyPhyInfo, PhyRectInfo)

// ---- entities

class MyEntityInfo : public HolderOf<EntityInfo> {
 public:
  using Shapes = Map<Text, Weak<MyPhyInfo>>;
  Text myEditorMemo;
  Weak<MyPhyInfo> myPhyInfo;
  int32_t myClassId = 0;
  void UseClassInfo(int32_t classId);  // takes the configuration of that class if the template has no record

  virtual Shapes GetPhyInfoDict() const;
  // Absent is distinct from Empty, with which a list starts that is there but has no elements yet.
  virtual List<Weak<MyPhyInfo>> GetPhyInfoList() const { return Absent; }
  // Lets a caller that has only a MyEntityInfo ask for the AI; of the holders here only
  // MyMonsterSpawnInfo answers with one.
  virtual Weak<MyAIInfo> GetAiInfo() const { return {}; }
  COMPONENT(MyEntityInfo, Component, myEditorMemo, myClassId, Optional, myPhyInfo)

 protected:
  // For a character with myPickPhyInfo set and myWarningInfo null, "pick_phy" is added and
  // "warning_phy" is left out.
  Shapes ShapesWith(std::initializer_list<std::pair<const char*, Weak<MyPhyInfo>>> more) const;  // those that are set
  Shapes BodyOnly() const;
  List<Weak<MyPhyInfo>> OwnShapes() const;
};

// Each X(Name, Kind) is a component Name that holds a record of the class Kind. The holders of one list tell their
// shapes in the same way.
// clang-format off
#define PLAIN_ENTITY_HOLDERS(X) \
  X(MyWeaponInfo, WeaponInfo) X(MyWeaponAimInfo, WeaponAimInfo) X(MyWeaponBreakableInfo, WeaponBreakableInfo) \
  X(MyWeaponCatchInfo, WeaponCatchInfo) X(MyWeaponChargeInfo, WeaponChargeInfo) \
  X(MyWeaponComboInfo, WeaponComboInfo) X(MyWeaponGunInfo, WeaponGunInfo) X(MyWeaponLinkInfo, WeaponLinkInfo) \
  X(MyWeaponSyringeInfo, WeaponSyringeInfo) X(MyWeaponWithBulletInfo, WeaponWithBulletInfo) \
  X(MyWeaponSpawnInfo, WeaponSpawnInfo) X(MyWeaponSpawnInTypeInfo, WeaponSpawnInTypeInfo) \
  X(MyWeaponSpawnCatalogInfo, WeaponSpawnCatalogInfo) X(MyAccessoryInfo, AccessoryInfo) \
  X(MyAccessoryActionListInfo, AccessoryActionListInfo) X(MyAccessoryBulletInfo, AccessoryBulletInfo) \
  X(MyAccessoryC4ToolInfo, AccessoryC4ToolInfo) X(MyAccessoryMineInfo, AccessoryMineInfo) \
  X(MyItemActionInfo, ItemActionInfo) X(MyItemBagActionInfo, ItemBagActionInfo) X(MyItemBulletInfo, ItemBulletInfo) \
  X(MyItemPassiveBuffInfo, ItemPassiveBuffInfo) X(MyItemSkillInfo, ItemSkillInfo) \
  X(MyItemSourceSkillInfo, ItemSourceSkillInfo) X(MyAutoStoreInfo, AutoStoreInfo) \
  X(MyAutoStoreInTypeInfo, AutoStoreInTypeInfo) X(MyManualStoreInfo, ManualStoreInfo) \
  X(MyFactionRegionInfo, FactionRegionInfo) X(MyReduceRegionInfo, ReduceRegionInfo) \
  X(MyRoofRegionInfo, RoofRegionInfo) X(MySmokeRegionInfo, SmokeRegionInfo) X(MyActionBattleInfo, ActionBattleInfo) \
  X(MySweepRobotInfo, SweepRobotInfo) X(MyArrowInfo, ArrowInfo) X(MyBallInfo, BallInfo) X(MyBubbleInfo, BubbleInfo) \
  X(MyExitInfo, ExitInfo) X(MyHuoqiuInfo, HuoqiuInfo) X(MyOperateInfo, OperateInfo) \
  X(MyOperateSkillInfo, OperateSkillInfo)
// The list a kind stands in decides its overrides: these replace GetPhyInfoDict with BodyOnly, so
// moving a name to another list changes the shapes it tells.
#define FIXTURE_HOLDERS(X) \
  X(MyFixtureInfo, FixtureInfo) X(MyFixtureBlockInfo, FixtureBlockInfo) X(MyFixtureSkillInfo, FixtureSkillInfo)
// These replace GetPhyInfoList with OwnShapes and keep the inherited GetPhyInfoDict.
#define AREA_HOLDERS(X) \
  X(MyC4RegionInfo, C4RegionInfo) X(MyDriftingRegionInfo, DriftingRegionInfo) X(MyFallRegionInfo, FallRegionInfo) \
  X(MyGrassInfo, GrassInfo)
// clang-format on

#define X(Name, Kind) RECORD_HOLDER(Name, MyEntityInfo, Kind)
// X(MyWeaponInfo, WeaponInfo) becomes RECORD_HOLDER(MyWeaponInfo, MyEntityInfo, WeaponInfo). This
// must stay above MyWeaponBallInfo, which derives from the class made here. X is undefined
// afterwards because the next lists give it another body.
PLAIN_ENTITY_HOLDERS(X)
#undef X

#define X(Name, Kind)                                             \
  class Name : public RecordHolder<MyEntityInfo, Kind> {          \
   public:                                                        \
    Shapes GetPhyInfoDict() const override { return BodyOnly(); } \
    COMPONENT(Name, MyEntityInfo, myInfo)                         \
  };
FIXTURE_HOLDERS(X)
#undef X

#define X(Name, Kind)                                                             \
  class Name : public RecordHolder<MyEntityInfo, Kind> {                          \
   public:                                                                        \
    List<Weak<MyPhyInfo>> GetPhyInfoList() const override { return OwnShapes(); } \
    COMPONENT(Name, MyEntityInfo, myInfo)                                         \
  };
AREA_HOLDERS(X)
#undef X

class MyCharacterInfo : public RecordHolder<MyEntityInfo, CharacterInfo> {
 public:
  Weak<MyPhyInfo> myPickPhyInfo, myWarningInfo;
  Shapes GetPhyInfoDict() const override {
    // The keys are written by hand and need not match the fields: myWarningInfo goes out as
    // "warning_phy".
    return ShapesWith({{"pick_phy", myPickPhyInfo}, {"warning_phy", myWarningInfo}});
  }
  COMPONENT(MyCharacterInfo, MyEntityInfo, myInfo, Optional, myPickPhyInfo, myWarningInfo)
};

// Neither shape method is overridden, so the shapes in myAiPhyInfoList are reached through that
// field alone.
class MySkillInfo : public RecordHolder<MyEntityInfo, SkillInfo> {
 public:
  // Entries are Weak and own nothing, so one can be null once its target is destroyed.
  List<Weak<MySkillTriggerInfo>> myTriggerList;
  List<Weak<MyPhyInfo>> myAiPhyInfoList;
  COMPONENT(MySkillInfo, MyEntityInfo, myInfo, Optional, myTriggerList, myAiPhyInfoList)
};

class MyAccessoryC4Info : public RecordHolder<MyEntityInfo, AccessoryC4Info> {
 public:
  Weak<MyPhyInfo> myDisposeArea;
  Shapes GetPhyInfoDict() const override { return ShapesWith({{"dispose_phy", myDisposeArea}}); }
  COMPONENT(MyAccessoryC4Info, MyEntityInfo, myInfo, Optional, myDisposeArea)
};

class MyWeaponCoverInfo : public RecordHolder<MyEntityInfo, WeaponCoverInfo> {
 public:
  Weak<MyPhyInfo> myRtBodyPhyInfo;
  Shapes GetPhyInfoDict() const override { return ShapesWith({{"rtbody_phy", myRtBodyPhyInfo}}); }
  COMPONENT(MyWeaponCoverInfo, MyEntityInfo, myInfo, Optional, myRtBodyPhyInfo)
};

// Uses the same "rtbody_phy" key as MyWeaponCoverInfo, but the two share no field or override; a
// change meant for both must be made twice.
class MyWeaponShieldInfo : public RecordHolder<MyEntityInfo, WeaponShieldInfo> {
 public:
  Weak<MyPhyInfo> myRtBodyPhyInfo;
  Shapes GetPhyInfoDict() const override { return ShapesWith({{"rtbody_phy", myRtBodyPhyInfo}}); }
  COMPONENT(MyWeaponShieldInfo, MyEntityInfo, myInfo, Optional, myRtBodyPhyInfo)
};

// Inherits myInfo and both record overrides from MyWeaponInfo, so its record is held as a
// WeaponInfo and its COMPONENT adds just the new field.
class MyWeaponBallInfo : public MyWeaponInfo {
 public:
  Weak<MyPhyInfo> myPickPhyInfo;
  COMPONENT(MyWeaponBallInfo, MyWeaponInfo, Optional, myPickPhyInfo)
};

class MyWeaponSkinInfo : public RecordHolder<MyEntityInfo, WeaponSkinInfo> {
 public:
  // Held by value, which needs the full definition from weapon_skin.h.
  WeaponSkin myWeaponSkin;
  COMPONENT(MyWeaponSkinInfo, MyEntityInfo, myInfo, Optional, myWeaponSkin)
};

class MyPatrolSkillInfo : public RecordHolder<MyEntityInfo, PatrolSkillInfo> {
 public:
  Weak<MyPhyInfo> myRushPhyInfo, myRtBodyPhyInfo;
  Shapes GetPhyInfoDict() const override;
  COMPONENT(MyPatrolSkillInfo, MyEntityInfo, myInfo, Optional, myRushPhyInfo, myRtBodyPhyInfo)
};

class MyGameToyInfo : public RecordHolder<MyEntityInfo, GameToyInfo> {
 public:
  // Reuses the inherited myPhyInfo under the "rtbody_phy" key instead of adding a field. This is
  // the one holder here that overrides both shape methods.
  Shapes GetPhyInfoDict() const override { return ShapesWith({{"rtbody_phy", myPhyInfo}}); }
  List<Weak<MyPhyInfo>> GetPhyInfoList() const override { return OwnShapes(); }
  COMPONENT(MyGameToyInfo, MyEntityInfo, myInfo)
};

class MyPlaneInfo : public RecordHolder<MyEntityInfo, PlaneInfo> {
 public:
  // Holds even when myPhyInfo is set: a plane gives no named shapes.
  Shapes GetPhyInfoDict() const override { return Absent; }
  COMPONENT(MyPlaneInfo, MyEntityInfo, myInfo)
};

class MyMonsterSpawnInfo : public RecordHolder<MyEntityInfo, MonsterSpawnInfo> {
 public:
  Weak<MyAIInfo> myAIInfo;
  Weak<MyAIInfo> GetAiInfo() const override { return myAIInfo; }
  COMPONENT(MyMonsterSpawnInfo, MyEntityInfo, myInfo, Optional, myAIInfo)
};

class MyGarbageInfo : public MyEntityInfo {
 public:
  // RecordHolder would name this field myInfo, so this class derives from MyEntityInfo directly
  // and writes both record overrides itself. Templates address fields by name, so renaming it
  // would change what they must contain.
  Ref<GarbageInfo> Info;
  COMPONENT(MyGarbageInfo, MyEntityInfo, Info)

 private:
  // Being private does not hide it from GetInfo, which calls it through the base class, where it
  // is accessible.
  Ref<EntityInfo> GetRecord() const override { return Info; }
  void SetRecord(const Ref<EntityInfo>& record) override { Info = record.As<GarbageInfo>(); }
};

class MyPortalInfo : public MyEntityInfo {
 public:
  // Named Info as in MyGarbageInfo, with the same pair of overrides by hand.
  Ref<PortalInfo> Info;
  // Refers to a node without owning it, so it may be null.
  Weak<Node> myTarget;
  COMPONENT(MyPortalInfo, MyEntityInfo, Info, Optional, myTarget)

 private:
  Ref<EntityInfo> GetRecord() const override { return Info; }
  void SetRecord(const Ref<EntityInfo>& record) override { Info = record.As<PortalInfo>(); }
};

// Derives from Component, not MyEntityInfo, so it has no record and a search for an object's
// MyEntityInfo does not find it.
class MyEntityTag : public Component {
 public:
  Text myTag;
  COMPONENT(MyEntityTag, Component, myTag)
};
