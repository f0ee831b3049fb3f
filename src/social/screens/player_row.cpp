/*
 * Fills the parts of a row from a player's info, and the rows of a team from a list of ids.
 * PlayerRow::Show is the centre: it stores the info in myPlayerInfo, writes the parts and hands
 * the status text to PlayerStateText, which words it from the status or the time of the last
 * connection. IsMe and Follow read myPlayerInfo, so a row must have been shown before they are
 * called. PlayerRows fills its rows twice, with the cards known already and again when all have
 * come.
 */
#include "social/screens/player_row.h"

#include "account/me.h"
#include "account/player_info_manager.h"
#include "account/screens/player_icon.h"
#include "progression/screens/rank_setter.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "social/relation_requests.h"
#include "teams/screens/game_cards.h"
#include "teams/screens/invitations.h"
#include "ui/parts.h"

REGISTER_COMPONENT(PlayerStateText)
REGISTER_COMPONENT(PlayerRow)
REGISTER_COMPONENT(PlayerRows)

void PlayerStateText::Init(const Ref<PlayerBriefInfo>& player, bool isFans) {
  myPlayer = player;
  myIsFans = isFans;
  RefreshUI();
}

// How long ago somebody was seen depends on the clock, so the text is worded anew whenever it
// appears. Before Init there is no player, and RefreshUI returns at once.
void PlayerStateText::Enabled() { RefreshUI(); }

int64_t PlayerStateText::AbsentFor(const PlayerBriefInfo& player) {
  return TimeManager::GetServerLocalTime() - TimeManager::TickToTime(player.LastConnectTime);
}

Text PlayerStateText::LastSeen(const PlayerBriefInfo& player) {
  // From the longest to the shortest, as the first unit that fits is taken and the rest dropped.
  // 7,500,000 ms are 7,500 seconds: less than a day, but at least an hour, so 7,500 / 3,600 gives
  // 2 hours.
  constexpr std::pair<int64_t, const char*> kUnits[] = {
      {86'400, "seen_days"}, {3'600, "seen_hours"}, {60, "seen_minutes"}, {1, "seen_seconds"}};
  int64_t seconds = AbsentFor(player) / 1000;
  if (seconds >= INT32_MAX)
    return LanguageManager::GetText("很久没上线了");  // "Away for a long time": the server has no time of him.
  for (auto [length, unit] : kUnits) {
    if (seconds >= length)
      return LanguageManager::GetText("last_login", LanguageManager::GetText(unit, seconds / length));
  }
  // Reached below one second, and also if the last connection lies ahead of the server's clock,
  // which makes `seconds` zero or negative.
  return LanguageManager::GetText("last_login", LanguageManager::GetText("刚刚"));  // "a moment"
}

void PlayerStateText::RefreshUI() {
  if (!myStatusText || !myPlayer) return;
  auto& status = *myPlayer->Status;
  // Of a fan the text tells only when he was last there. Its colour, and the button to invite him, follow his status.
  if (myIsFans || !status.Online) {
    myStatusText->text = LastSeen(*myPlayer);
  } else if (status.InGame()) {
    // A game without a name falls back to the general word for being in a game.
    Text game = GameName(status.GameClassId);
    myStatusText->text = (game.empty() ? LanguageManager::GetEnumName(PlayerStatus::InGame) : game) + "...";
  } else {
    myStatusText->text = LanguageManager::GetEnumName(status.GetStatus());
  }
  myStatusText->color = status.Online ? myOnlineColor : myOfflineColor;
  if (myInviteBtn) myInviteBtn->Init(myPlayer->Id, myPlayer->Status);
}

Ref<Sprite> PlayerRow::GenderSprite(bool male) {
  return ResourceManager::LoadSprite(male ? "lobby/male" : "lobby/female");
}
bool PlayerRow::IsMe() const { return myPlayerInfo->Id == Me().Id; }

// The same player can be shown again with newer info: the owner in myShown then stays, and replies
// still under way reach the row. info->Status must not be null.
void PlayerRow::Show(const Ref<PlayerBriefInfo>& info, bool isFans) {
  // Answers about the player who was shown before are dropped from now on.
  if (!myPlayerInfo || myPlayerInfo->Id != info->Id) myShown.NewOwner();
  // Has to be set before the name is coloured, because IsMe compares this id.
  myPlayerInfo = info;
  if (myIcon) myIcon->Fill(info->Id, info->Icon);
  if (myName) {
    myName->text = PlayerText::CleanName(info->Name);
    myName->color = IsMe() ? mySelfNameColor : myOtherNameColor;
  }
  if (myGender) myGender->sprite = GenderSprite(info->Male);
  Parts::SetText(myLevel, LanguageManager::GetText("Location.level", info->Level));
  Parts::SetText(myFansCount, ToText(info->FansCount));
  Parts::SetText(myFollowersCount, ToText(info->FollowersCount));
  ShowRank(info->Rank, info->Score, info->Season);
  if (myStatusText) myStatusText->Init(info, isFans);
  // One of the three marks is shown, and being in a game goes before being online.
  auto& status = *info->Status;
  Parts::Show(myStatusInGame, status.InGame());
  Parts::Show(myStatusOnline, !status.InGame() && status.Online);
  Parts::Show(myStatusOffline, !status.InGame() && !status.Online);
}

// Shows a member of a team. An extended row also shows what its template has in myExtendObj.
void PlayerRow::Show(const Ref<PlayerBriefInfo>& info, bool isLeader, bool extended) {
  // Calls the overload for any player, with isFans false. Given just two arguments, the bool means
  // a fan, not a leader.
  Show(info);
  Parts::Show(myLeaderObj, isLeader);
  Switch(extended);
}

void PlayerRow::Switch(bool extended) { Parts::Show(myExtendObj, extended); }

// Apart from Show, so that a card can put another rank in place afterwards. The next Show
// overwrites it.
void PlayerRow::ShowRank(int32_t rank, int32_t score, int32_t season) {
  if (myRank) myRank->SetRank(rank, season);
  if (myRankStar) myRankStar->Init(rank, score, season);
}

// At the limit no request is sent and `then` isn't called, so callers change nothing on the screen
// before it runs.
void PlayerRow::Follow(Callback<void()> then) {
  if (Me().FollowersCount < Const::MAX_FOLLOWER)
    return myRequest.Run([&] { OperPlayerFollowAdd::DoOperation(myPlayerInfo->Id, std::move(then)); });
  MessageDialog::Popup(LanguageManager::GetErrTextParam(ErrCode::PLAYER_MAX_FOLLOWER, {ToText(Const::MAX_FOLLOWER)}));
}

void PlayerRows::Show(const List<int32_t>& playerIds, Callback<void(const List<Ref<PlayerBriefInfo>>&)> then) {
  // Copies playerIds, as it runs again when the reply comes. With ids 7, 3, 9 and only 3 and 9
  // known, neither is marked as leader; 7 gets the mark once his card is there.
  auto fill = [this, playerIds](const PlayerInfoManager::Infos& infos) {
    UIUtils::FillList(*myRow, infos, [&](PlayerRow& row, auto& info) {
      bool isLeader = info->Id == playerIds[0];  // His card may come later than those of the others.
      row.Show(info, isLeader, myExtend);
    });
  };
  fill(PlayerInfoManager::GetInfos(playerIds));  // the cards that are known already, until all have come
  // The new owner drops the reply for an earlier list, which would otherwise overwrite these rows.
  // `then` runs for this full answer, not for the first filling.
  PlayerInfoManager::GetInfos(playerIds, {myShown.NewOwner(), [fill, then](auto& infos) {
                                            fill(infos);
                                            then(infos);
                                          }});
}

void PlayerRows::Switch(bool extended) {
  // Remembered for rows that are filled later; those that exist are switched right away.
  myExtend = extended;
  for (auto* row : node->GetAll<PlayerRow>()) row->Switch(extended);
}
