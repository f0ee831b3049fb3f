#pragma once
// The kinds of markers on the mini-map. One whose object is gone is hidden.

#include "battle_ui/mini_map/mini_map.h"
#include "model/match_types.h"

class Accessory;
class CanvasGroup;
class Exit;
class Label;
class MyGameObject;
class Picture;
class UGUITweener;
struct CharacterEntity;
struct GameEntity;
struct MiniMapEntity;
struct Sprite;

// Keeps a sign or a letter upright, however the map and its marker turn.
class MiniMapUpright : public Component {
 public:
  void LateFrame() override;
  COMPONENT(MiniMapUpright, Component)
};

// Binds a marker of that kind, while it is added.
template <class Point, class Target>
Callback<void(MiniMapPoint&)> BoundTo(Target& target) {
  return [&target](MiniMapPoint& point) { dynamic_cast<Point&>(point).Init(target); };
}

// The base of those that stand where an object of the match is.
class MiniMapObjectPoint : public MiniMapPoint {
 public:
  bool CanShow() const override;
  Vector3 GetRealWorldPos() const override;
  COMPONENT(MiniMapObjectPoint, MiniMapPoint)

 protected:
  Weak<MyGameObject> myObject;
  Subscriptions mySubscriptions;
};

// A character, by whose it is and how it fares. Its lists go by own, friend, enemy; the sprites by boss, dead.
class MiniMapNormalPoint : public MiniMapObjectPoint {
 public:
  void Init(CharacterEntity& entity);
  Ref<CharacterEntity> Entity() const;
  void Refresh() override;
  bool CanShow() const override;
  Quaternion GetRealWorldRot() const override;
  bool ClampInMap() const override;
  COMPONENT(MiniMapNormalPoint, MiniMapObjectPoint, myColorArray, myOutlineArray, mySelfSprite, myEnermySprite,
            myFriendSprite, myStateImage, myStateImageGroup, myNormalBG, myNormalOutline, myGrowFactor, myObserveUI,
            myEnemyClamp, myFriendClamp, myObj)

 protected:
  Weak<Picture> myStateImage;

 private:
  List<Color> myColorArray, myOutlineArray;
  List<Ref<Sprite>> mySelfSprite, myEnermySprite, myFriendSprite;
  Weak<CanvasGroup> myStateImageGroup;
  Weak<Picture> myNormalBG, myNormalOutline;
  float myGrowFactor = 1;
  Weak<Node> myObserveUI, myObj;
  bool myEnemyClamp = false, myFriendClamp = false;
};

class MiniMapRankPoint : public MiniMapNormalPoint {
 public:
  void Refresh() override;
  COMPONENT(MiniMapRankPoint, MiniMapNormalPoint, myRankText, myRankColors)

 private:
  Weak<Label> myRankText;
  List<Color> myRankColors;
};

class MiniMapMoneyPoint : public MiniMapObjectPoint {
 public:
  void Init(CharacterEntity& character);
  Ref<CharacterEntity> Character() const;
  COMPONENT(MiniMapMoneyPoint, MiniMapObjectPoint)
};

// Blinks for a while after each hit.
class MiniMapMonsterPoint : public MiniMapMoneyPoint {
 public:
  void Init(CharacterEntity& character);
  void Disabled() override;
  COMPONENT(MiniMapMonsterPoint, MiniMapMoneyPoint, myTweener, myBlinkTime)

 private:
  Routine Blink();
  Weak<UGUITweener> myTweener;
  float myBlinkTime = 2;
  RoutineSlot myBlink;
};

// While the weapon lies free.
class MiniMapWeaponPoint : public MiniMapObjectPoint {
 public:
  void Init(int32_t weaponId);
  bool CanShow() const override;
  void LateFrame() override;
  COMPONENT(MiniMapWeaponPoint, MiniMapObjectPoint, myImage)

 private:
  Weak<Picture> myImage;
};

// The bomb or the tool against it, for the players of one role.
class MiniMapC4Point : public MiniMapObjectPoint {
 public:
  void Init(Accessory& c4);
  bool CanShow() const override;
  Vector3 GetRealWorldPos() const override;
  COMPONENT(MiniMapC4Point, MiniMapObjectPoint, myRoleType, myBlink)

 private:
  RoleType myRoleType{};
  Weak<Node> myBlink;
};

class MiniMapNoviceTrainingOutGatePoint : public MiniMapObjectPoint {
 public:
  void Init(Exit& gate);
  COMPONENT(MiniMapNoviceTrainingOutGatePoint, MiniMapObjectPoint)
};

// Of an entity, a node, or a place that the server tells.
class GlobalMiniMapPoint : public MiniMapPoint {
 public:
  virtual void Init(GameEntity& entity);
  virtual void Init(Node& object);
  virtual void Init(const Ref<MiniMapEntity>& mapEntity);
  Ref<GameEntity> Entity;
  Weak<Node> Object;
  Ref<MiniMapEntity> MapEntity;
  bool CanShow() const override;
  Vector3 GetRealWorldPos() const override;
  Quaternion GetRealWorldRot() const override;
  COMPONENT(GlobalMiniMapPoint, MiniMapPoint, myHasRot)

 private:
  Node* Tracked() const;
  bool myHasRot = false;
};

class GlobalMiniMapPointWithObject : public GlobalMiniMapPoint {
 public:
  void LateFrame() override;
  COMPONENT(GlobalMiniMapPointWithObject, GlobalMiniMapPoint, MyObject)

 private:
  Weak<Node> MyObject;  // is carried along
};
