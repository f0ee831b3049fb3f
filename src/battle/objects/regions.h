#pragma once
// Areas of the arena, and places where something happens. The server applies their rules, which are told beside their
// configuration (model/scenery_info.h). Few show more than a mark.

#include "battle/objects/my_game_object.h"
#include "model/scene_entities.h"

class MyC4RegionInfo;
class MyDriftingRegionInfo;
class MyExitInfo;
class MyFactionRegionInfo;
class MyFallRegionInfo;
class MyGarbageInfo;
class MyGrassInfo;
class MyMonsterSpawnInfo;
class MyOperateSkillInfo;
class MyPortalInfo;
class MyReduceRegionInfo;
class MyRoofRegionInfo;
class MySmokeRegionInfo;
struct CharacterEntity;

class Grass : public MyGameObject {
 public:
  Weak<MyGrassInfo> myGrassInfo;
  Weak<Animator> myAnimator;
  void Enter(const Ref<CharacterEntity>& entity);
  void Leave(const Ref<CharacterEntity>& entity);
  int32_t GetFaction() const;  // side that it hides; -1: everybody
  void DoStart() override;
  COMPONENT(Grass, MyGameObject, Optional, myGrassInfo, myAnimator)

 private:
  int32_t myFaction = -1;  // side of the character who made the grass; -1: it hides everybody
};

// A circle that shrinks. Whoever stands outside of it is hurt.
class ReduceRegionObject : public SceneInstance<ReduceRegionObject, MyGameObject> {
 public:
  Weak<MyReduceRegionInfo> myReduceRegionInfo;
  float Scale = 1;
  float Radius() const;  // what the circle has now, in metres
  void Created() override;
  void DoStart() override;
  COMPONENT(ReduceRegionObject, MyGameObject, Optional, myReduceRegionInfo)

 private:
  Routine Shrink();
};

class SmokeRegionObject : public MyGameObject {
 public:
  Weak<MySmokeRegionInfo> mySmokeRegionInfo;
  Weak<Animator> myAnimator;
  float myPreFadeoutTime = 0;
  void DoStart() override;
  COMPONENT(SmokeRegionObject, MyGameObject, myPreFadeoutTime, Optional, mySmokeRegionInfo, myAnimator)
};

class RoofRegionObject : public MyGameObject {
 public:
  Weak<MyRoofRegionInfo> myRoofRegionInfo;
  Weak<Node> myRoof;
  void Hide();
  void Show();
  COMPONENT(RoofRegionObject, MyGameObject, myRoof, Optional, myRoofRegionInfo)
};

class FallRegionObject : public MyGameObject {
 public:
  Weak<MyFallRegionInfo> myFallRegionInfo;
  COMPONENT(FallRegionObject, MyGameObject, Optional, myFallRegionInfo)
};

class C4RegionObject : public MyGameObject {
 public:
  Weak<MyC4RegionInfo> myC4RegionInfo;
  COMPONENT(C4RegionObject, MyGameObject, Optional, myC4RegionInfo)
};

class DriftingRegionObject : public MyGameObject {
 public:
  Weak<MyDriftingRegionInfo> myDriftingRegionInfo;
  COMPONENT(DriftingRegionObject, MyGameObject, Optional, myDriftingRegionInfo)
};

class FactionRegionObject : public MyGameObject {
 public:
  Weak<MyFactionRegionInfo> myFactionRegionInfo;
  COMPONENT(FactionRegionObject, MyGameObject, Optional, myFactionRegionInfo)
};

// Something that characters of one side can use. Only they see its mark.
class OperateObject : public MyGameObject {
 public:
  bool myHideForFaction = true;
  Weak<Node> myVisibleObj;
  void DoStart() override;
  COMPONENT(OperateObject, MyGameObject, myHideForFaction, myVisibleObj)
};

class OperateSkillObject : public OperateObject {
 public:
  Weak<MyOperateSkillInfo> myOperateSkillInfo;
  COMPONENT(OperateSkillObject, OperateObject, Optional, myOperateSkillInfo)
};

class MonsterSpawnObject : public MyGameObject {
 public:
  Weak<MyMonsterSpawnInfo> myMonsterSpawnInfo;
  Ref<MonsterSpawnEntity> myMonsterSpawnEntity() const { return myEntity.As<MonsterSpawnEntity>(); }
  COMPONENT(MonsterSpawnObject, MyGameObject, Optional, myMonsterSpawnInfo)
};

class GarbageObject : public MyGameObject {
 public:
  Weak<MyGarbageInfo> myGarbageInfo;
  Ref<GarbageEntity> myGarbageEntity() const { return myEntity.As<GarbageEntity>(); }
  COMPONENT(GarbageObject, MyGameObject, Optional, myGarbageInfo)
};

class Exit : public MyGameObject {
 public:
  Weak<MyExitInfo> myGateInfo;
  COMPONENT(Exit, MyGameObject, Optional, myGateInfo)
};

class Portal : public MyGameObject {
 public:
  Weak<MyPortalInfo> myPortalInfo;
  COMPONENT(Portal, MyGameObject, Optional, myPortalInfo)
};
