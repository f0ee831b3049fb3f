// The essences pool, drawings, and how weapons, heroes and skills grow.

#include "account/player.h"
#include "collection/drawing_manager.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "core/time_manager.h"
#include "model/level_tables.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"

// ---- the essences pool

int32_t Player::CalcEssencesPoolMaxValue() const {
  auto level = EssencesPoolManager::GetMaxInfo(EssencesPoolMaxLevel);
  if (level) return level->Max;
  // The table doesn't know the pool's level. The pool then holds what is in it, so that the player loses nothing.
  return ClampTo<int32_t>(std::ceil(EssencesPoolUpdateValue));
}
int32_t Player::CalcEssencesPoolSpeed() const {
  auto level = EssencesPoolManager::GetSpdInfo(EssencesPoolSpdLevel);
  return level ? level->Speed : 0;
}
// The pool fills by the hour. The record only has its last content, and when that was.
float Player::EssencesPool() const {
  float hours = TimeManager::CalcTimeElapsed(EssencesPoolUpdateTime) / 3600;
  return std::min(static_cast<float>(CalcEssencesPoolMaxValue()),
                  EssencesPoolUpdateValue + hours * static_cast<float>(CalcEssencesPoolSpeed()));
}
void Player::SetEssencesPool(float value) {
  EssencesPoolUpdateValue = value;
  EssencesPoolUpdateTime = TimeManager::GetTime();  // From now on the pool fills further by itself.
  EssencePoolUpdate();                              // an event
}

// ---- drawings

int32_t Player::CanMakeDrawing(const DrawingInfo& info) const {
  if (Level < info.Level) return ErrCode::PLAYER_LEVEL_NOT_ENOUGH;
  if (info.PreDrawing > 0 && !CompleteDrawingDict.contains(info.PreDrawing))
    return ErrCode::PLAYER_PRE_DRAWING_NOT_COMPLETE;
  for (auto& [type, amount] : info.Cost)
    if (GetPlayerItem(type) < amount) return ErrCode::PLAYER_DRAWING_COST;
  if (info.Unique && CompleteDrawingDict.contains(info.Id)) return ErrCode::PLAYER_DRAWING_UNIQUE;
  if (DrawingTimeDict.contains(info.Id)) return ErrCode::PLAYER_DRAWING_MAKING;
  return 0;
}
void Player::SetDrawingTime(int32_t id, int64_t time) {
  DrawingTimeDict[id] = time;
  OnAddDrawingTime(*this, id);
}
void Player::RemoveDrawingTime(int32_t id) {
  if (DrawingTimeDict.erase(id)) OnRemoveDrawingTime(*this, id);
}
void Player::AddCompleteDrawing(int32_t id) {
  ++CompleteDrawingDict[id];
  OnCompleteDrawingUpdate(*this, id);
}
// The drawing is made. It takes no more time from now on, and may have raised the player's properties.
void Player::CompleteDrawing(const DrawingInfo& info) {
  RemoveDrawingTime(info.Id);
  AddCompleteDrawing(info.Id);
  if (!info.PlayerProp.empty()) CalcProp();
}

// ---- weapons, heroes and skills

bool Player::IncreaseWeaponExp(const Map<int32_t, int32_t>& gains) {
  bool levelUp = false;
  for (auto& [weapon, gain] : gains) {
    if (gain <= 0) continue;
    int64_t exp = GetWeaponExp(weapon) + int64_t{gain};
    // A weapon's experience counts from 0 again on each level. On the last one, more is needed than one can have.
    auto neededForNextLevel = [&] { return NumericalManager::GetWeaponUpgradeExp(GetWeaponExpLevel(weapon)); };
    while (exp >= neededForNextLevel()) {
      exp -= neededForNextLevel();
      WeaponExpLevelDict[weapon] = GetWeaponExpLevel(weapon) + 1;
      levelUp = true;
    }
    WeaponExpDict[weapon] = static_cast<int32_t>(exp);
  }
  if (levelUp) OnWeaponExpLevelChanged();
  return levelUp;
}

int32_t Player::CalcHeroLevel(int32_t heroId) const { return HeroLevelManager::CalcLevel(heroId, GetHeroExp(heroId)); }

void Player::SetSkillLevel(int32_t skillId, int32_t level) {
  SkillLevelDict[skillId] = level;
  OnSkillLevelUpdate(skillId, level);
}

// ---- composing and chests

void Player::SetComposeKitLuckyValue(int32_t value) {
  PreComposeKitLuckyValue = ComposeKitLuckyValue;
  ComposeKitLuckyValue = value;
}
int32_t Player::GetPreComposeKitLuckyValue() const {
  // 0 means that it hasn't changed yet.
  return PreComposeKitLuckyValue >= 1 ? PreComposeKitLuckyValue : ComposeKitLuckyValue;
}

// Each gift has an id, so that a player gets it only once.
bool Player::RewardChest(int32_t rewardChestId, int32_t amount) {
  if (rewardChestId == RewardChestId) return false;
  RewardChestId = rewardChestId;
  int32_t before = Chest();
  AwardPlayerItem(PlayerItemType::Chest, amount, DCSourceOperate::RewardChest);
  return Chest() != before;  // unchanged if he holds as many chests as he can
}

// Counts the chests of a kind that the player opens since he came back after a long time. -1 if he hasn't been away.
int32_t Player::NotifyReturnOpenChest(int32_t chestIndex) {
  static const Text kKey = "ReturnOpenChestData";
  if (!IsLastLongReturning) return -1;
  // The record keeps these counts as a text in NewTmpInfo.
  ReturnOpenChestCountDict = GetNewTmpInfo<Map<int32_t, int32_t>>(kKey);
  int32_t count = ++ReturnOpenChestCountDict[chestIndex];
  SetNewTmpInfo(kKey, ReturnOpenChestCountDict);
  return count;
}
