/*
 * Markers of the mini-map, each tied by Init to what it marks. When MiniMap places one, it asks
 * CanShow first and goes on to position, rotation and clamping only on a yes, so those methods can
 * follow their links unchecked. IsOwn is asked earlier and has to cope with a lost object. The
 * look of character markers changes on events, through Refresh, while their place is read anew
 * whenever they are placed.
 */
#include "battle_ui/mini_map/mini_map_points.h"

#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/match/my_game.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle/objects/regions.h"
#include "battle/objects/weapon.h"
#include "battle_ui/hud_utils.h"
#include "model/game_modes.h"
#include "ui/effects/ugui_tweener.h"

REGISTER_COMPONENT(MiniMapUpright)
REGISTER_COMPONENT(MiniMapObjectPoint)
REGISTER_COMPONENT(MiniMapNormalPoint)
REGISTER_COMPONENT(MiniMapRankPoint)
REGISTER_COMPONENT(MiniMapMoneyPoint)
REGISTER_COMPONENT(MiniMapMonsterPoint)
REGISTER_COMPONENT(MiniMapWeaponPoint)
REGISTER_COMPONENT(MiniMapC4Point)
REGISTER_COMPONENT(MiniMapNoviceTrainingOutGatePoint)
REGISTER_COMPONENT(GlobalMiniMapPoint)
REGISTER_COMPONENT(GlobalMiniMapPointWithObject)

constexpr Color kHideColor{1, 1, 1, 0};

// Sets the rotation in the world, not the local one, which cancels the turns of the picture and of
// the marker above it.
void MiniMapUpright::LateFrame() { node->SetRotation(Quaternion::Identity()); }

bool MiniMapObjectPoint::CanShow() const { return myObject && myObject->myEntity; }
Vector3 MiniMapObjectPoint::GetRealWorldPos() const { return myObject->node->Position(); }

// ---- characters

void MiniMapNormalPoint::Init(CharacterEntity& entity) {
  auto character = entity.ObjectAs<MyCharacter>();
  myObject = character.get();
  mySubscriptions.Add(character->OnDie, this, &MiniMapPoint::Refresh);
  mySubscriptions.Add(character->OnRelive, this, &MiniMapPoint::Refresh);
  mySubscriptions.Add(entity.OnLevelUpdated, this, &MiniMapPoint::Refresh);  // Some characters grow with their level.
  mySubscriptions.Add(FollowCameraController::Instance()->OnObserve, this, &MiniMapPoint::Refresh);
  Refresh();
}

Ref<CharacterEntity> MiniMapNormalPoint::Entity() const {
  return myObject ? myObject->myEntity.As<CharacterEntity>() : nullptr;
}

void MiniMapNormalPoint::Refresh() {
  auto entity = Entity();
  // With the object gone the marker keeps its last look; CanShow hides it.
  if (!entity) return;
  auto& character = static_cast<MyCharacter&>(*myObject);

  int relation = RelationIndex(character);
  bool dead = character.myActionAgent->IsCurrentDie();
  bool hasSprite = dead || MyGame::Instance()->IsBoss(entity);
  if (hasSprite) {
    myNormalBG->color = kHideColor;
    myNormalOutline->color = kHideColor;
    constexpr Color kWhite{};  // the picture's own colours
    myStateImage->color = dead ? myColorArray[relation] : kWhite;
    const List<Ref<Sprite>>* sprites[] = {&mySelfSprite, &myFriendSprite, &myEnermySprite};  // by relation
    // Death wins over being a boss: for relation 2, a dead boss takes entry 1 of myEnermySprite, a
    // living one entry 0.
    myStateImage->sprite = (*sprites[relation])[dead ? 1 : 0];  // Each list has one for a boss and one for the dead.
  } else {
    myNormalBG->color = myColorArray[relation];
    myNormalOutline->color = myOutlineArray[relation];
    myStateImage->color = kHideColor;
  }

  // MiniMapRankPoint may give myStateImage a visible colour afterwards, even for the living, so
  // the group's alpha is what keeps the picture hidden then.
  if (myStateImageGroup) myStateImageGroup->alpha = hasSprite ? 1 : 0;
  // myGrowFactor sets how much of the growth shows: at scale 3 and a factor of 0.5 the marker gets
  // 1 + 2 * 0.5 = 2 times its size.
  myObj->SetLocalScale(1 + (character.GetScale() - 1) * myGrowFactor);
  myObserveUI->SetActive(FollowCameraController::Instance()->myObserve == character.node);
}

bool MiniMapNormalPoint::CanShow() const {
  auto entity = Entity();
  return entity && MyGame::Instance()->MiniMapCanShow(entity);
}

Quaternion MiniMapNormalPoint::GetRealWorldRot() const { return myObject->node->Rotation(); }

bool MiniMapNormalPoint::ClampInMap() const {
  auto me = MeManager::MainCharacterEntity();
  // Without a main character everybody counts as a friend.
  return me && me->Faction != Entity()->Faction ? myEnemyClamp : myFriendClamp;
}

// The first check keeps a marker without an entity from matching a missing main character, null
// against null.
bool MiniMapNormalPoint::IsOwn() const { return Entity() && Entity() == MeManager::MainCharacterEntity(); }

void MiniMapRankPoint::Refresh() {
  // The base has to come first, since it sets the colour of myStateImage that the rank then
  // replaces.
  MiniMapNormalPoint::Refresh();
  if (!myRankText || !Entity()) return;
  int32_t rank = MyGame::Instance()->GetRank(Entity());  // 0 for the first, who has no number; below 0: no rank
  Parts::Show(myRankText, rank >= 1);
  if (rank < 1) return;
  ShowNumber(myRankText, rank + 1);
  // Only a boss and the dead show this picture.
  constexpr Color kWhite{};  // the picture's own colours
  // Rank 1 shows the number 2 and takes myRankColors[1]; rank 3 shows 4 and stays white. Entry 0
  // isn't reached, because rank 0 has returned above.
  myStateImage->color = rank < 3 ? myRankColors[rank] : kWhite;
}

void MiniMapMoneyPoint::Init(CharacterEntity& character) { myObject = character.ObjectAs<MyCharacter>().get(); }

Ref<CharacterEntity> MiniMapMoneyPoint::Character() const {
  return myObject ? myObject->myEntity.As<CharacterEntity>() : nullptr;
}

void MiniMapMonsterPoint::Init(CharacterEntity& character) {
  MiniMapMoneyPoint::Init(character);
  mySubscriptions.Add(character.ObjectAs<MyCharacter>()->OnDamage, this, [this] {
    if (IsActive()) Run(myBlink, Blink());
  });
}

Routine MiniMapMonsterPoint::Blink() {
  myTweener->SetEnabled(true);
  co_await Seconds(myBlinkTime);
  Disabled();  // stops the tweener
}

// Ends the blinking and gives the marker its usual look. Blink also calls this itself.
void MiniMapMonsterPoint::Disabled() {
  if (myTweener) {
    myTweener->ResetToStart();
    myTweener->SetEnabled(false);
  }
}

// ---- weapons, the bomb and the gate

void MiniMapWeaponPoint::Init(int32_t weaponId) {
  myObject = GameObjectManager::Find<Weapon>(weaponId);
  myImage->sprite = GameSprite(*myObject->myEntity->Info());
}

bool MiniMapWeaponPoint::CanShow() const {
  if (!MiniMapObjectPoint::CanShow()) return false;
  auto& weapon = static_cast<Weapon&>(*myObject);
  return !weapon.myOwner && weapon.myActionAgent->IsCurrentIdle();
}

void MiniMapC4Point::Init(Accessory& c4) {
  myObject = &c4;
  // A second Init would otherwise leave the marker listening to the earlier bomb.
  mySubscriptions.Clear();
  auto* bomb = dynamic_cast<AccessoryC4*>(&c4);
  if (!bomb) return;
  // The marker blinks while the bomb lies on the ground, and while it ticks.
  auto show = [this, bomb] {
    myBlink->SetActive(bomb->Entity()->State == C4State::Drop || bomb->Entity()->State == C4State::Start);
  };
  mySubscriptions.Add(bomb->OnStateChanged, this, show);
  // The bomb may have reached its state before the marker was added, so no event would tell of it.
  show();
}

bool MiniMapC4Point::CanShow() const {
  auto game = MeManager::MainGame().As<GameTeamC4>();
  // Outside GameTeamC4 the cast gives null and the marker stays hidden; within it, only the side
  // whose role is myRoleType sees it.
  return MiniMapObjectPoint::CanShow() && game && game->GetRoleType(MeManager::Faction()) == myRoleType;
}

// What somebody carries is where he is.
Vector3 MiniMapC4Point::GetRealWorldPos() const {
  auto& c4 = static_cast<Accessory&>(*myObject);
  // An owner alone isn't enough: unless the action is AccessoryWeared, the thing's own place
  // counts.
  bool worn = c4.myOwner && c4.myActionAgent->IsCurrentActionType(MyActionType::AccessoryWeared);
  return (worn ? c4.myOwner->node : c4.node)->Position();
}

void MiniMapNoviceTrainingOutGatePoint::Init(Exit& gate) { myObject = &gate; }

// ---- markers for any entity, node or place

void GlobalMiniMapPoint::Init(GameEntity& entity) { Entity = Ref<GameEntity>(&entity); }
void GlobalMiniMapPoint::Init(Node& object) { Object = &object; }
void GlobalMiniMapPoint::Init(const Ref<MiniMapEntity>& mapEntity) { MapEntity = mapEntity; }

Node* GlobalMiniMapPoint::Tracked() const {
  // An entity without an object falls back on Object, which is null unless Init was given a node,
  // and so the marker is hidden.
  auto view = Entity ? Entity->ObjectAs<MyGameObject>() : nullptr;
  return view ? view->node : Object.get();
}

bool GlobalMiniMapPoint::CanShow() const { return MapEntity || Tracked(); }
// The record wins and needs no node, so a marker can show what has no object in the scene.
Vector3 GlobalMiniMapPoint::GetRealWorldPos() const { return MapEntity ? MapEntity->Pos : Tracked()->Position(); }

Quaternion GlobalMiniMapPoint::GetRealWorldRot() const {
  return myHasRot && Tracked() ? Tracked()->Rotation() : Quaternion::Identity();
}

void GlobalMiniMapPointWithObject::LateFrame() { MyObject->SetPosition(node->Position()); }
