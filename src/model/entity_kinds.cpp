// What the smaller kinds of entities do when they are applied, and the rules of stores.
//
// Apply is called when an entity has come into the match, and shows its state by its GameObject: the object in the
// scene, or null where nothing shows the entity. PlayActions lets that object go on with the actions that the record
// lists.

#include "model/character_entity.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/item_entities.h"
#include "model/moving_entities.h"
#include "model/scene.h"
#include "model/spawn_entities.h"
#include "protocol/err_code.h"

// ---- items, accessories and toys

void ItemEntity::Apply() {
  GameEntity::Apply();
  PlayActions(*this);
}

void AccessoryEntity::Apply() {
  GameEntity::Apply();
  if (GameObject && OwnerId > 0) {
    auto* owner = MatchScene::Find(OwnerId);
    bool isCharacter = owner && owner->myEntity.As<CharacterEntity>();
    GameObject->DoWear(isCharacter ? owner : nullptr);  // null: nobody wears it
  }
  PlayActions(*this);
}

Ref<GameEntity> GameToyEntity::GetSource() const { return Game()->GetEntity(SourceInfo.Id); }

void GameToyEntity::Apply() {
  GameEntity::Apply();
  PlayActions(*this);
  if (!GameObject) return;
  // The toy jumps out of whoever has used it, so its object must know him first.
  if (auto source = GetSource()) GameObject->SetSource(source->GameObject.get());
  GameObject->PlayToyAppear();
}

// ---- skills and projectiles

Ref<GameEntity> SkillEntity::GetExcutor() const { return Game()->GetEntity(ExcutorId()); }
Ref<GameEntity> SkillEntity::GetSource() const { return Game()->GetEntity(SourceInfo.Id); }
Ref<CharacterEntity> SkillEntity::GetExcuteCharacter() const { return GetExcutor().As<CharacterEntity>(); }
Ref<CharacterEntity> SkillEntity::GetSourceCharacter() const { return GetSource().As<CharacterEntity>(); }

void SkillEntity::Apply() {
  GameEntity::Apply();
  if (!GameObject) return;
  // The effects start from the entity that carries the skill out, not from the one that is credited with it.
  if (auto excutor = GetExcutor()) GameObject->SetSource(excutor->GameObject.get());
}

// A fireball (火球).
void HuoqiuEntity::Apply() {
  GameEntity::Apply();
  PlayActions(*this);
  if (GameObject) GameObject->SetScale(Scale);
}
void ArrowEntity::Apply() {
  GameEntity::Apply();
  PlayActions(*this);
  if (GameObject) GameObject->SetScale(Scale);
}
void BubbleEntity::Apply() {  // the bubble's object takes its size by itself
  GameEntity::Apply();
  PlayActions(*this);
}
void ActionBattleEntity::Apply() {
  GameEntity::Apply();
  PlayActions(*this);
}

// ---- stores

// Returns 0 if the character can buy it, otherwise the error code.
int32_t StoreEntity::CanBuy(const CharacterEntity& character, int32_t goodsId) const {
  auto info = StoreInfo();
  if (!info->EntityIdList.empty() && !info->EntityIdList.contains(goodsId)) return ErrCode::GOODS_NOT_FOUND;
  if (info->Faction >= 0 && info->Faction != character.Faction) return ErrCode::FACTION_ERROR;
  return character.Money() < GetPrice(goodsId) ? ErrCode::MONEY_NOT_ENOUPH : 0;
}

// A price below 0 in the store's list means that the thing has its own price.
int32_t StoreEntity::GetPrice(int32_t goodsId) const {
  auto info = StoreInfo();
  int index = info->EntityIdList.IndexOf(goodsId);
  if (info->EntityPriceList.HasIndex(index) && info->EntityPriceList[static_cast<size_t>(index)] >= 0)
    return info->EntityPriceList[static_cast<size_t>(index)];
  return GameEntityManager::GetEntityInfo(goodsId)->Price;
}

int32_t ManualStoreEntity::CanBuy(const CharacterEntity& character, int32_t goodsId) const {
  auto info = StoreInfo();
  // StoreEntity::CanBuy also asks for the side, but after the goods. Here the side is the first reason for a refusal.
  if (info->Faction >= 0 && info->Faction != character.Faction) return ErrCode::FACTION_ERROR;
  auto* bombs = dynamic_cast<const GameTeamC4*>(character.Game().get());
  if (bombs && !bombs->CanFactionTake(character.Faction, goodsId)) return ErrCode::FACTION_ERROR;
  if (GameEntityManager::GetInfo<AccessoryInfo>(goodsId) && character.IsAccessoryDiscard(goodsId))
    return ErrCode::ACCESSORY_DISCARD;
  return StoreEntity::CanBuy(character, goodsId);
}

void AutoStoreEntity::Apply() {
  GameEntity::Apply();
  if (GameObject) GameObject->ShowGoods();
}
