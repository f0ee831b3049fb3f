// The screens after a match: both sides with their heroes, then the rewards.

#include "account/me.h"
#include "model/character_info.h"
#include "model/game_complete.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/records.h"
#include "pictures.h"
#include "server/local_server.h"
#include "startup/my_scene_manager.h"

// Fills the static state of GameCompleteManager by hand and then enters the result scene, so no
// match has to be played. Show takes what differs between pictures from this struct, whose
// defaults give a won match of six players. The lobby comes first, because the player's own id is
// needed for the list, and the scene comes last, when the state is complete.
struct Shown {
  GameCompleteType type{};
  bool won = true;
  int32_t players = 6;
};
static void Show(const Shown& shown = {}) {
  auto [type, won, players] = shown;
  using Result = GameCompleteManager;
  EnterLobbyOnline();
  // The state is static and outlives a picture, and RewardList is appended to below rather than
  // replaced.
  Result::Clear();
  Result::CompleteType = type;
  Result::CompleteGameInfo = GameManager::GetGameInfo(1);
  Result::Win = won;
  // The player is at index 0 and so on side 0 in every type. A loss therefore gives the win to
  // side 1.
  Result::WinFaction = won ? 0 : 1;
  Result::Rank = won ? 0 : 3;
  Result::EndCharacterList = Empty;
  // The number of names is the limit for players: an eleventh would read past the end.
  constexpr const char* kNames[] = {"Ann", "Ben", "Iris", "小虎", "Momo", "Jonas", "糖糖", "Hugo", "阿飞", "Finn"};
  for (int32_t i = 0; i < players; ++i) {
    auto& player = *Result::EndCharacterList.emplace_back(New<CharacterCompleteInfo>());
    // The others get ids from kFirstSampleId + 1 on, as index 0 is taken by the player himself.
    player.PlayerId = i == 0 ? Me().Id : LocalServer::kFirstSampleId + i;
    player.Name = kNames[i];
    // Sides alternate, so six players make three against three. Against a boss all are on side 0.
    player.Faction = type == GameCompleteType::Boss ? 0 : i % 2;
    player.WinActionId = 1400;
    player.LoseActionId = 1410;
    // Four heroes go round: indexes 0 to 3 get 100 to 103, and index 4 gets 100 again.
    player.CharacterInfo = GameEntityManager::GetInfo<CharacterInfo>(100 + i % 4);
    Result::PlayerCharacterIdsDict[player.PlayerId] = {100, 101, 102};
  }
  // The loop has put the player in front, so at least one player is needed.
  Result::MeCharacter = Result::EndCharacterList.front();
  Result::GameScore = 38;
  Map<PlayerItemType, int32_t> rewards = {
      {PlayerItemType::Money, 70}, {PlayerItemType::Key, 70}, {PlayerItemType::Medal, 4}};
  for (auto& [item, amount] : rewards) {
    auto& reward = *Result::RewardList.emplace_back(New<ChestRewardData>());
    reward.Id = static_cast<int32_t>(item);
    reward.Amount = amount;
  }
  // the longest list of reasons that a match has
  using enum KeyReason;
  Result::KeyReason = {{GameScore, 13}, {Win, 2}, {RankOffset, 6}, {HighCreditScore, 2}, {Pool, 69}, {Carnival, 92}};
  MySceneManager::Instance()->EnterGameCompleteScene();
  RunFor(4);
}

PICTURE(ResultWon) { Show(); }
PICTURE(ResultLost) { Show({.won = false}); }
PICTURE(ResultOfTen) { Show({.players = 10}); }
PICTURE(ResultRewards) {
  Show();
  Click("CloseBtn");
  RunFor(2);
}
PICTURE(ResultSolo) { Show({.type = GameCompleteType::Solo}); }
// Two players make one on each side, and the loss gives the win to the second.
PICTURE(ResultTagDuel) { Show({.type = GameCompleteType::SoloInTurn, .won = false, .players = 2}); }
PICTURE(ResultRelay) { Show({.type = GameCompleteType::GuildInTurn, .players = 10}); }
PICTURE(ResultRoyale) { Show({.type = GameCompleteType::Chiji}); }
PICTURE(ResultBoss) { Show({.type = GameCompleteType::Boss, .players = 3}); }
PICTURE(ResultDetails) {
  Show({.players = 10});
  Click("DataBtn");
  RunFor(1);
}
