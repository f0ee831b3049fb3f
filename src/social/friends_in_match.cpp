// Tells the player by name when somebody of his side, or a friend on any side, has lost the link to the match, is back,
// or has left it, and which viewers cheer for him. Stands on the battle screen.

#include "account/me.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud_utils.h"
#include "model/game.h"
#include "model/game_player.h"
#include "protocol/player_text.h"
#include "social/friends_manager.h"

class FriendsInMatch : public GameUIBase {
 public:
  void Init() override;
  COMPONENT(FriendsInMatch, GameUIBase)

 private:
  void Follow(const Ref<GamePlayerInfo>& player);
  void LinkChanged(GamePlayerInfo& player);
  static void Tell(const GamePlayerInfo& player, std::string_view key);
  void TellCheer(int32_t toPlayerId, const Text& viewer);
  Set<int32_t> myAway;     // players of whom the loss of their link was told
  Set<Text> myToldCheers;  // names of viewers
};
REGISTER_COMPONENT(FriendsInMatch)

void FriendsInMatch::Init() {
  auto& me = *MeManager::Instance();
  for (auto& player : me.GamePlayerList) Follow(player);
  me.OnGamePlayerAdd.Add(this, &FriendsInMatch::Follow);
  me.OnGamePlayerLeave.Add(this, [](const Ref<GamePlayerInfo>& player) { Tell(*player, "match_friend_left"); });
  MeManager::MainGame()->OnLiveGameLike.Add(this, &FriendsInMatch::TellCheer);
}

void FriendsInMatch::Follow(const Ref<GamePlayerInfo>& player) {
  player->OnGameConnChanged.Add(this, &FriendsInMatch::LinkChanged);
  LinkChanged(*player);  // He may be away from the start.
}

void FriendsInMatch::LinkChanged(GamePlayerInfo& player) {
  // The third value of GameConn, 0, is that of robots.
  constexpr int32_t kOffline = -1;
  constexpr int32_t kOnline = 1;
  // The link of a player who leaves the match ends first. So it is told only when he hasn't left right after that.
  constexpr double kTimeToLeave = 0.5;
  if (player.GameConn == kOffline) {
    After(kTimeToLeave, [this, id = player.PlayerId] {
      auto away = GamePlayerInfo::Find(id);  // null when he has left before the start
      bool isLost = away && !away->Leave && away->GameConn == kOffline;
      if (isLost && myAway.Add(id)) Tell(*away, "match_friend_lost");
    });
  }
  if (player.GameConn == kOnline && myAway.erase(player.PlayerId) > 0) Tell(player, "match_friend_back");
}

void FriendsInMatch::Tell(const GamePlayerInfo& player, std::string_view key) {
  // Everybody on the player's side counts as a friend here, and on any side those whom he follows (IsFollower).
  bool isFriend = player.Faction == MeManager::Faction() || FriendsManager::Instance()->IsFollower(player.PlayerId);
  auto& game = MeManager::MainGame();
  if (!isFriend || player.IsRobot || player.PlayerId == Me().Id || !game || game->End) return;
  BattleMsgManager::Instance()->ShowMeMsg(LanguageManager::GetText(key, FactionName(player.Name, player.Faction)));
}

// A viewer can take his like back and give it again, so each viewer is told only once.
void FriendsInMatch::TellCheer(int32_t toPlayerId, const Text& viewer) {
  if (toPlayerId != Me().Id || !myToldCheers.Add(viewer)) return;
  BattleMsgManager::Instance()->ShowMeMsg(LanguageManager::GetText("match_cheer", PlayerText::CleanName(viewer)));
}
