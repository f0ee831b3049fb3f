#include "progression/battle_pass.h"

#include "account/me.h"
#include "collection/screens/reward_dialogs.h"
#include "core/to_number.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "progression/records.h"
#include "progression/season_manager.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "ui/windows/window_name.h"

CONFIG_STEP(BattleRewardManager)

namespace {
struct Track {
  Map<int32_t, BattleRewardInfo> byId;
  Map<int32_t, BattleRewardManager::RewardInfos> byLevel;
};
}  // namespace

static Map<int32_t, Track> sTracks;  // by season

static const Track& TrackOf(int32_t season) {
  static const Track none;
  return sTracks.contains(season) ? sTracks.at(season) : none;
}

void BattleRewardManager::Init() {
  constexpr std::string_view RewardKeyPrefix = "reward_season_";
  MakeKnownToScripts(ValueTypeOf<BattleRewardInfo>::value);  // ReadRows does so for tables with simpler columns.
  sTracks.clear();
  for (auto& cells : CsvUtils::OpenCSVList("AssetBundles/Config/battle_reward.csv")) {
    // The first cell that can't be read is logged and ends its row.
    CsvUtils::GuardRow(cells, [&] {
      // Each season has a column of its own, with the reward that this row gives in it.
      for (auto column : cells.FilledColumns()) {
        if (!column.starts_with(RewardKeyPrefix)) continue;
        auto season = ToNumber<int32_t>(column.substr(RewardKeyPrefix.size()));
        if (!season) cells.Fail(column, "names no season");
        BattleRewardInfo slot{cells.At<int32_t>("id"), cells.At<int32_t>("level"), cells.At<bool>("addition"),
                              cells.At<Map<int32_t, int32_t>>(column), *season};
        sTracks[*season].byId.Add(slot.Id, slot);
      }
    });
  }
  for (auto& [season, track] : sTracks)
    for (auto& [id, slot] : track.byId) track.byLevel[slot.Level].push_back(&slot);
}

bool BattleRewardInfo::CanGet(const Player& player) const {
  return Level <= player.BattleLevel() && !Reward.empty() && !player.BattleRewardSet.contains(Id) &&
         (!IsAddition || player.HasBattlePass);
}

Ptr<const BattleRewardInfo> BattleRewardManager::GetReward(int32_t id, int32_t season) {
  return TrackOf(season).byId.Find(id);
}

BattleRewardManager::RewardInfos BattleRewardManager::GetRewards(int32_t season) {
  RewardInfos slots;
  for (auto& [id, slot] : TrackOf(season).byId) slots.push_back(&slot);
  return slots;
}

BattleRewardManager::RewardInfos BattleRewardManager::GetRewardsByLevel(int32_t level, int32_t season) {
  return TrackOf(season).byLevel.Get(level);
}

int32_t BattleRewardManager::GetMaxLevel(int32_t season) { return TrackOf(season).byLevel.Count(); }

BattleRewardManager::RewardInfos BattleRewardManager::AllCanGetRewards(const Player& player) {
  RewardInfos open;
  for (auto& [level, slots] : TrackOf(player.Season).byLevel) {
    for (auto& slot : slots)
      if (slot->CanGet(player)) open.push_back(slot);
  }
  return open;
}

// The levels with a reward that the player can claim now.
Set<int32_t> BattleRewardManager::AllCanGetLevels(const Player& player) {
  Set<int32_t> levels;
  for (auto& slot : AllCanGetRewards(player)) levels.Add(slot->Level);
  return levels;
}

BattleRewardManager::RewardInfos BattleRewardManager::MarkClaimed(Player& player, int32_t level) {
  // The server has checked before that the player has reached this `level`. Only the pass can still be missing.
  RewardInfos slots = level == 0 ? AllCanGetRewards(player) : GetRewardsByLevel(level, player.Season);
  RewardInfos marked;
  for (auto& slot : slots) {
    if (slot->IsAddition && !player.HasBattlePass) continue;
    bool isNew = player.MarkSeasonBattleReward(slot->Id);
    if (isNew) marked.push_back(slot);
  }
  return marked;
}

// ---- requests

void OperPlayerGetBattleReward::DoOperation(int32_t battleLevel, Callback<void()> callback) {
  auto refused = [=](int32_t errCode) {
    ShowError(errCode);
    callback();
  };
  auto claimed = [=](const Ref<PlayerRewardResponse>& rep) {
    auto& player = Me();
    BattleRewardManager::MarkClaimed(player, battleLevel);
    if (rep) {  // null if the server has answered with another record
      player.Award(rep->CollectionList, DCSourceOperate::BattleReward);
      // Level 0 stands for all levels. The window for a single one also offers the pass, with what it would have given,
      // to a player who can still buy it.
      if (player.HasBattlePass || battleLevel == 0 || SeasonManager::IsPlayerSeasonOver())
        LobbyUIRoot::PopupRewardInQueue(rep->CollectionList);
      else
        WindowManager::Open<CollectionRewardDialog>(WindowName::BATTLE_REWARD_DIALOG)->Init(rep->CollectionList);
    }
    MyEventManager::OnBattleRewardRecived();
    callback();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_BATTLE_REWARD, battleLevel, refused, claimed);
}

void OperPlayerBuyBattlePass::DoOperation(bool buyLevel, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_SEASON_BATTLE_PASS, buyLevel, ShowError, [=] {
    auto& player = Me();
    auto& season = *SeasonManager::GetSeasonInfo(player.Season);
    player.CostPlayerItem({{PlayerItemType::Diamond, buyLevel ? season.PassLevelPrice : season.PassPrice}},
                          DCSourceOperate::BuyBattlePassCost);
    // The dearer pass comes with some levels, as experience.
    if (buyLevel)
      player.AwardPlayerItem(PlayerItemType::BattleExp, SeasonManager::GetSeasonPassLevelExp(season.Id),
                             DCSourceOperate::BuyBattlePassLevelReward);
    player.HasBattlePass = true;
    MyEventManager::OnBattleRewardRecived();  // more can be claimed now
    callback();
  });
}

void OperPlayerBuyBattleLevel::DoOperation(int32_t addLevel, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_BATTLE_LEVEL, addLevel, ShowError, [=] {
    auto& player = Me();
    auto& season = *SeasonManager::GetSeasonInfo(player.Season);
    player.AwardPlayerItem(PlayerItemType::BattleExp, SeasonManager::GetAddBattleExp(addLevel, season.Id),
                           DCSourceOperate::BuyBattleLevelReward);
    player.CostPlayerItem({{PlayerItemType::Diamond, addLevel * season.LevelPrice}},
                          DCSourceOperate::BuyBattleLevelCost);
    callback();
  });
}
