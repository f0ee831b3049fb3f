// How the player server keeps the record up to date.

#include "account/player.h"
#include "battle/control/me_manager.h"
#include "collection/item_state.h"
#include "events/records.h"
#include "model/game.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "net/push.h"
#include "progression/records.h"
#include "protocol/records.h"

// The player has paid with what is only counted. Although it is called an award, AwardDict has what he has lost.
static void MsgPlayerCost(Player& player, const PlayerAwardItemMsg& msg) {
  player.CostPlayerItem(msg.AwardDict, msg.SourceOperate);
}
PLAYER_PUSH(PLAYER_COST, MsgPlayerCost)

// How many matches the player has finished: in all, and today.
static void MsgPlayerGameDataUpdate(Player& player, const DoubleIntMsg& msg) {
  player.DataEndCount = msg.Val1;
  player.DailyDataEndCount = msg.Val2;
  player.OnGameDataUpdate();
}
PLAYER_PUSH(PLAYER_GAME_DATA_UPDATE, MsgPlayerGameDataUpdate)

// The records of heroes and weapons come complete. A mode that isn't in the message keeps its record.
static void MsgPlayerGameRecordDataUpdate(Player& player, const PlayerGameRecordDataMsg& msg) {
  for (auto& record : msg.PlayerGameData)
    if (record && record->GameClassId >= 1) player.DataGameRecord[record->GameClassId] = record;
  // As on the server, the player is now seen with the hero whom he has just played, unless he had him on trial only, or
  // in a line-up of several. The counts are kept by looks, of which a hero has several.
  auto& match = MeManager::MainGame();
  // The match may end before the player is back in it, when his app was started anew. Then only its kind is known.
  auto info = match ? match->Info() : GameManager::GetGameInfo(MeManager::Instance()->ReEnterGameClassId);
  bool hadLineUp = info && info->GameType == GameType::SoloInTurn;
  for (auto& [look, record] : msg.PlayerCharacterData) {
    auto before = player.DataCharacterRecord.Get(look);
    bool played = record && record->PlayCount > (before ? before->PlayCount : 0);
    int32_t hero = ItemState::HeroOf(look);
    bool chose = played && !hadLineUp && player.ExistCollection(hero, CollectionType::Character);
    if (chose) player.CharacterClassId = hero;
  }
  player.DataCharacterRecord = msg.PlayerCharacterData;
  player.DataWeaponRecord = msg.PlayerWeaponData;
}
PLAYER_PUSH(PLAYER_GAME_RECORD_DATA_UPDATE, MsgPlayerGameRecordDataUpdate)

static void MsgPlayerKeyPoolUpdate(Player& player, const PlayerKeyPoolUpdateMsg& msg) {
  float before = player.KeyPool();
  player.KeyPoolUpdateValue = msg.KeyPoolUpdateValue;
  player.KeyPoolUpdateTime = msg.KeyPoolUpdateTime;
  player.KeyPoolBuyTimes = msg.KeyPoolBuyTimes;
  player.KeyPoolLastBuyTime = msg.KeyPoolLastBuyTime;
  player.OnKeyPoolUpdate(player, before, player.KeyPool());
}
PLAYER_PUSH(PLAYER_KEY_POOL_UPDATE, MsgPlayerKeyPoolUpdate)

// Tells when the player has won a title.
static void MsgPlayerTitleTime(Player& player, const PlayerTitleTimeMsg& msg) {
  player.TitleTime[msg.titleId] = msg.time;
}
PLAYER_PUSH(PLAYER_TITLE_TIME, MsgPlayerTitleTime)

static void MsgPlayerTmpInfo(Player& player, const PlayerTmpInfoMsg& msg) { player.TmpInfo = msg.TmpInfo; }
PLAYER_PUSH(PLAYER_TMPINFO, MsgPlayerTmpInfo)
