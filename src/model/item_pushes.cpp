// What the game server reports of items, weapons and toys. GAME_PUSH lets the function above it handle all messages of
// that type. MatchScene holds the objects that show the entities.

#include "model/character_entity.h"
#include "model/game.h"
#include "model/moving_entities.h"
#include "model/records.h"
#include "model/scene.h"
#include "net/push.h"
#include "protocol/records.h"

// The character has picked up the item or used it. The item shows what it does to him.
static void MsgTouchItem(Game&, const TouchItemMsg& msg) {
  auto* character = MatchScene::Find(msg.CharacterId);
  if (!character || !character->myEntity.As<CharacterEntity>())
    return LogUtils::Error("character not exist while MsgTouchItem, id: {}", msg.CharacterId);
  if (auto* item = MatchScene::Find(msg.ItemId)) item->Touch(*character);
}
GAME_PUSH(GAME_TOUCH_ITEM, MsgTouchItem)

static void MsgSetBullet(Game&, const WeaponBulletMsg& msg) {
  if (auto* weapon = MatchScene::Find(msg.WeaponId)) weapon->SetBullet(msg.Clip, msg.Bullet);
}
GAME_PUSH(GAME_SET_BULLET, MsgSetBullet)

static void MsgWeaponEnegy(Game&, const WeaponEnegyMsg& msg) {
  if (auto* weapon = MatchScene::Find(msg.WeaponId)) weapon->UpdateEnegy(msg.Enegy);
}
GAME_PUSH(GAME_WEAPON_ENEGY, MsgWeaponEnegy)

// The bullet of this skill has flown into a portal, and comes out of the other one at `Pos`.
static void MsgGameTransferBullet(Game& game, const TransferBulletMsg& msg) {
  auto skill = game.GetEntity(msg.SkillId).As<SkillEntity>();
  if (skill && skill->GameObject) skill->GameObject->MoveBulletEffects(msg.Pos);
}
GAME_PUSH(GAME_TRANSFER_BULLET, MsgGameTransferBullet)

// The player's character can now put this thing into his bag.
static void MsgBagPickableAdd(Game&, const GameIntMsg& msg) {
  if (auto* scene = MatchScene::Current()) scene->SetPickable(msg.Val, /*pickable=*/true);
}
GAME_PUSH(GAME_BAG_PICKABLE_ADD, MsgBagPickableAdd)

// He can no longer put this thing into his bag.
static void MsgBagPickableRemvoe(Game&, const GameIntMsg& msg) {
  if (auto* scene = MatchScene::Current()) scene->SetPickable(msg.Val, /*pickable=*/false);
}
GAME_PUSH(GAME_BAG_PICKABLE_REMOVE, MsgBagPickableRemvoe)

static void MsgGameToy(Game& game, const UseGameToyMsg& msg) {
  game.GameToyRecorder->UseToy(msg.PlayerId, msg.ToyId, msg.EntityId);
}
GAME_PUSH(GAME_TOY, MsgGameToy)
