#include "battle/modes/roll_rewards.h"

#include "account/player_requests.h"
#include "account/records.h"
#include "core/config_steps.h"
#include "lobby/lobby_ui_root.h"
#include "net/push.h"
#include "progression/award_manager.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"

REGISTER_COMPONENT(RollRewardManager)

static Table<RollRewardType, RollRewardConfig> sConfigs;

CONFIG_STEP(RollRewardConfigManager)
void RollRewardConfigManager::Init() { sConfigs.Load("AssetBundles/Config/roll_reward_config.csv", "type"); }
Ptr<const RollRewardConfig> RollRewardConfigManager::GetConfig(RollRewardType type) { return sConfigs.Find(type); }

// Asks to join a roll, or to roll: `code` is one of the two ReqTypes.
static void SendRollRequest(int32_t code, RollRewardType type, int32_t id, Callback<void(int32_t)> callback) {
  auto request = New<PlayerRollRewardRequest>();
  request->RollType = type;
  request->Id = id;
  GameNetUtils::PlayerRPC(code, request, callback);
}

void OperPlayerJoinRollReward::DoOperation(RollRewardType type, int32_t id, Callback<void(int32_t)> callback) {
  SendRollRequest(ReqType::PLAYER_JOIN_ROLL_REWARD, type, id, std::move(callback));
}

void OperPlayerRollReward::DoOperation(RollRewardType type, int32_t id, Callback<void(int32_t)> callback) {
  SendRollRequest(ReqType::PLAYER_ROLL_REWARD, type, id, std::move(callback));
}

// While a window shows the roll, the winner takes his prize there. Without one the prize goes into his record here, as
// the server tells the decision only once. Outside of the lobby there is no manager: the next lobby shows the prize.
static void MsgPlayerRollRewardResult(Player& player, const PlayerRollRewardResultMsg& msg) {
  auto roll = RollRewardManager::Instance();
  bool isShown = roll && roll->OnRollUpdated.Count() > 0;
  if (msg.WinPlayer == player.Id && !isShown) {
    player.Award(msg.RewardList, DCSourceOperate::BossRoll);
    if (roll) {
      roll->IsPrizeBooked = true;
      LobbyUIRoot::PopupRewardInQueue(msg.RewardList);
    } else {
      AwardManager::Instance()->MissedRewards.push_back(msg.RewardList);
    }
  }
  if (roll) roll->UpdateRoll(msg);
}
PLAYER_PUSH(PLAYER_GET_ROLL_REWARD_RESULT, MsgPlayerRollRewardResult)

void RollRewardManager::Created() { SetInstance(); }

void RollRewardManager::UpdateRoll(const PlayerRollRewardResultMsg& msg) {
  List<int32_t> unknown;
  for (auto& result : msg.Results) {
    RollDict[result->PlayerId] = result;
    if (!GetPlayerInfo(result->PlayerId)) unknown.push_back(result->PlayerId);
  }

  WinPlayer = msg.WinPlayer;
  RewardList = msg.RewardList;

  if (!unknown.empty()) {  // The event comes again with their names.
    OperPlayerGetInfo::DoOperation(unknown, {this, [this](const OperPlayerGetInfo::Infos& infos) {
                                               for (auto& info : infos) PlayerInfoDict[info->Id] = info;
                                               OnRollUpdated();
                                             }});
  }
  OnRollUpdated();
}

// Forgets the roll. IsPrizeBooked stays, as a window that was covered asks for it when it is back.
void RollRewardManager::Clear() {
  RollDict.clear();
  WinPlayer = 0;
  RewardList.clear();
}

Ref<PlayerBriefInfo> RollRewardManager::GetPlayerInfo(int32_t playerId) const { return PlayerInfoDict.Get(playerId); }
