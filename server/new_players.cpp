#include "server/new_players.h"

#include "account/player_level_manager.h"
#include "progression/player_rank_manager.h"
#include "progression/season_manager.h"
#include "server/local_server.h"

static Ref<Player> Make(const Text& name, int32_t level, int32_t rank) {
  auto player = New<Player>();
  player->Name = name;
  player->Channel = "local";
  player->CPLevel = ChildProtectLevel::Adult;
  player->Level = level;
  player->Rank = player->MaxRank = player->SeasonMaxRank = player->HideRank = rank;
  player->Season = SeasonManager::CalcSeason(DateTime::Now(), 0).Id;
  player->DataEndCount = level > 1 ? 10 : 0;  // some buttons come only with the matches that one has played
  int32_t stars = PlayerRankManager::GetRankStartScore(rank) + (rank > 1);
  player->ItemDict = {{PlayerItemType::Money, 20'000},
                      {PlayerItemType::Diamond, 1'500},
                      {PlayerItemType::Score, stars},
                      {PlayerItemType::HideScore, stars},
                      {PlayerItemType::Exp, PlayerLevelManager::GetLevelExp(level)},
                      {PlayerItemType::CreditScore, 100}};
  player->WinActionId = 1400;
  player->LoseActionId = 1410;
  player->MVPActionId = 1420;
  return player;
}

Ref<Player> MakeNewPlayer(bool newcomer) {
  if (newcomer) return Make("", 1, 1);
  auto player = Make("Ann", 12, 9);
  player->MaxRank = 11;
  player->LikedCount = 34;
  return player;
}

Ref<Player> MakeStaffPlayer() {
  auto player = Make("Staff", 30, 9);
  player->IsGM = true;
  return player;
}

Ref<Player> MakeSamplePlayer(int32_t id) {
  constexpr const char* names[LocalServer::kSampleCount] = {"Ben",  "Cleo",  "Dario", "Elif", "Finn", "Greta", "Hugo",
                                                            "Iris", "Jonas", "Kira",  "Liam", "Mona", "Nico",  "Olga",
                                                            "小虎", "糖糖",  "阿飞",  "桃子", "大熊", "星星"};
  int32_t n = id - LocalServer::kFirstSampleId;
  auto player = Make(names[n], 8 + n * 7 % 33, 3 + n * 7 % 22);
  player->Gender = n % 2 == 0 ? GenderType::Male : GenderType::Female;
  player->Icon = "PlayerIcon/pi" + std::to_string((n + 1) % 6);
  player->CharacterClassId = 100 + n % 4;
  player->LikedCount = 5 + n * 37 % 200;
  return player;
}
