#include "server/new_players.h"

#include "account/player_level_manager.h"
#include "progression/player_rank_manager.h"
#include "progression/season_manager.h"
#include "server/local_server.h"
#include "server/names.h"

int32_t StarsOfRank(int32_t rank) {
  // With the first score of a rank, who is rising still has the rank before. So it is one star more.
  return rank > 1 ? PlayerRankManager::GetRankStartScore(rank) + 1 : 0;
}

// The record of a player of this level and rank. At level 1 he has played nothing yet.
static Ref<Player> Make(const Text& name, int32_t level, int32_t rank) {
  auto player = New<Player>();
  player->Name = name;
  player->Channel = "local";
  player->CPLevel = ChildProtectLevel::Adult;
  player->Level = level;
  // HideRank follows from HideScore. Servers choose opponents by these two, which no player sees.
  player->Rank = player->MaxRank = player->SeasonMaxRank = player->HideRank = rank;
  player->Season = SeasonManager::CalcSeason(DateTime::Now(), /*startId=*/0).Id;  // the one that runs now
  constexpr int32_t kMatchesPlayed = 10;  // Some buttons of the lobby come only after a few matches.
  player->DataEndCount = level > 1 ? kMatchesPlayed : 0;
  int32_t stars = StarsOfRank(rank);
  player->SeasonMaxScore = stars;
  // A newcomer begins with little, so that his second hero, who costs 5000 gold, is something to play for.
  bool isNewcomer = level == 1;
  player->ItemDict = {{PlayerItemType::Money, isNewcomer ? 300 : 20'000},
                      {PlayerItemType::Diamond, isNewcomer ? 20 : 1'500},
                      {PlayerItemType::Score, stars},
                      {PlayerItemType::HideScore, stars},
                      {PlayerItemType::Exp, PlayerLevelManager::GetLevelExp(level)},
                      {PlayerItemType::CreditScore, 100}};
  // The moves at the end of a match that everybody owns from the start.
  player->WinActionId = 1400;
  player->LoseActionId = 1410;
  player->MVPActionId = 1420;
  player->CommonEmotions = {0, 0, 0, 0, 0, 0, 0, 0};  // eight slots, which his emotes and toys fill as they come
  return player;
}

Ref<Player> MakeNewPlayer(bool isNewcomer) {
  if (isNewcomer) return Make(/*name=*/"", /*level=*/1, /*rank=*/1);  // The player chooses the name himself.
  // Tests, and whoever starts the server with --veteran, begin as Ann. She has played for a while.
  auto player = Make("Ann", /*level=*/12, /*rank=*/9);
  player->MaxRank = 11;  // The player had it in an earlier season.
  player->LikedCount = 34;
  return player;
}

// The level opens all functions of the lobby (function_limit.csv), and the rank all cups (competition.csv).
Ref<Player> MakeStaffPlayer() {
  auto player = Make("Staff", /*level=*/30, /*rank=*/9);
  player->IsGM = true;
  return player;
}

int32_t RankOfSamplePlayer(int32_t id) {
  int32_t number = id - LocalServer::kFirstSampleId;
  return 3 + number * 7 % 22;  // from 3 to 24, and different for each of the twenty
}

Text NameOfSamplePlayer(int32_t id) {
  constexpr const char* kNames[LocalServer::kSampleCount][2] = {
      {"Ben", "阿本"},   {"Cleo", "小柯"}, {"Dario", "大力"}, {"Elif", "月牙"},  {"Finn", "小鱼"},
      {"Greta", "珍珠"}, {"Hugo", "胡闹"}, {"Iris", "彩虹"},  {"Jonas", "阿南"}, {"Kira", "琪琪"},
      {"Liam", "亮亮"},  {"Mona", "梦梦"}, {"Nico", "尼克"},  {"Olga", "欧妹"},  {"Pablo", "小虎"},
      {"Romy", "糖糖"},  {"Sami", "阿飞"}, {"Tilda", "桃子"}, {"Ugo", "大熊"},   {"Vera", "星星"}};
  auto& [english, chinese] = kNames[id - LocalServer::kFirstSampleId];
  return InServersLanguage(english, chinese);
}

Ref<Player> MakeSamplePlayer(int32_t id) {
  // All values follow from the player's number, so that they differ, and are the same on each new server.
  int32_t number = id - LocalServer::kFirstSampleId;
  int32_t level = 8 + number * 7 % 33;
  auto player = Make(NameOfSamplePlayer(id), level, RankOfSamplePlayer(id));
  player->Gender = number % 2 == 0 ? GenderType::Male : GenderType::Female;
  // The first four icons are the heads of the four heroes, and the others are signs.
  int32_t icon = (number + 1) % 6;
  player->Icon = "PlayerIcon/pi" + std::to_string(icon);
  player->CharacterClassId = 100 + icon % 4;  // the hero that he plays
  player->LikedCount = 5 + number * 37 % 200;
  return player;
}
