#pragma once
// The bases of the components that hold the records of skills' steps, terrain, AI and matches; their kinds are
// listed in record_holders.cpp. Those of entities and shapes are in entity_holders.h.

#include "battle/objects/entity_holders.h"
#include "model/ai_info.h"
#include "model/game_info.h"
#include "model/grid_terrain_info.h"

class MySkillTriggerInfo : public HolderOf<SkillTriggerInfo> {
 public:
  COMPONENT(MySkillTriggerInfo, Component)
};
class MyHitInfo : public MySkillTriggerInfo {
 public:
  COMPONENT(MyHitInfo, MySkillTriggerInfo)
};

class MyHitInfoPhy : public MyHitInfo {
 public:
  Weak<MyPhyInfo> myPhyInfo;
  COMPONENT(MyHitInfoPhy, MyHitInfo, myPhyInfo)
};

class MyHitInfoMultiPhy : public MyHitInfo {
 public:
  List<Weak<MyPhyInfo>> myPhyInfoList;
  COMPONENT(MyHitInfoMultiPhy, MyHitInfo, myPhyInfoList)
};

class MyGridTerrainInfo : public HolderOf<GridTerrainInfo> {
 public:
  Text myEditorMemo;
  COMPONENT(MyGridTerrainInfo, Component, myEditorMemo)
};

class MyAIStrategyInfoBase : public Component {
 public:
  virtual Ptr<const AIStrategyInfo> GetAIInfo() const { return nullptr; }
  COMPONENT(MyAIStrategyInfoBase, Component)
};

class MyAIInfoBase : public Component {
 public:
  List<Weak<MyAIStrategyInfoBase>> myStrategyList;
  virtual Ptr<const AIInfo> GetAIInfo() const { return nullptr; }
  COMPONENT(MyAIInfoBase, Component, myStrategyList)
};

class MyAIInfo : public MyAIInfoBase {
 public:
  AIInfo myAIInfo;
  Ptr<const AIInfo> GetAIInfo() const override { return &myAIInfo; }
  COMPONENT(MyAIInfo, MyAIInfoBase, myAIInfo)
};

// The configuration of the match that is played in this scene.
class MyGameInfo : public HolderOf<GameInfo> {
 public:
  List<Weak<Node>> myHelpObjList;  // help to build the scene, and are removed when it is loaded
  Ref<GameInfo> Info() const { return GetRecord(); }
  void Created() override;
  COMPONENT(MyGameInfo, Component, myHelpObjList)
};
