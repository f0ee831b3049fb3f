#include "progression/award_manager.h"

#include "account/console_info_recorder.h"
#include "account/me.h"
#include "account/orvell_sdk.h"
#include "collection/collection_manager.h"
#include "core/time_util.h"
#include "events/records.h"
#include "lobby/lobby_ui_root.h"
#include "model/match_hooks.h"
#include "model/records.h"
#include "net/push.h"
#include "progression/records.h"
#include "protocol/source_operate.h"

// A match tells here what it has brought or cost the player. It lies in a lower layer, which can't call this one
// directly.
[[maybe_unused]] static const bool sHooked = [] {
  MatchHooks::AwardOnGameComplete = [](int32_t classId, const AwardManager::Rewards& rewards) {
    AwardManager::Instance()->AwardOnGameComplete(classId, rewards);
  };
  MatchHooks::Punish = [](const AwardManager::Rewards& rewards) { AwardManager::Instance()->Punish(rewards); };
  return true;
}();

REGISTER_COMPONENT(AwardManager)

// Keeps what the player has now, before a change. The lobby shows the change from there.
void AwardManager::RecordPre() {
  auto& player = Me();
  PreRank = player.Rank;
  PreLevel = player.Level;
  PreDict = player.ItemDict;
}

// After a match the lobby shows how it has changed the player's values. What else comes before the player is back
// there, such as the price of a sold spray, must leave the values from before the match alone.
void AwardManager::RecordPreUnlessMatchWaits() {
  bool matchWaits = !AwardDictOnGameComplete.IsAbsent() || !PunishDict.IsAbsent();
  // The lobby shows what waits as soon as it is there, though the records stay until it closes.
  bool isShownAlready = bool(LobbyUIRoot::Instance());
  if (!matchWaits || isShownAlready) RecordPre();
}

// Adds money and the like to `itemDict`, by their kind. Other rewards are left out.
void AwardManager::RewardListToPlayerItemDict(const Rewards& rewardList, Items& itemDict) {
  for (auto& reward : rewardList) {
    if (auto info = CollectionManager::GetCollectionInfo(reward->Id);
        info && info->CollectionType == CollectionType::PlayerItem)
      itemDict[static_cast<PlayerItemType>(reward->Id)] += reward->Amount;
  }
}

void AwardManager::ChangeMedals(Player& player, int64_t change, DCSourceOperate sourceOperate) {
  constexpr auto kMedal = PlayerItemType::Medal;
  int32_t before = player.Medal();
  int32_t count = player.ClampPlayerItem(before, before + change, kMedal);
  if (change == 0 || count == before) return;
  player.ItemDict[kMedal] = count;
  player.OnPlayerItemUpdate(player, kMedal, sourceOperate, count - before);
}

// Books rewards in the player's record. Returns those that are only counted, such as money.
AwardManager::Items AwardManager::GiveRewards(const Rewards& rewardList, DCSourceOperate sourceOperate) {
  Me().Award(rewardList, sourceOperate);
  Items items = Empty;
  RewardListToPlayerItemDict(rewardList, items);
  // Medals are the one item that Player::Award leaves alone.
  ChangeMedals(Me(), items.Get(PlayerItemType::Medal), sourceOperate);
  return items;
}

void AwardManager::Award(const Items& itemDict, DCSourceOperate sourceOperate) {
  RecordPreUnlessMatchWaits();
  // Medals are the one item that AwardPlayerItem leaves alone.
  Me().AwardPlayerItem(itemDict, sourceOperate);
  ChangeMedals(Me(), itemDict.Get(PlayerItemType::Medal), sourceOperate);
  AwardDict = itemDict;
  OnPlayerAward();
}

void AwardManager::Award(const Rewards& rewardList, DCSourceOperate sourceOperate) {
  RecordPreUnlessMatchWaits();
  AwardDict = GiveRewards(rewardList, sourceOperate);
  OnPlayerAward();
}

void AwardManager::AwardOnGameComplete(int32_t gameClassId, const Rewards& rewardList) {
  RecordPreUnlessMatchWaits();  // A penalty for the match before may wait, too.
  AwardDictOnGameComplete = GiveRewards(rewardList, DCSourceOperate::GameEnd);
  GameClassId = gameClassId;
  OnPlayerAwardOnGameComplete();
}

// What a lost match or poor conduct has cost the player. The amounts are below 0.
void AwardManager::Punish(const Rewards& rewardList) {
  RecordPreUnlessMatchWaits();
  PunishDict = GiveRewards(rewardList, DCSourceOperate::GameEnd);
  OnPlayerPunish();
}

// The player is back after a long time. His gift is in his record from now on, but the message is kept until the lobby
// has shown it, even beyond a logout. That is why it is kept by the player's id.
void AwardManager::AwardOnLastLongReturn(const Ref<PlayerLastLongReturnMsg>& msg) {
  auto& player = Me();
  PlayerLastLongReturnDict[player.Id] = msg;
  player.Award(msg->RewardDataList, DCSourceOperate::LastLongReturn);
  OnPlayerAwardOnLastLongReturn();
}

Ref<PlayerLastLongReturnMsg> AwardManager::TryGetLastLongReturn(int32_t playerId) const {
  return PlayerLastLongReturnDict.Get(playerId);
}

// Forgets what the lobby had yet to show, but not the gift for a player who is back after a long time.
void AwardManager::ClearAll() {
  PreRank = PreLevel = 0;
  PreDict = AwardDict = AwardDictOnGameComplete = PunishDict = Absent;
  ProtectScoreCardUsed = false;
  MissedRewards.clear();
}

// ---- pushes

void MsgPlayerAward(Player&, const PlayerAwardMsg& msg) {
  AwardManager::Instance()->Award(msg.RewardDataList, msg.SourceOperate);
  if (msg.Notify) LobbyUIRoot::PopupRewardInQueue(msg.RewardDataList);
}
PLAYER_PUSH(PLAYER_AWARD, MsgPlayerAward)

static void MsgPlayerAwardItem(Player&, const PlayerAwardItemMsg& msg) {
  AwardManager::Instance()->Award(msg.AwardDict, msg.SourceOperate);
  AwardManager::Rewards gains;
  for (auto& [type, amount] : msg.AwardDict) {
    if (amount < 1) continue;
    auto& gain = gains.emplace_back(New<ChestRewardData>());
    gain->Id = static_cast<int32_t>(type);  // Money and the like have the number of their type as item id.
    gain->Amount = amount;
  }
  if (msg.Notify) LobbyUIRoot::PopupRewardInQueue(gains);
}
PLAYER_PUSH(PLAYER_AWARD_ITEM, MsgPlayerAwardItem)

// These rewards always open their window. AwardManager keeps nothing of them for the lobby.
static void MsgPlayerRecieveReward(Player& player, const PlayerRewardMsg& msg) {
  player.Award(msg.CollectionList, msg.SourceOperate);
  LobbyUIRoot::PopupRewardInQueue(msg.CollectionList);
}
PLAYER_PUSH(PLAYER_REWARD, MsgPlayerRecieveReward)

namespace {
struct LevelReport {
  Text zoneId, roleId, roleName, roleLevel, zoneName;
  int64_t roleCTime = 0;  // when the level was reached, in milliseconds since 1970
  DESCRIBE(LevelReport, zoneId, roleId, roleName, roleLevel, zoneName, roleCTime)
};
}  // namespace

static void MsgPlayerLevelUp(Player& player, const PlayerLevelUpMsg& msg) {
  player.SetLevel(msg.Level);  // first, as the lobby reads the new level from the player's record
  // The recorder keeps the old level and the rewards until the lobby shows the change.
  ConsoleInfoRecorder::Instance()->NotifyLevelUp(msg.PreLevel, msg.RewardList);
  player.Award(msg.RewardList, DCSourceOperate::LevelUp);
  // The publisher knows the whole game as one zone, "tfy" with the id 0.
  LevelReport report{"0", ToText(player.Id), player.Name, ToText(player.Level), "tfy", TimeUtil::GetTime()};
  OrvellSdk::Instance().LevelUpReport(JsonUtils::ToJson(report));
}
PLAYER_PUSH(PLAYER_LEVEL_UP, MsgPlayerLevelUp)

static void MsgUseProtectScoreCard(Player& player) {
  // The player loses this card in place of a star.
  if (!player.RemoveCollection(AwardManager::kProtectScoreCardId, 1, DCSourceOperate::ProtectScoreCost))
    LogUtils::Error("!MeManager.MainPlayer.Remove1ProtectScoreCard()");
  AwardManager::Instance()->ProtectScoreCardUsed = true;
  AwardManager::Instance()->OnProtectScoreCardUsed();
}
PLAYER_PUSH(PLAYER_USE_PROTECT_SCORE_CARD, MsgUseProtectScoreCard)
