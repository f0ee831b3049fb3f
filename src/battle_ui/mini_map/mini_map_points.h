#pragma once
// The kinds of markers on the mini-map. A marker whose object has left the match is hidden.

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

// Makes the callback for MiniMapUI::AddPoint that calls the Init of a marker of that kind with its target.
template <class Point, class Target>
Callback<void(MiniMapPoint&)> BoundTo(Target& target) {
  return [&target](MiniMapPoint& point) { dynamic_cast<Point&>(point).Init(target); };
}

// The base of markers that stand where an object of the match is.
class MiniMapObjectPoint : public MiniMapPoint {
 public:
  bool CanShow() const override;
  Vector3 GetRealWorldPos() const override;
  COMPONENT(MiniMapObjectPoint, MiniMapPoint)

 protected:
  Weak<MyGameObject> myObject;
  Subscriptions mySubscriptions;
};

// A character. The marker's colours tell whose it is; bosses and the dead have a sprite instead.
class MiniMapNormalPoint : public MiniMapObjectPoint {
 public:
  void Init(CharacterEntity& entity);
  Ref<CharacterEntity> Entity() const;
  void Refresh() override;
  bool CanShow() const override;
  Quaternion GetRealWorldRot() const override;
  bool ClampInMap() const override;
  bool IsOwn() const override;
  COMPONENT(MiniMapNormalPoint, MiniMapObjectPoint, myColorArray, myOutlineArray, mySelfSprite, myEnermySprite,
            myFriendSprite, myStateImage, myStateImageGroup, myNormalBG, myNormalOutline, myGrowFactor, myObserveUI,
            myEnemyClamp, myFriendClamp, myObj)

 protected:
  Weak<Picture> myStateImage;

 private:
  List<Color> myColorArray, myOutlineArray;                        // for the player's own character, a friend, an enemy
  List<Ref<Sprite>> mySelfSprite, myEnermySprite, myFriendSprite;  // each holds one for a boss, and one for the dead
  Weak<CanvasGroup> myStateImageGroup;
  Weak<Picture> myNormalBG, myNormalOutline;
  float myGrowFactor = 1;                            // how much of a giant's size the marker shows; 0: nothing
  Weak<Node> myObserveUI;                            // a ring around the one whom the player watches
  Weak<Node> myObj;                                  // what grows with the character
  bool myEnemyClamp = false, myFriendClamp = false;  // stays at the edge of the view when the character is beyond it
};

// A character with his rank in the match.
class MiniMapRankPoint : public MiniMapNormalPoint {
 public:
  void Refresh() override;
  COMPONENT(MiniMapRankPoint, MiniMapNormalPoint, myRankText, myRankColors)

 private:
  Weak<Label> myRankText;
  List<Color> myRankColors;
};

// The richest character. The marker of monsters builds on this class, as it also just follows one character.
class MiniMapMoneyPoint : public MiniMapObjectPoint {
 public:
  void Init(CharacterEntity& character);
  Ref<CharacterEntity> Character() const;
  COMPONENT(MiniMapMoneyPoint, MiniMapObjectPoint)
};

// A monster. The marker blinks for some seconds after each hit.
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

// A weapon, as long as it lies on the ground.
class MiniMapWeaponPoint : public MiniMapObjectPoint {
 public:
  void Init(int32_t weaponId);
  bool CanShow() const override;
  COMPONENT(MiniMapWeaponPoint, MiniMapObjectPoint, myImage)

 private:
  Weak<Picture> myImage;
};

// The bomb or the pliers against it. Only the players of one role see the marker.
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

// Marks an entity, a node, or a place that the server tells.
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
  Weak<Node> MyObject;  // a further node, which is kept at the marker's place
};
